// Changes of stored profiles. What the bag does not bring stays as it is.
#include <algorithm>
#include <memory>

#include "common/base64.h"
#include "core/certs/certmetadata.h"
#include "core/config/config.h"
#include "core/hub/commands/profilefields.h"
#include "core/hub/hui.h"
#include "core/keys/keystorage.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/text.h"

namespace UserInterface {

int HUI::ModifyAccountHandler(ParameterBag& bag) {
    const auto named = std::ranges::find_if(bag.strings, [](const StringParameter& entry) {
        return entry.id == Param::Name || entry.id == Param::Profile;
    });
    if (named == bag.strings.end() || named->value.empty()) return kvr::result::invalidParameters;
    _Account profile(named->value);
    if (const int result = readFields(bag, profile)) return result;
    const auto stored = findProfile(profile.name);
    if (!stored) return kvr::result::noSuchProfile;

    ConnectionConfigStruct& connection = profile.connection;
    UserConfigStruct& user = profile.userConfig;
    if (!(profile.presentMask & _Account::AuthType)) user.authType = stored->userConfig.authType;
    if (!(profile.presentMask & _Account::RasVersion))
        connection.params.rasVersion = stored->connection.params.rasVersion;
    profile.presentMask |= _Account::RasVersion;
    // A login's password comes along with it to be stored.
    if (bag.isParamExists(Param::Login) && bag.isParamExists(Param::LoginPassword)) {
        user.password.assign(KvrSecContainer(bag.lastStrValue(Param::LoginPassword)));
        profile.presentMask |= _Account::UserPassword;
    }
    if (!connection.address.empty() && bag.isParamExists(Param::ServerPort))
        (connection.isTcp ? connection.tcpPort : connection.udpPort) = connection.params.serverPort;

    const std::string& newName = bag.lastStrValue(Param::NewName);
    if (const int result = checkTexts(newName, connection, *stored)) return result;
    const bool hadLogin = stored->userConfig.authType == 1;
    if (user.authType == 0) {
        if (const int result = changeCertificate(bag, profile, *stored, newName)) return result;
    } else if (user.authType == 1) {
        const std::string& login =
            profile.presentMask & _Account::UserLogin ? user.login : stored->userConfig.login;
        if (connection.params.rasVersion == 3 || login.empty())
            return kvr::result::invalidParameters;
        if (!hadLogin) {
            profile.omitMask |= _Account::Cert | _Account::KeyPassword | _Account::KeyPin;
            if (const int result = profileStore().CheckModify(profile, newName)) return result;
            if (const int result = fillSeedInfo(profile)) return result;
        }
    }

    KvrParamsStruct parameters;
    profileStore().GetParams(parameters);
    const bool isDefault = bag.isParamExists(Param::MakeDefault) ||
                           (!newName.empty() && parameters.defAccount == profile.name);
    if (const int result = profileStore().ModifyAccount(profile, newName, false)) return result;
    if (user.authType == 0 && hadLogin) deleteSeed(*stored);
    // This tells the service of all profiles.
    if (isDefault) return chooseDefault(profile.name);
    if (const auto changed = findProfile(profile.name))
        UpdateParameters(changed->connection.params);
    return 0;
}

int HUI::changeCertificate(const ParameterBag& bag, _Account& profile, const _Account& stored,
                           const std::string& newName) {
    std::string& chosen = profile.userConfig.cert;
    const bool brings = bag.isParamExists(Param::CertPath) || bag.isParamExists(Param::CertIndex);
    if (!bag.lastStrValue(Param::CertPath).empty() && bag.lastStrValue(Param::KeyName).empty())
        return kvr::result::invalidParameters;
    chosen = brings ? bag.lastStrValue(Param::CertIndex) : stored.userConfig.cert;
    if (brings) profile.presentMask |= _Account::Cert;
    if (stored.userConfig.authType == 1) {
        profile.omitMask |= _Account::UserLogin | _Account::UserPassword;
        profile.userConfig.keyMeta.clear();
        profile.presentMask |= _Account::KeyMeta;
    }

    // The stored secrets belong to the old key: they go unless the bag brings new ones.
    const std::uint32_t ofOldKey =
        (_Account::KeyPassword | _Account::KeyPin) & ~profile.presentMask;
    if (!bag.lastStrValue(Param::KeyName)
             .empty()) {  // otherwise nothing changes before the profile
        _Account withNewKey = profile;
        withNewKey.omitMask |= ofOldKey;
        if (const int result = profileStore().CheckModify(withNewKey, newName)) return result;
    }
    if (const int result = chooseCertificate(bag, chosen)) return result;
    if (chosen != stored.userConfig.cert) profile.omitMask |= ofOldKey;
    return 0;
}

/// The container that fillSeedInfo made.
void HUI::deleteSeed(const _Account& profile) {
    const CertMetadata place(SecContainer(kvr::decode64(profile.userConfig.keyMeta)));
    const int index = CertMetadata::toNumber(place.getRecordData(CertMetadata::KeyIndex), -1);
    const std::unique_ptr<KeyStorage> storage(KeyStorage::Open(this, "", "", KeyStorage::SEED_FS));
    if (storage && storage->Del(index) != 0)
        kvr::log::info("%s") % kvr::messages::Text("Failed to delete seed container")();
}

}  // namespace UserInterface
