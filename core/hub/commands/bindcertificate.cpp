#include "common/base64.h"
#include "core/hub/commands/keyaccess.h"
#include "core/log/log.h"
#include "core/messages/codes.h"

namespace UserInterface {

int HUI::appendCertWithKeyMatchingHandler(ParameterBag& bag) {
    const int version = bag.lastIntValue(Param::RasVersion, 4);
    if (version != 3 && version != 4) {
        kvr::log::error("Unknown protocol version provided");
        return kvr::result::unknownGatewayVersion;
    }
    const std::string &path = bag.lastStrValue(Param::CertPath),
                      &content = bag.lastStrValue(Param::CertContent);
    if (bag.lastIntValue(Param::KeyIndex) < 0 || (path.empty() && content.empty()))
        return kvr::result::invalidParameters;
    kvr::CertChain certificate(this, path, CertStorage::UserCerts);
    if (!content.empty()) certificate.Load(SecContainer(std::string_view(kvr::decode64(content))));
    if (!isThere(certificate)) return kvr::result::certificateNotLoaded;

    KeyAccess access(bag, KeyStorage::FS);
    auto storage = access.open(this);
    if (!storage) return kvr::result::keyStorageNotOpened;
    if (access.containerName.empty() &&
        storage->TakeNameByIndex(access.containerName, access.containerIndex) != 0)
        return kvr::result::keyNotLoaded;
    if (access.storageType != KeyStorage::USB_FLASH) return access.bind(this, certificate);

    // The disk may not be there when the key is needed: the user's own storage gets a copy.
    SecContainer container;
    if (storage->Get(container, access.containerIndex, -1) < 0) {
        kvr::log::error("Failed to get key container from storage");
        return kvr::result::keyNotLoaded;
    }
    access.storagePath.clear();
    access.storageType = KeyStorage::FS;
    storage = access.open(this);
    access.containerIndex = storage ? storage->Add(container) : -1;
    if (access.containerIndex < 0) {
        kvr::log::error("Failed to add key container in new storage");
        return kvr::result::keyNotLoaded;
    }
    const int result = access.bind(this, certificate);
    if (result < 0) storage->Del(access.containerIndex);
    return result;
}

}  // namespace UserInterface
