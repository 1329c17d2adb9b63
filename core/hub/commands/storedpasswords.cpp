// Passwords and PINs that profiles keep, so that connecting asks for nothing.
#include "core/config/config.h"
#include "core/hub/hui.h"
#include "core/keys/storagesmanager.h"
#include "core/log/log.h"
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

/// After a key storage that did not open, with the stored PIN unless another one was typed. A token
/// that is tried with the same wrong PIN at every connect locks itself; one that is missing has
/// refused nothing.
void HUI::forgetRefusedPin(const _Account& profile, std::string_view typed) try {
    const UserConfigStruct& user = profile.userConfig;
    KvrSecContainer stored;
    user.pin.getPasswdContainer(stored);
    if (stored.empty() || (!typed.empty() && typed != stored.text())) return;
    const ProfileKeyParams key = getKeyParamsForProfile(profile);
    if (KeyStorage::needsPin(key.storageType) &&
        StoragesManager::isPluggedIn(key.storageType, key.storagePath))
        profileStore().ForgetSecrets(user.certificateIndex(), _Account::KeyPin);
} catch (const std::exception& error) {
    kvr::log::error("<%s> %s") % username % error.what();
}

/// After the gateway took a login's password. If another one is stored, each connect would try that
/// first, and gateways lock those who give too many wrong ones.
void HUI::forgetRefusedPassword(const std::string& name) try {
    const std::shared_ptr<KvrPasswd> taken = connectPassword;
    _Account profile(name);
    if (!taken || profileStore().GetAccount(profile) < 0) return;
    KvrSecContainer right, stored;
    taken->getPasswdContainer(right);
    profile.userConfig.password.getPasswdContainer(stored);
    if (!stored.empty() && stored != right) profileStore().ForgetSecrets(profile);
} catch (const std::exception& error) {
    kvr::log::error("<%s> %s") % username % error.what();
}

}  // namespace UserInterface
