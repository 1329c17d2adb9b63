#include "core/hub/commands/keyaccess.h"
#include "core/hub/commands/keyfile.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/users/safefile.h"

namespace UserInterface {

int HUI::appendKeyPairHandler(ParameterBag& bag) {
    const int version = bag.lastIntValue(Param::RasVersion, 4);
    if (version != 3 && version != 4) {
        kvr::log::error("Unknown protocol version provided");
        return kvr::result::unknownGatewayVersion;
    }
    const std::string &certificatePath = bag.lastStrValue(Param::CertPath),
                      &keyPath = bag.lastStrValue(Param::KeyStoragePath);
    if (certificatePath.empty() || keyPath.empty()) return kvr::result::invalidParameters;

    KeyAccess access(bag, KeyStorage::FS);
    access.storagePath = bag.lastStrValue(Param::TargetStoragePath);
    const auto storage = access.open(this);
    if (!storage) return kvr::result::keyStorageNotOpened;
    kvr::CertChain certificate(this, certificatePath, CertStorage::UserCerts);
    if (!isThere(certificate)) return kvr::result::certificateNotLoaded;
    const KeyFile file(SecContainer(std::string_view(safefile::readRegularFile(keyPath))));
    if (!file.isValid()) return kvr::result::invalidKeyFormat;
    access.containerName = nameOfKey(file.name());

    for (unsigned int attempts = 5;; --attempts) {
        bool store = false;
        if (attempts == 0 ||
            askKeyPassword(access.password, store, keyPath, false, true, attempts, false) != 0)
            return kvr::result::wrongKeyPassword;
        if (file.opensWith(access.password)) break;
    }
    if (access.password.size() > KvrPasswd::capacity)
        return kvr::result::passwordTooLong;  // no connection could use the key
    kvr::WipedText seed;
    const int result = generateEntropy(seed, 4);
    if (result < 0 || seed.size() != 40) {
        kvr::log::error("Invalid entropy gain result");
        return result < 0 ? result : kvr::result::noEntropy;
    }
    SecContainer key;
    if (const int error = file.seal(access.password, seed, version, key)) return error;
    return access.store(this, *storage, key, certificate);
}

}  // namespace UserInterface
