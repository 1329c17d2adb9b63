/*
 * Keeps key containers on a PKCS#11 token by handing each call to PKCS11Token, which does the
 * searching and writing. The constructor logs in, and the later calls rely on that login. The
 * methods turn the token's answers into result numbers and log each change that succeeded.
 */
#include "core/keys/keystoragepkcs11.h"

#include <algorithm>
#include <stdexcept>

#include "core/keys/p11utils.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/key.h"

namespace log = kvr::log;
namespace messages = kvr::messages;

namespace {

constexpr int failed = -1;

}  // namespace

KeyStoragePKCS11::KeyStoragePKCS11(const std::string& serial, std::string_view pin, int tokenType)
    : KeyStorage(serial), family_(P11Utils::p11TokenTypeStr(tokenType)), token_(tokenType) {
    if (token_.login(serial, pin) != 0) throw std::runtime_error("cannot login");
}

int KeyStoragePKCS11::Add(const SecContainer& container) {
    const int index = token_.writeKvrKey(container);
    if (index >= 0)
        log::notice("%s").facility(logFacility) %
            messages::key_container_saved_to_p11token(family_);
    return index;
}

int KeyStoragePKCS11::Get(SecContainer& container, int index, int length) {
    const auto key = token_.readKvrKey(index);
    if (!key) return failed;
    // Zero or less asks for all of it, and more than there is gets cut: of 100 bytes, 40 gives 40,
    // while 0 and 500 both give 100.
    const std::size_t size = length > 0 ? std::min<std::size_t>(length, key->size()) : key->size();
    container.assign(key->data(), size);
    return static_cast<int>(size);
}

int KeyStoragePKCS11::Update(const SecContainer& container, int index, int) {
    // Looking first tells a missing key from one that could not be written.
    if (!token_.readKvrKey(index)) return kvr::result::keyNotLoaded;
    if (!token_.updateKvrKey(container, index)) return kvr::result::keyNotSaved;
    log::notice("%s").facility(logFacility) % messages::key_container_updated_on_p11token(family_);
    return index;
}

int KeyStoragePKCS11::Del(int index) {
    if (!token_.deleteKvrKey(index)) return failed;
    log::notice("%s").facility(logFacility) %
        messages::key_container_deleted_from_p11token(family_);
    return 0;
}

int KeyStoragePKCS11::List(std::list<int>& indexes) {
    const auto found = token_.readKvrIndexes();
    // Adds to what the caller's list already holds; the result counts only what was added.
    indexes.insert(indexes.end(), found.begin(), found.end());
    return static_cast<int>(found.size());
}
