/*
 * Checks a key file, decrypts it and turns the UTF-16 name inside it into printable text.
 */
#include "core/keys/olderkey.h"

#include "common/text.h"
#include "common/utf16.h"
#include "core/cryptoloader.h"
#include "core/log/log.h"

std::string KavrelKeyContainerDecryptImpl::getDescription() {
    constexpr std::size_t begin = 184, end = 312;
    const CryptoLoader::Use cryptography;
    if (!Validate()) {
        kvr::log::error("KavrelKeyConteynerConvertImpl::conver: Validate err");
        return {};
    }
    DecryptPU();
    std::string characters;  // in the file, the low byte comes first
    // The field has room for 64 UTF-16 units and ends early at a zero one. Each pair is swapped:
    // 41 00 becomes 00 41, the letter A.
    for (std::size_t i = begin; i < end; i += 2) {
        const char low = static_cast<char>(container_.data()[i]);
        const char high = static_cast<char>(container_.data()[i + 1]);
        if (!low && !high) break;
        characters += {high, low};
    }
    return kvr::printable(kvr::fromUtf16(characters).value_or(""));
}
