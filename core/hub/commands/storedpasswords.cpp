// Passwords and PINs that profiles keep, so that connecting asks for nothing.
#include "core/config/config.h"
#include "core/hub/hui.h"
#include "core/messages/text.h"

namespace UserInterface {

namespace {

constexpr std::uint32_t secrets = _Account::UserPassword | _Account::KeyPassword | _Account::KeyPin;

/// Also forgets what cannot be decrypted now.
int forget(Config& config, _Account& profile) {
    profile.presentMask = 0;
    profile.omitMask = secrets;
    return config.ModifyAccount(profile, "", false);
}

}  // namespace

int HUI::deletePasswdHandler(ParameterBag& bag) {
    const ParameterType named = bag.isParamExists(Param::Name) ? Param::Name : Param::Profile;
    if (!bag.isParamExists(named)) return -1004;
    _Account profile(bag.getStrValue(named));
    Config config = profileStore();
    if (config.GetAccount(profile) < 0) return -1004;
    if (!(profile.presentMask & secrets)) return -1153;
    return forget(config, profile);
}

int HUI::deleteAllPasswdHandler(ParameterBag&) {
    Config config = profileStore();
    std::list<_Account> profiles;
    config.ListAccounts(profiles);
    for (_Account& profile : profiles)
        if (profile.presentMask & secrets && forget(config, profile) != 0)
            displayMessage(std::string(kvr::messages::Text(
                               "Failed to delete stored passwords for profile")()) +
                               " " + profile.name,
                           4);
    config.DeleteKeyContainerPasswords();
    return 0;
}

}  // namespace UserInterface
