// New passwords for private keys: those of profiles, and those that the TLS client uses.
#include <syslog.h>

#include <algorithm>

#include "common/wipe.h"
#include "core/certs/certprocessor.h"
#include "core/config/config.h"
#include "core/hub/hui.h"
#include "core/keys/keystorage.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/misc.h"
#include "k4proto/keys/pkey_container.h"

namespace UserInterface {

struct HUI::KeyChange {
    ProfileKeyParams key;
    std::string storageName;                 // as users know it
    std::vector<SecContainer> certificates;  // it has to be the key of one, if there are any
    KvrPasswd knownPin = {}, knownPassword = {};

    // What came of it
    kvr::WipedText pin = {}, password = {};  // the new one
    bool storePin = false, storePassword = false;
};

namespace {

/// Whether the bag brings the secret or a profile has it.
bool isKnown(const ParameterBag& bag, ParameterType id, const KvrPasswd& stored,
             kvr::WipedText& secret) {
    if (bag.isParamExists(id)) {
        secret = bag.getStrValue(id);
        return true;
    }
    KvrSecContainer plain;
    stored.getPasswdContainer(plain);
    secret = plain.text();
    return !stored.isEmpty();
}

bool isSamePlace(const ProfileKeyParams& one, const ProfileKeyParams& other) {
    return one.storageType == other.storageType && one.storagePath == other.storagePath &&
           one.containerIndex == other.containerIndex;
}

/// The user's certificates that have their key there.
std::vector<SecContainer> certificatesOf(const ProfileKeyParams& key, Context* user) {
    const std::unique_ptr<CertStorage> store(CertStorage::Open(user, CertStorage::UserCerts));
    std::list<int> indexes;
    if (store) store->List(indexes);
    std::vector<SecContainer> found;
    for (const int index : indexes) {
        CertMetadata metadata;
        if (store->GetMeta(metadata, index) == 0 && isSamePlace(keyParamsIn(metadata), key))
            store->getContainer(found.emplace_back(), index);
    }
    return found;
}

}  // namespace

int HUI::updateKeyPasswdHandler(ParameterBag& bag) {
    return bag.isParamExists(Param::Name) || bag.isParamExists(Param::Profile)
               ? updateKeyPasswd(bag)
               : updateKeyPasswdTls(bag);
}

int HUI::updateKeyPasswd(ParameterBag& bag) {
    const auto profile =
        findProfile(bag.getStrValue(bag.isParamExists(Param::Name) ? Param::Name : Param::Profile));
    if (!profile) return kvr::result::profileNotFound;
    const UserConfigStruct& user = profile->userConfig;
    if (profile->connection.params.rasVersion != 4 || user.authType != 0)
        return kvr::result::keyPasswordNotSupported;
    CertMetadata metadata;
    if (getCertMetaForProfile(*profile, metadata) != 0) return kvr::result::keyInfoNotLoaded;
    SecContainer certificate;
    const std::unique_ptr<CertStorage> store(CertStorage::Open(this, CertStorage::UserCerts));
    if (!store || store->getContainer(certificate, user.certificateIndex()) != 0)
        return kvr::result::keyInfoNotLoaded;
    KeyChange change{.key = getKeyParamsForProfile(*profile),
                     .storageName = getKeyStorNameForProfile(*profile),
                     .certificates = {certificate},
                     .knownPin = user.pin,
                     .knownPassword = user.password};
    if (metadata.getRecordData(CertMetadata::KeyIndex).empty()) return kvr::result::invalidKeyInfo;
    const int result = changeKeyPassword(bag, change);
    if (result == kvr::result::keyStorageNotOpened)
        forgetRefusedPin(*profile, bag.getStrValue(Param::Pin));
    if (result != 0) return result;

    _Account secrets(profile->name);
    secrets.userConfig.password.assign(KvrSecContainer(change.password));
    secrets.userConfig.pin.assign(KvrSecContainer(change.pin));
    if (change.storePassword) secrets.presentMask |= _Account::KeyPassword;
    if (change.storePin && !change.pin.empty()) secrets.presentMask |= _Account::KeyPin;
    if (secrets.presentMask) storeSecrets(secrets);
    return 0;
}

int HUI::updateKeyPasswdTls(ParameterBag& bag) {
    const ProfileKeyParams key{.storagePath = bag.getStrValue(Param::KeyStoragePath),
                               .containerName = {},
                               .containerIndex = bag.getIntValue(Param::KeyIndex),
                               .storageType = bag.getIntValue(Param::KeyStorageType)};
    KeyChange change{
        .key = key, .storageName = "System", .certificates = certificatesOf(key, this)};
    return changeKeyPassword(bag, change);
}

/// Seals a key container anew, which keeps its place. Until the new password has passed every check
/// nothing is written.
int HUI::changeKeyPassword(const ParameterBag& bag, KeyChange& change) {
    const auto& [path, unused, index, type] = change.key;
    if (type < 0 || index < 0) return kvr::result::invalidKeyInfo;
    change.storePin = bag.isParamExists(Param::StorePin);
    change.storePassword = bag.isParamExists(Param::StorePassword);
    if (KeyStorage::needsPin(type) && !isKnown(bag, Param::Pin, change.knownPin, change.pin))
        if (const int result =
                askRightPin(change.pin, change.storePin, change.storageName, change.key))
            return result;
    std::unique_ptr<KeyStorage> storage(KeyStorage::Open(this, path, change.pin, type));
    if (!storage) return kvr::result::keyStorageNotOpened;
    std::string name;
    storage->TakeNameByIndex(name, index, KeyStorage::newerKeySize);

    kvr::WipedText current;
    if (!isKnown(bag, Param::KeyPassword, change.knownPassword, current))
        if (const int result =
                askKeyPassword(current, change.storePassword, name, false, false, 0, false))
            return result;
    SecContainer bytes;
    const auto container = crypto::createPcks15Container();
    if (storage->Get(bytes, index, KeyStorage::newerKeySize) < 0 ||
        !container->load({bytes.begin(), bytes.end()}))
        return kvr::result::keyNotLoaded;
    // In place of a disk that is missing, another one gives its key of the same number.
    const auto isStrange = [&](const SecContainer& certificate) {
        return CertProcessor::checkKey(bytes, current, certificate) ==
               kvr::result::keyOfAnotherCertificate;
    };
    if (!change.certificates.empty() && std::ranges::all_of(change.certificates, isStrange))
        return kvr::result::keyNotLoaded;
    if (!isKnown(bag, Param::NewKeyPassword, {}, change.password))
        if (const int result =
                askKeyPassword(change.password, change.storePassword, name, true, false, 0, true))
            return result;

    const auto refuse = [this](int result, const std::string& text, int priority) {
        kvr::log::error("%s").facility(LOG_LOCAL1) % text;
        displayMessage(text, priority);
        return result;
    };
    if (change.password == current)
        return refuse(kvr::result::keyPasswordNotChanged,
                      kvr::messages::error_new_password_equal_to_current(), 4);
    if (const int weakness = checkPasswordComplexity(change.password))
        return refuse(-weakness, kvr::messages::error_string(weakness), 3);
    if (change.password.size() > KvrPasswd::capacity)
        return kvr::result::passwordTooLong;  // no connection could use it
    const auto error =
        container->changePassword(K4SecContainer(current), K4SecContainer(change.password));
    if (error == crypto::cryptoError::WrongPassword) {
        kvr::log::error("%s").facility(LOG_LOCAL1) %
            kvr::messages::titled_error_string(kvr::result::wrongKeyPassword);
        return kvr::result::wrongKeyPassword;
    }
    if (error != crypto::cryptoError::NoError) return kvr::result::keyPasswordNotChanged;

    const auto& sealed = container->getBinary();
    const auto renewed = KeyStorage::makeContainer(
        SecContainer(std::string_view(sealed.data(), sealed.size())), name);
    // While the user was being asked, another key may have come to its place.
    SecContainer now;
    storage.reset(KeyStorage::Open(this, path, change.pin, type));
    if (!storage || storage->Get(now, index, KeyStorage::newerKeySize) < 0 || now != bytes)
        return kvr::result::keyNotSaved;
    const int result = storage->Update(renewed, index, static_cast<int>(renewed.size()));
    if (result >= 0) renewStoredPasswords(change);
    return std::min(result, 0);
}

/// In all profiles that keep one for this key: the old one opens nothing any more.
void HUI::renewStoredPasswords(const KeyChange& change) try {
    std::list<_Account> profiles;
    profileStore().ListAccounts(profiles);
    const ProfileKeyParams& key = change.key;
    for (const _Account& profile : profiles) {
        // Disks take turns in a place.
        if (!(profile.presentMask & _Account::KeyPassword) ||
            !isSamePlace(getKeyParamsForProfile(profile), key) ||
            CertProcessor(this, CertStorage::UserCerts)
                    .checkKeyPass(key.storagePath, key.containerIndex, key.storageType, change.pin,
                                  change.password, profile.userConfig.certificateIndex()) != 0)
            continue;
        _Account secrets(profile.name);
        secrets.userConfig.password.assign(KvrSecContainer(change.password));
        secrets.presentMask = _Account::KeyPassword;
        storeSecrets(secrets);
    }
} catch (const std::exception& error) {
    kvr::log::error("%s") % error.what();  // the key has its new password all the same
}

}  // namespace UserInterface
