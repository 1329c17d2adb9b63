// Passwords and PINs that profiles keep, so that connecting asks for nothing.
#include "core/config/config.h"
#include "core/hub/hui.h"
#include "core/messages/codes.h"
#include "core/messages/text.h"

namespace UserInterface {

int HUI::deletePasswdHandler(ParameterBag& bag) {
    const ParameterType named = bag.isParamExists(Param::Name) ? Param::Name : Param::Profile;
    if (!bag.isParamExists(named)) return kvr::result::profileNotFound;
    _Account profile(bag.getStrValue(named));
    Config config = profileStore();
    if (config.GetAccount(profile) < 0) return kvr::result::profileNotFound;
    if (!(profile.presentMask & _Account::secrets)) return kvr::result::noStoredPasswords;
    return config.ForgetSecrets(profile);
}

int HUI::deleteAllPasswdHandler(ParameterBag&) {
    Config config = profileStore();
    std::list<_Account> profiles;
    config.ListAccounts(profiles);
    for (_Account& profile : profiles)
        if (profile.presentMask & _Account::secrets && config.ForgetSecrets(profile) != 0)
            displayMessage(std::string(kvr::messages::Text(
                               "Failed to delete stored passwords for profile")()) +
                               " " + profile.name,
                           4);
    config.DeleteKeyContainerPasswords();
    return 0;
}

}  // namespace UserInterface
