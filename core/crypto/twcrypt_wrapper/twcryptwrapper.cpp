#include "core/crypto/twcrypt_wrapper/twcryptwrapper.h"

#include <twcrypt.h>

#include <array>
#include <cstdint>
#include <memory>
#include <utility>

#include "common/keyfile.h"
#include "common/wipe.h"
#include "core/log/log.h"
#include "core/messages/codes.h"

namespace TWCryptWrapper {
namespace {

/// What encrypting and decrypting do differently. Steps without a text are not logged.
struct Direction {
    decltype(&twcGost15EncryptSimple) run;
    const char *initFailed, *modeFailed, *stateFailed, *runFailed;
    const char *keyFailed, *failed;
    int error;
};

constexpr Direction encryption = {&twcGost15EncryptSimple, "Encode init fail",
                                  "Encode modeset fail",   "Encode set init state fail",
                                  "Encode fail",           "Encrypt: key load error: %s",
                                  "Encode error %d",       kvr::result::notEncrypted};
constexpr Direction decryption = {&twcGost15DecryptSimple,
                                  nullptr,
                                  nullptr,
                                  "Decode set init state fail",
                                  nullptr,
                                  "Decrypt: key load error: %s",
                                  "Decode error %d",
                                  kvr::result::notDecrypted};

twcStatus_t logged(twcStatus_t status, const char* text) {
    if (status && text) kvr::log::error(text);
    return status;
}

int convert(const Direction& direction, const unsigned char* in, std::size_t length, genkey_t* key,
            const unsigned char* iv, std::size_t ivLength, unsigned int mode,
            unsigned int blockLength, unsigned char* out) {
    twcGost15Ctx_t* allocated = nullptr;
    if (const auto status = twcGost15CtxAllocInitialized(&allocated, TWC_GOST15, blockLength))
        return logged(status, direction.initFailed);
    const std::unique_ptr<twcGost15Ctx_t, decltype(&twcGost15CtxFree)> context(allocated,
                                                                               &twcGost15CtxFree);
    if (const auto status = twcGost15SetMode(allocated, mode, 0))
        return logged(status, direction.modeFailed);
    if (const auto status = twcGost15SetStateSimple(allocated, iv, ivLength))
        return logged(status, direction.stateFailed);
    return logged(direction.run(allocated, key, in, out, length), direction.runFailed);
}

/// The cipher library, up for one call unless the process keeps it up.
class Library {
public:
    ~Library() {
        if (isUp) twcRelease();
    }
    const bool isUp = twcAcquire() == TWC_STATUS_OK;
};

int convertStored(const Direction& direction, const KvrSecContainer& in, KvrSecContainer& out) {
    const Library library;
    if (!library.isUp) return kvr::result::cryptoNotReady;

    kvr::Wiped<std::array<std::uint8_t, 32>> keyBytes;
    std::array<std::uint8_t, 16> iv;
    try {
        kvr::keyfile::read("stored_key", keyBytes);
        kvr::keyfile::read("stored_iv", iv);
    } catch (const kvr::keyfile::Error& error) {
        kvr::log::error(direction.keyFailed) % error.what();
        return direction.error;
    }
    genkey_t key{};
    key.key = {keyBytes.size(), keyBytes.data()};

    KvrSecContainer result(in.size());
    const int status = convert(direction, in.data(), in.size(), &key, iv.data(), iv.size(),
                               TWC_MODE_CFB, TWC_BLOCK_MAGMA, result.data());
    if (status) {
        kvr::log::error(direction.failed) % status;
        return direction.error;
    }
    out = std::move(result);
    return 0;
}

}  // namespace

int gost15_encrypt_cfb_simple(const KvrSecContainer& in, KvrSecContainer& out) {
    return convertStored(encryption, in, out);
}

int gost15_decrypt_cfb_simple(const KvrSecContainer& in, KvrSecContainer& out) {
    return convertStored(decryption, in, out);
}

int gost15_encrypt(const unsigned char* in, std::size_t length, genkey_t* key,
                   const unsigned char* iv, std::size_t ivLength, unsigned int mode,
                   unsigned int blockLength, unsigned char* out) {
    return convert(encryption, in, length, key, iv, ivLength, mode, blockLength, out);
}

int gost15_decrypt(const unsigned char* in, std::size_t length, genkey_t* key,
                   const unsigned char* iv, std::size_t ivLength, unsigned int mode,
                   unsigned int blockLength, unsigned char* out) {
    return convert(decryption, in, length, key, iv, ivLength, mode, blockLength, out);
}

int check_and_init_twcrypt() {
    if (twcStatus() != TWC_STATUS_NOT_INITIALISED) return 0;
    return twcInit() ? kvr::result::cryptoNotReady : 1;
}

}  // namespace TWCryptWrapper
