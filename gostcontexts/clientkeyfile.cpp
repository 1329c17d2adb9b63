/*
 * Recognises an administrator's key file by its length and tag, and decrypts what follows the tag.
 */
#include "gostcontexts/clientkeyfile.h"

#include <algorithm>

#include "gostcontexts/calls.h"

namespace kvr::gost {

bool isClientKeyFile(std::span<const std::uint8_t> file,
                     std::span<const std::uint8_t, clientKeyFileTag> tag) {
    // The length is checked first, or first() could reach past a short file.
    return file.size() >= clientKeyFileSize && std::ranges::equal(file.first(tag.size()), tag);
}

void decryptClientKeyFile(std::span<const std::uint8_t> file, const void* key,
                          std::span<std::uint8_t, clientKeyFileSize - clientKeyFileTag> out) {
    constexpr std::uint8_t iv[8] = {};
    // 312 - 64 = 248 bytes are decrypted; CFB keeps the length.
    Cipher(TWC_SBOX_CRYPTOPRO_A, TWC_MODE_CFB, view(key, 32), iv)
        .decrypt(file.subspan(clientKeyFileTag, out.size()), out.data());
}

}  // namespace kvr::gost
