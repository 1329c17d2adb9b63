// New profiles, with the certificate or the seed that they connect with.
#include <memory>

#include "common/base64.h"
#include "common/keyfile.h"
#include "core/certs/certmetadata.h"
#include "core/certs/certprocessor.h"
#include "core/config/config.h"
#include "core/hub/commands/keyaccess.h"
#include "core/hub/commands/profilefields.h"
#include "core/messages/codes.h"
#include "core/misc.h"
#include "core/request/entropyseed.h"
#include "k4proto/import/profile_parts.h"

namespace UserInterface {

int HUI::AddAccountHandler(ParameterBag& bag) {
    _Account profile;
    for (const auto& [id, value] : bag.strings)
        if (id == Param::Name || id == Param::Profile) profile.name = value;
    if (const int result = readFields(bag, profile)) return result;
    ConnectionConfigStruct& connection = profile.connection;
    UserConfigStruct& user = profile.userConfig;
    if (bag.isParamEqual(Param::UseProxy, 0)) connection.proxy = {"", 0, "", "", ""};
    user.user = username;
    profile.presentMask |= _Account::User;

    if (profile.name.empty() || username.empty()) return kvr::result::invalidParameters;
    if (!bag.isParamExists(Param::WasStored))
        if (const int result = checkTexts(profile.name, connection)) return result;
    if (user.authType == 1 && connection.params.rasVersion == 3)
        return kvr::result::invalidParameters;
    const bool hasCertificate = user.authType == 0 && (bag.isParamExists(Param::CertPath) ||
                                                       bag.isParamExists(Param::CertIndex));
    if (hasCertificate) {
        user.cert = bag.lastStrValue(Param::CertIndex);
        profile.presentMask |= _Account::Cert;
    }

    // The newer gateways are reached through the list of connections.
    if (connection.params.rasVersion == 4 && !connection.address.empty()) {
        connection.name = "ras_" + connection.address;
        const bool hasPort = bag.isParamExists(Param::ServerPort);
        connection.tcpPort = connection.udpPort = hasPort ? connection.params.serverPort : 443;
        connection.isTcp = connection.isTcp || !hasPort;
        profile.connections.push_back(connection);
    }
    if (const int result = profileStore().CheckAdd(profile)) return result;
    if (hasCertificate) {
        if (const int result = chooseCertificate(bag, user.cert)) return result;
    } else if (user.authType == 1) {
        if (const int result = fillSeedInfo(profile)) return result;
    }
    if (const int result = profileStore().AddAccount(profile)) return result;
    return bag.isParamExists(Param::MakeDefault) ? chooseDefault(profile.name) : 0;
}

/// Stores the certificate that the bag brings, if any, and binds the bag's key to it or to the one
/// that was chosen before. `chosen` is what profiles call a certificate.
int HUI::chooseCertificate(const ParameterBag& bag, std::string& chosen) {
    const std::string &path = bag.lastStrValue(Param::CertPath),
                      &index = bag.lastStrValue(Param::CertIndex);
    KeyAccess key(bag, -1);
    const bool hasKey = key.storageType != -1 && !key.containerName.empty();
    const auto add = [&](const std::string& file, const std::string& stored) {
        const auto bind = [&] {
            return CertProcessor(this, CertStorage::UserCerts)
                .Add(file, key.pin, key.storageType, key.containerIndex, key.storagePath,
                     key.containerName, key.password, stored);
        };
        const bool copies = hasKey && key.storageType == KeyStorage::USB_FLASH;
        return copies && bag.isParamExists(Param::CopyKey) ? key.bindCopy(this, bind) : bind();
    };
    // Refused by the second certificate, the key would already be the first one's.
    if (hasKey && !path.empty() && !index.empty())
        if (const int result = key.check(this, std::stoi(index, nullptr, 16))) return result;
    if (!path.empty()) {
        const int added = add(path, "");
        if (added < 0) return added;
        chosen = indexToString(added);
        if (index.empty()) return 0;
    }
    if (!index.empty()) chosen = index;
    if (!hasKey) return 0;
    return chosen.empty() ? kvr::result::certificateNotBound : std::min(add("", chosen), 0);
}

/// A profile without a certificate has a key container all the same, for the seed that its
/// connections start from. Key and password are the same everywhere: they protect nothing.
int HUI::fillSeedInfo(_Account& profile) {
    EntropySeedSettings stored(username);
    if (!stored.load() || stored.seed.empty()) {
        auto [result, seed] = tryGenerateEntropy(4);
        if (result != 0) return result;
        stored.seed.swap(seed);
    }
    K4MaskedSecContainer<32> key;
    K4MaskedSecContainer<40> seed;
    if (stored.seed.size() != seed.size()) return kvr::result::noEntropy;
    seed.assign(stored.seed.data(), stored.seed.size());
    key.assign(kvr::keyfile::text("seed_container_key", 32).data(), 32);
    const K4SecContainer password(kvr::decode64(kvr::keyfile::text("seed_container_password", 44)));
    const auto container = k4proto::profile::seal(k4proto::profile::pkcs15, key, seed, password, 0);
    if (container.empty()) return kvr::result::keyNotGenerated;

    const std::unique_ptr<KeyStorage> storage(KeyStorage::Open(this, "", "", KeyStorage::SEED_FS));
    if (!storage) return kvr::result::keyStorageNotOpened;
    const int index =
        storage->Add(SecContainer(std::string_view(container.data(), container.size())));
    if (index < 0) return kvr::result::keyNotSaved;
    CertMetadata place;
    place.add(CertMetadata::KeyStorageType, KeyStorage::SEED_FS);
    place.add(CertMetadata::KeyIndex, index);
    place.add(CertMetadata::KeyStoragePath, "");
    const SecContainer bytes = place;
    profile.userConfig.keyMeta = kvr::encode64({bytes.data(), bytes.size()});
    profile.presentMask |= _Account::KeyMeta;
    return 0;
}

}  // namespace UserInterface
