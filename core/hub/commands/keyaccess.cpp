#include "core/hub/commands/keyaccess.h"

#include "core/certs/certprocessor.h"
#include "core/certs/encoding.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/misc.h"

namespace UserInterface {

KeyAccess::KeyAccess(const ParameterBag& bag, StorageType otherwise)
    : ProfileKeyParams{.storagePath = bag.lastStrValue(Param::KeyStoragePath),
                       .containerName = bag.lastStrValue(Param::KeyName),
                       .containerIndex = bag.lastIntValue(Param::KeyIndex, 0),
                       .storageType = bag.lastIntValue(Param::KeyStorageType, otherwise)},
      pin(bag.lastStrValue(Param::Pin)),
      password(bag.lastStrValue(Param::KeyPassword)) {}

std::unique_ptr<KeyStorage> KeyAccess::open(Context* user) const {
    return std::unique_ptr<KeyStorage>(KeyStorage::Open(user, storagePath, pin, storageType));
}

int KeyAccess::check(Context* user, int certificate) const {
    KvrSecContainer key;
    if (const int result = CertProcessor(user, CertStorage::UserCerts)
                               .getPrivateKey(key, storagePath, containerIndex, storageType, pin))
        return result;
    const std::unique_ptr<CertStorage> store(CertStorage::Open(user, CertStorage::UserCerts));
    SecContainer stored;
    if (store) store->getContainer(stored, certificate);
    return CertProcessor::checkKey(key, password, stored);
}

int KeyAccess::bind(Context* user, kvr::CertChain& certificate) const {
    return CertProcessor(user, CertStorage::UserCerts)
        .SaveKeyInfo(certificate, -1, true, pin, storageType, containerIndex, storagePath,
                     containerName, password);
}

int KeyAccess::bindCopy(Context* user, const std::function<int()>& bind) {
    auto storage = open(user);
    SecContainer container;
    if (!storage || storage->Get(container, containerIndex, -1) < 0 ||
        !storage->holds(containerIndex)) {
        kvr::log::error("Failed to get key container from storage");
        return kvr::result::keyNotLoaded;
    }
    storagePath.clear();
    storageType = KeyStorage::FS;
    storage = open(user);
    containerIndex = storage ? storage->Add(container) : -1;
    if (containerIndex < 0) {
        kvr::log::error("Failed to add key container in new storage");
        return kvr::result::keyNotSaved;
    }
    const int result = bind();
    if (result < 0) storage->Del(containerIndex);
    return result;
}

int KeyAccess::store(Context* user, KeyStorage& storage, const SecContainer& key,
                     kvr::CertChain& certificate) {
    // Cards keep for ever what was once stored on them.
    if (const int result = CertProcessor::chooseByKey(certificate, key, password)) return result;
    containerIndex = storage.Add(KeyStorage::makeContainer(key, containerName));
    kvr::log::debug("keyindex: %d, keyname: %s") % containerIndex % containerName;
    if (containerIndex < 0) {
        kvr::log::error("Cannot add key into storage");
        return kvr::result::keyNotSaved;
    }
    const int result = bind(user, certificate);
    if (result < 0) storage.Del(containerIndex);
    return result;
}

bool isThere(kvr::CertChain& certificate) {
    const auto& elements = certificate.GetChainContainerList();
    if (!elements.empty() && crypto::x509Cert().load(kvr::toVector(elements.front()))) return true;
    kvr::log::error("Cannot load user certificate");
    return false;
}

std::string nameOfKey(const std::string& given) {
    return given.empty() ? "imported_" + getCurTimeStr("%F_%T") : given;
}

}  // namespace UserInterface
