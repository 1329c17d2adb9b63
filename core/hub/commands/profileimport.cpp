/*
 * Carries an imported profile from the user's answers to the stores. complete settles the open
 * parameters and a free name, storeIdentity puts the certificate and key away and notes the
 * certificate's index in the profile, and save adds the profile and then sees to its wishes. The
 * steps share the bag and the profile: what one writes there, such as the final name, the later
 * ones read.
 */
#include "core/hub/commands/profileimport.h"

#include <stdexcept>

#include "common/json.h"
#include "core/certs/certprocessor.h"
#include "core/config/config.h"
#include "core/hub/commands/keyaccess.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/misc.h"

namespace UserInterface {

std::uint16_t portIn(const nlohmann::json& value) {
    if (const auto port = kvr::numberIn<std::uint16_t>(value)) return *port;
    throw std::runtime_error("invalid port");
}

int HUI::ProfileImport::complete(const std::string& name, unsigned int wanted) {
    if (!bag_.isParamExists(Param::Name)) {
        bag_.setParam(Param::Name, name);
        // A proposed name is only a suggestion, so the user is asked about it; a name that the bag
        // brought is not asked for here.
        wanted |= NameWanted;
    }
    if (const int result = hub_.fillImportedProfileParams(bag_, wanted)) return result;
    profile.userConfig.user = hub_.username;
    profile.presentMask |= _Account::User | _Account::RasVersion | _Account::AuthType;
    return chooseName();
}

int HUI::ProfileImport::chooseName() {
    for (;;) {
        profile.name = bag_.getStrValue(Param::Name);
        if (profile.name.empty()) return kvr::result::invalidParameters;
        if (profile.name.find('<') != profile.name.npos) return kvr::result::forbiddenInProfileName;
        if (!hub_.findProfile(profile.name)) return 0;
        hub_.displayMessage(kvr::messages::titled_error_string(kvr::result::alreadyExists), 6);
        // A bag of its own, so that the taken name isn't in it. The answer goes back into bag_ and
        // is checked from the start: if "office" is taken and the user types "office2", that must
        // be free as well.
        ParameterBag answer;
        if (const int refusal = hub_.fillImportedProfileParams(answer, NameWanted)) return refusal;
        bag_.setParam(Param::Name, answer.getStrValue(Param::Name));
    }
}

int HUI::ProfileImport::take(ParameterType id, KvrPasswd& secret, _Account::Field field) {
    if (!bag_.isParamExists(id)) return 0;
    if (!secret.assign(KvrSecContainer(bag_.lastStrValue(id)))) return kvr::result::passwordTooLong;
    // The secret is in the profile by now in any case. The bit depends on StorePin for a PIN and
    // on StorePassword for anything else.
    if (bag_.isParamExists(id == Param::Pin ? Param::StorePin : Param::StorePassword))
        profile.presentMask |= field;
    return 0;
}

int HUI::ProfileImport::storeIdentity(const SecContainer& certificate, const SecContainer& key,
                                      const std::string& keyName) {
    UserConfigStruct& user = profile.userConfig;
    if (!key.empty()) {
        if (const int result = take(Param::KeyPassword, user.password, _Account::KeyPassword))
            return result;
        if (const int result = take(Param::Pin, user.pin, _Account::KeyPin)) return result;
    }
    // Before anything is written, so that a profile that can't be added leaves no certificate or
    // key behind.
    if (const int result = hub_.profileStore().CheckAdd(profile)) return result;

    kvr::CertChain chain(&hub_, certificate, CertStorage::UserCerts);
    int index;
    if (key.empty()) {
        index = chain.Store();
    } else {
        KeyAccess access(bag_, KeyStorage::DEFAULT);
        access.containerName = nameOfKey(keyName);
        kvr::log::debug("keypath: \"%s\", kstype: %d") % access.storagePath % access.storageType;
        // Asked before the storage is opened, and only for this type.
        if (access.storageType == KeyStorage::IBUTTON && !hub_.isIButtonReady())
            return kvr::result::keyStorageNotOpened;
        const auto storage = access.open(&hub_);
        if (!storage) return kvr::result::keyStorageNotOpened;
        index = access.store(&hub_, *storage, key, chain);
    }
    user.cert = indexToString(index);
    profile.presentMask |= _Account::Cert;
    // A negative index is an error code and is passed on; any other becomes 0. So 3 gives 0, and
    // -5 stays -5.
    return std::min(index, 0);
}

int HUI::ProfileImport::save() {
    // Comes first, as makeDefault refers to the profile by its name. Only a failure here ends the
    // import; results of the later steps are dropped.
    if (const int result = hub_.profileStore().AddAccount(profile)) return result;
    if (isDefault) makeDefault();
    for (const SecContainer& server : servers_)
        CertProcessor(&hub_, CertStorage::ServerCerts).Add(server);
    return 0;
}

void HUI::ProfileImport::makeDefault() {
    // This also stores what the bag holds of these two.
    if (bag_.isParamExists(Param::StorePassword))
        bag_.setParam(Param::Password, bag_.getStrValue(Param::KeyPassword));
    else
        bag_.delParam(Param::Password);
    // The PIN may have served for storing the key, but without StorePin it must not go along any
    // further.
    if (!bag_.isParamExists(Param::StorePin)) bag_.delParam(Param::Pin);
    hub_.trySetProfileAsDefault(bag_, profile.name);
}

}  // namespace UserInterface
