#include "core/messages/profile.h"

#include "core/messages/general.h"

namespace kvr::messages {

std::string enter_profile_name(const std::string& default_name) {
    std::string text = Text("Enter a profile name")();
    if (!default_name.empty()) text += std::string("(") + default_str() + ' ' + default_name + ')';
    return text;
}

std::string user_login(const std::string& login) {
    return fill("User login: %s", {login});
}

std::string change_default_profile_prompt(const std::string& current,
                                          const std::string& replacement) {
    return fill("Do you want to change default profile from '%s' to '%s'?", {current, replacement});
}

std::string new_default_profile(const std::string& profile) {
    return fill("Profile %s has been set as default profile", {profile});
}

}  // namespace kvr::messages
