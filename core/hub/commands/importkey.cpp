#include "core/hub/commands/keyaccess.h"
#include "core/hub/commands/keyfile.h"
#include "core/log/log.h"
#include "core/messages/codes.h"

namespace UserInterface {

int HUI::importKeyHandler(ParameterBag& bag) {
    const int version = bag.lastIntValue(Param::RasVersion, 4);
    if (version != 3 && version != 4) return kvr::result::unknownGatewayVersion;
    const KeyAccess access(bag, KeyStorage::DEFAULT);
    const auto source = access.open(this);
    if (!source) return kvr::result::keyStorageNotOpened;
    SecContainer content;
    if (source->GetImportedKey(content, access.containerName) < 0) return kvr::result::keyNotLoaded;

    const int type = bag.lastIntValue(Param::TargetStorageType, KeyStorage::RUTOKEN);
    if (type == KeyStorage::IBUTTON && !isIButtonReady()) return kvr::result::keyStorageNotOpened;
    const std::unique_ptr<KeyStorage> target(
        KeyStorage::Open(this, bag.lastStrValue(Param::TargetStoragePath),
                         bag.lastStrValue(Param::TargetStoragePin), type));
    if (!target) return kvr::result::keyStorageNotOpened;

    // A wrong password must not cost the user the work of collecting entropy.
    const KeyFile file(content);
    if (!file.isValid()) return kvr::result::invalidKeyFormat;
    if (!file.opensWith(access.password)) return kvr::result::wrongKeyPassword;
    if (access.password.size() > KvrPasswd::capacity)
        return kvr::result::passwordTooLong;  // no connection could use the key
    auto [result, entropy] = tryGenerateEntropy(4);
    const kvr::WipedText seed(entropy);
    kvr::wipe(entropy);
    if (result != 0) return result;
    if (seed.size() != 40) {
        kvr::log::error("Invalid entropy gain result");
        return kvr::result::unknownError;
    }
    SecContainer key;
    if (const int error = file.seal(access.password, seed, version, key)) return error;
    const auto& name = bag.lastStrValue(Param::NewKeyName);
    return target->Add(KeyStorage::makeContainer(key, name)) < 0 ? kvr::result::keyNotSaved : 0;
}

}  // namespace UserInterface
