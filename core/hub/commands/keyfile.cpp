#include "core/hub/commands/keyfile.h"

#include "core/keys/olderkey.h"
#include "core/messages/codes.h"
#include "k4proto/import/profile.h"

namespace UserInterface {

using namespace k4proto::profile;

KeyFile::KeyFile(const SecContainer& content)
    : content_(content.begin(), content.end()),
      valid_(validateTopSecretKeyImpl(content_, &record_)) {}

bool KeyFile::opensWith(const std::string& password) const {
    K4MaskedSecContainer<32> key;
    return decryptPrivateKey(&record_.key, K4SecContainer(password), key) == success;
}

std::string KeyFile::name() const {
    const std::string_view bytes(reinterpret_cast<const char*>(content_.data()), content_.size());
    return KavrelKeyContainerDecryptImpl(bytes, "", "").getDescription();
}

int KeyFile::seal(const std::string& password, const std::string& seed, int rasVersion,
                  SecContainer& key) const {
    K4MaskedSecContainer<40> start;
    start.assign(seed.data(), seed.size());
    ProfileAdaptParams<char> sealed;
    switch ((rasVersion == 4 ? convertTopSecretKeyPkcs15 : convertTopSecretKeyPBKDF2)(
        content_, K4SecContainer(password), start, sealed)) {
        case success:
            key.assign(sealed.keyContainer.data(), sealed.keyContainer.size());
            return 0;
        case noMiddleKey:
        case wrongKeyPassword:
            return kvr::result::wrongKeyPassword;
        case notSealed:
            return kvr::result::keyNotGenerated;
        default:
            return kvr::result::invalidKeyFormat;
    }
}

}  // namespace UserInterface
