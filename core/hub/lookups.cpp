// What a stored profile needs for a connection, and whether it has that.
//
// Nothing here fails: what cannot be read counts as not there. The service's questions are answered
// from here, too.
#include <algorithm>
#include <memory>
#include <stdexcept>

#include "common/utf16.h"
#include "common/wipe.h"
#include "core/certs/certmetadata.h"
#include "core/certs/certprocessor.h"
#include "core/certs/certstorage.h"
#include "core/config/config.h"
#include "core/hub/hui.h"
#include "core/keys/storagekind.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"

namespace UserInterface {

namespace {

// The text of a storage's kind
std::string kindName(StorageType type) {
    const std::string name = storageKind(type).name;
    return name.empty() ? "Unknown" : name;
}

std::string text(const SecContainer& value) {
    return {value.begin(), value.end()};
}

}  // namespace

std::optional<_Account> HUI::findProfile(const std::string& name) const try {
    _Account profile(name);
    if (profileStore().GetAccount(profile) < 0) return {};
    return profile;
} catch (const std::runtime_error&) {  // there is no store
    return {};
}

int HUI::getCertMetaForProfile(const _Account& profile, CertMetadata& metadata) {
    const int index = profile.userConfig.certificateIndex();
    if (index < 0) return kvr::result::keyInfoNotLoaded;
    const std::unique_ptr<CertStorage> store(CertStorage::Open(this, CertStorage::UserCerts));
    return store && store->GetMeta(metadata, index) == 0 ? 0 : kvr::result::keyInfoNotLoaded;
}

int HUI::getCertMetaForProfile(const std::string& name, CertMetadata& metadata) {
    const auto profile = findProfile(name);
    return profile ? getCertMetaForProfile(*profile, metadata) : kvr::result::keyInfoNotLoaded;
}

int HUI::getKeyStorTypeForProfile(const _Account& profile) {
    CertMetadata metadata;
    if (profile.userConfig.authType != 0 || getCertMetaForProfile(profile, metadata) != 0)
        return KeyStorage::DEFAULT;
    return CertMetadata::toNumber(metadata.getRecordData(CertMetadata::KeyStorageType),
                                  KeyStorage::DEFAULT);
}

int HUI::getKeyStorTypeForProfile(const std::string& name) {
    if (name.empty()) return kvr::result::profileNotFound;
    const auto profile = findProfile(name);
    return profile ? getKeyStorTypeForProfile(*profile) : kvr::result::profileNotFound;
}

ProfileKeyParams keyParamsIn(const CertMetadata& metadata) {
    ProfileKeyParams key;
    key.storageType = KeyStorage::DEFAULT;
    for (const auto& [type, value] : metadata.records) switch (type) {
            case CertMetadata::KeyIndex:
                key.containerIndex = CertMetadata::toNumber(value, key.containerIndex);
                break;
            case CertMetadata::KeyStoragePath:
                key.storagePath = text(value);
                break;
            case CertMetadata::KeyStorageType:
                key.storageType = CertMetadata::toNumber(value, key.storageType);
                break;
            case CertMetadata::KeyName:
                key.containerName = text(value);
                break;
        }
    return key;
}

int keyGeneration(CertProcessor& certificates, const CertMetadata& metadata) {
    const ProfileKeyParams place = keyParamsIn(metadata);
    KvrSecContainer key;
    const bool isRead = !KeyStorage::needsPin(place.storageType) &&
                        place.storageType != KeyStorage::IBUTTON &&
                        certificates.getPrivateKey(key, place.storagePath, place.containerIndex,
                                                   place.storageType, "") == 0;
    return isRead ? KeyStorage::generation(key.size()) : 0;
}

ProfileKeyParams HUI::getKeyParamsForProfile(const _Account& profile) {
    CertMetadata metadata;
    if (profile.userConfig.authType != 0 || getCertMetaForProfile(profile, metadata) != 0)
        return {};
    return keyParamsIn(metadata);
}

ProfileKeyParams HUI::getKeyParamsForProfile(const std::string& name) {
    const auto profile = findProfile(name);
    return profile ? getKeyParamsForProfile(*profile) : ProfileKeyParams();
}

std::string HUI::getKeyStorNameForProfile(const _Account& profile) {
    const ProfileKeyParams key = getKeyParamsForProfile(profile);
    if (profile.userConfig.authType != 0 || key.containerIndex < 0 || key.storageType < 0)
        return {};
    std::string name = kindName(key.storageType);
    if (key.storageType == KeyStorage::FS) return name;
    name += " [";
    // Tokens and cards are listed under their serial numbers, which are texts.
    const auto isPrintable = [](unsigned char c) { return c > ' ' && c < 0x7F; };
    if (KeyStorage::needsPin(key.storageType) && std::ranges::all_of(key.storagePath, isPrintable))
        return name + key.storagePath + "]";
    for (const char* separator = ""; const unsigned char byte : key.storagePath) {
        constexpr char digits[] = "0123456789ABCDEF";
        name.append(separator).append({digits[byte >> 4], digits[byte & 15]});
        separator = ":";
    }
    return name + "]";
}

std::string HUI::getKeyStorNameForProfile(const std::string& name) {
    const auto profile = findProfile(name);
    return profile ? getKeyStorNameForProfile(*profile) : std::string();
}

std::string HUI::getKeyContNameForProfile(const _Account& profile) {
    const ProfileKeyParams key = getKeyParamsForProfile(profile);
    if (profile.userConfig.authType != 0 || key.containerIndex < 0 || key.storageType < 0)
        return {};
    if (!key.containerName.empty()) return key.containerName;

    KvrSecContainer pin;
    if (KeyStorage::needsPin(key.storageType)) {
        const std::shared_ptr<KvrPasswd> latest = connectPin;
        const KvrPasswd& known = latest ? *latest : profile.userConfig.pin;
        if (known.isEmpty()) {
            std::string typed;
            const int result = askPassword(typed, kvr::messages::enter_pin(), false, false, 0);
            pin = KvrSecContainer(typed);
            kvr::wipe(typed);
            if (result != 0) return {};
        } else {
            known.getPasswdContainer(pin);
        }
    }
    const std::string_view secret(reinterpret_cast<const char*>(pin.data()), pin.size());
    const std::unique_ptr<KeyStorage> storage(
        KeyStorage::Open(this, key.storagePath, secret, key.storageType));
    std::string name;
    if (!storage) forgetRefusedPin(profile, secret);
    if (!storage || storage->TakeNameByIndex(name, key.containerIndex) != 0) return {};
    return name;
}

std::string HUI::getKeyContNameForProfile(const std::string& name) {
    const auto profile = findProfile(name);
    return profile ? getKeyContNameForProfile(*profile) : std::string();
}

std::string HUI::getProfileLogin(const std::string& name) {
    const auto profile = findProfile(name);
    return profile ? profile->userConfig.login : std::string();
}

int HUI::getProfileStatus(const _Account& profile) {
    const std::uint32_t version = profile.connection.params.rasVersion;
    const bool reachable =
        std::ranges::any_of(profile.connections,
                            [](const auto& connection) { return !connection.address.empty(); }) ||
        (version != 4 && !profile.connection.address.empty());
    if (!reachable) return kvr::result::noAddress;
    const UserConfigStruct& user = profile.userConfig;
    if (user.authType == 1) return user.login.empty() ? kvr::result::noLogin : 0;
    if (user.authType != 0) return kvr::result::invalidValue;

    const int index = user.certificateIndex();
    if (index < 0) return kvr::result::certificateNotBound;
    CertProcessor certificates(this, CertStorage::UserCerts);
    if (const int result =
            version == 3 ? certificates.Verify(index, false) : certificates.Verify(index))
        return result;
    long keyValidTo = 0;
    const int key = certificates.checkCertPrivateKey(index, keyValidTo);
    if (key == kvr::result::keyNotYetValid || key == kvr::result::keyExpired) return key;
    CertMetadata metadata;
    if (getCertMetaForProfile(profile, metadata) != 0) return kvr::result::keyStorageNotFound;
    // A newer gateway's profile with the same certificate may have brought a key of its own kind.
    const bool isTooNew = version == 3 && keyGeneration(certificates, metadata) == 4;
    return isTooNew ? kvr::result::keyStorageNotFound : 0;
}

std::string HUI::formatAsInfo(DistinguishedName name) const {
    if (name.countryName.find('\0') != std::string::npos)  // some certificates have it in UTF-16
        name.countryName = kvr::fromUtf16(name.countryName).value_or(name.countryName);
    std::string text;
    for (const auto& [label, value] : {std::pair("CN", &name.commonName),
                                       {"O", &name.organizationName},
                                       {"OU", &name.organizationalUnitName},
                                       {"C", &name.countryName},
                                       {"ST", &name.stateOrProvinceName},
                                       {"L", &name.localityName},
                                       {"STREET", &name.streetAddress}})
        if (!value->empty()) text += std::string(label) + " = " + *value + "; ";
    return text;
}

}  // namespace UserInterface
