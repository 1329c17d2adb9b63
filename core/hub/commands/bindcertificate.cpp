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
    const auto storage = access.open(this);
    if (!storage) return kvr::result::keyStorageNotOpened;
    if (access.containerName.empty() &&
        storage->TakeNameByIndex(access.containerName, access.containerIndex) != 0)
        return kvr::result::keyNotLoaded;
    const auto bind = [&] { return access.bind(this, certificate); };
    return access.storageType == KeyStorage::USB_FLASH ? access.bindCopy(this, bind) : bind();
}

}  // namespace UserInterface
