/*
 * Encrypts and decrypts whole buffers under a password and protects them with a short MAC of the
 * plain text, which travels unencrypted at the end. Both directions share one set of parameters
 * and one salt from the key file, so whatever getEncryption writes, getDecryption can read with
 * the same password. The MAC uses a key of its own from the key file, not the password. A missing
 * entry there ends in an error code or an empty result, not in an exception for the caller.
 */
#include "k4proto/import/twcryptfacade.h"

#include <twcrypt.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <string_view>

#include "common/keyfile.h"
#include "common/wipe.h"
#include "k4proto/log.h"

namespace k4proto::profile::twcrypt {
namespace {

constexpr std::size_t macLength = 4, saltLength = 23;

/// libtwcrypt's view of bytes that it only reads.
binstr_t view(const void* bytes, std::size_t length) {
    // The const_cast is needed because binstr_t holds a pointer to writable bytes. The view owns
    // nothing, so the bytes must outlive it.
    return {length, static_cast<std::uint8_t*>(const_cast<void*>(bytes))};
}

/// Runs twcPKCS5Encrypt or twcPKCS5Decrypt. Throws kvr::keyfile::Error.
twcStatus_t convert(decltype(&twcPKCS5Encrypt) run, const K4SecContainer& password,
                    const unsigned char* in, TWCryptFacade::Bytes& out) {
    const std::string_view text = kvr::keyfile::text("profile_salt", saltLength);
    const binstr_t secret = view(password.data(), password.size());
    const binstr_t salt = view(text.data(), text.size());
    // The request only points at `secret` and `salt`, which is why both are locals that last until
    // `run` returns.
    twcPKCS5Request_t request{};
    request.kdf = TWC_PBKDF2;
    request.prf = TWC_HMAC_2012_512;
    // This count, like the salt and the modes around it, takes part in the result. Changing one of
    // them makes files that already exist unreadable.
    request.iterations = 2000;
    request.password = &secret;
    request.salt = &salt;
    request.encryptionScheme = TWC_PBES2;
    request.encryptionMode = TWC_MODE_CFB;
    request.macScheme = TWC_PBMAC1;
    request.macMode = TWC_MODE_MAC;
    // The length comes from `out`, so the caller must size it beforehand, and `in` must hold at
    // least as many bytes.
    return run(&request, in, out.data(), out.size());
}

}  // namespace

int TWCryptFacade::getEncryption(const Bytes& plain, Bytes& out) const try {
    const Bytes mac = getMac(plain, macLength);
    if (mac.empty()) return 5;  // nobody could open it again
    Bytes sealed(plain.size());
    if (const auto status = convert(twcPKCS5Encrypt, password_, plain.data(), sealed)) {
        log::error("TWCryptFacade::getEncryption, twcPKCS5Encrypt error {}", status);
        return 5;
    }
    sealed.insert(sealed.end(), mac.begin(), mac.end());
    // Written only at the end, so `out` keeps its old content on failure.
    out = std::move(sealed);
    return 0;
} catch (const kvr::keyfile::Error& error) {
    log::error("TWCryptFacade::getEncryption, {}", error.what());
    return 5;
}

int TWCryptFacade::getDecryption(const Bytes& in, Bytes& out) const try {
    if (checkDataPart(in, macLength)) {
        log::error("TWCryptFacade::getDecryption, illegal data size");
        return 1;
    }
    // From 100 bytes, 96 are decrypted. The MAC behind them is left out because convert goes by
    // the size of `plain`.
    Bytes plain(in.size() - macLength);
    if (const auto status = convert(twcPKCS5Decrypt, password_, in.data(), plain)) {
        log::error("TWCryptFacade::getDecryption, twcPKCS5Decrypt error {}", status);
        return 6;
    }
    // A failed getMac gives an empty result, which can't equal the four bytes of getMacPart, so
    // that case is refused too.
    if (getMac(plain, macLength) != getMacPart(in, macLength)) {
        log::error("TWCryptFacade::getDecryption, validate mac failed");
        return 6;
    }
    out = std::move(plain);
    return 0;
} catch (const kvr::keyfile::Error& error) {
    log::error("TWCryptFacade::getDecryption, {}", error.what());
    return 6;
}

TWCryptFacade::Bytes TWCryptFacade::getMac(const Bytes& data, std::size_t n) const try {
    kvr::Wiped<std::array<std::uint8_t, 32>> bytes;
    kvr::keyfile::read("profile_mac_key", bytes);
    genkey_t key{};
    key.key = view(bytes.data(), bytes.size());

    twcGost15Ctx_t* allocated = nullptr;
    if (twcGost15CtxAllocInitialized(&allocated, TWC_GOST15, TWC_BLOCK_MAGMA)) return {};
    // Takes over the context right after the allocation, so that each return below frees it.
    const std::unique_ptr<twcGost15Ctx_t, decltype(&twcGost15CtxFree)> context(allocated,
                                                                               &twcGost15CtxFree);
    // twcGost15MACGetValue is told no length, so the buffer has room for a whole block and is cut
    // afterwards.
    Bytes block(TWC_BLOCK_MAGMA);
    if (twcGost15SetMode(allocated, TWC_MODE_MAC, 0) ||
        twcGost15MACSimple(allocated, &key, data.data(), data.size()) ||
        twcGost15MACGetValue(allocated, &key, block.data()))
        return {};
    block.resize(std::min(n, macLength));
    return block;
} catch (const kvr::keyfile::Error& error) {
    log::error("TWCryptFacade::getMac, {}", error.what());
    return {};
}

TWCryptFacade::Bytes TWCryptFacade::getMacPart(const Bytes& data, std::size_t n) const {
    if (checkDataPart(data, n)) return {};
    return {data.end() - static_cast<std::ptrdiff_t>(n), data.end()};
}

TWCryptFacade::Bytes TWCryptFacade::getDataPart(const Bytes& data, std::size_t n) const {
    if (checkDataPart(data, n)) return {};
    return {data.begin(), data.end() - static_cast<std::ptrdiff_t>(n)};
}

bool TWCryptFacade::checkDataPart(const Bytes& data, std::size_t n) const {
    // Data of exactly n bytes is refused as well, since nothing would be left in front of the MAC.
    // This also keeps the iterator arithmetic in the two functions above within the buffer.
    return n == 0 || data.size() <= n;
}

}  // namespace k4proto::profile::twcrypt
