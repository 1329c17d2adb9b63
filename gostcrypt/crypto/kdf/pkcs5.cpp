/*
 * Derives keys from passwords and uses them to encrypt, decrypt or compute a MAC with GOST
 * 28147-89. The checked derivation limits iterations and salt, then calls the unchecked one, which
 * picks the hash and ends in `derive`. The cipher and MAC calls get their key through `CallKey`
 * and their context through `start`. The request is shared state: a key that an earlier derivation
 * put there is used as it is.
 */
#include "gostcrypt/include/twcrypt/pkcs5.h"

#include <algorithm>

#include "common/wipe.h"
#include "gostcrypt/crypto/kdf/pbkdf2.h"

using namespace twc;

namespace {

using Request = twcPKCS5Request_t;

bool complete(const Request* request) {
    return request && request->password && request->salt;
}

/// PBKDF2 into the request's key. `salt_length` cuts the salt.
twcStatus_t derive(Request& request, const twcHMACOps_t& hash, std::uint64_t salt_length) {
    if (!request.key || !request.key->key.data) return TWC_STATUS_BAD_ARGUMENT;
    const binstr_t& key = request.key->key;
    pbkdf2(hash, *request.password, {request.salt->data, salt_length}, request.iterations,
           {key.data, key.length});
    // PBKDF2 has just written the plain key; the mask already held by the key object is now
    // applied in place. In mode TWC_MASK_NONE the bytes stay as they are.
    genkey_mask(request.key);
    return TWC_STATUS_OK;
}

/// The request's own key, or one that is derived for this call and wiped after it.
class CallKey {
public:
    explicit CallKey(const Request& request) : key_(request.key) {
        if (key_) return;
        // Derivation stores the key pointer in its request, so it gets a copy and the caller's
        // request stays unchanged.
        Request own = request;
        key_ = &derived_;
        status_ = twcPKCS5DeriveKey(&own, &derived_);
    }
    // `derived_` points into this object's own `bytes_`, so a copied object would refer to the
    // bytes of another.
    CallKey(const CallKey&) = delete;
    CallKey& operator=(const CallKey&) = delete;
    ~CallKey() {
        if (key_ == &derived_) genkey_wipe(&derived_);
    }

    twcStatus_t status() const { return status_; }
    operator const genkey_t*() const { return key_; }

private:
    std::uint8_t bytes_[32];
    genkey_t derived_{{sizeof bytes_, bytes_}, {}, {}, TWC_MASK_NONE};
    const genkey_t* key_;
    twcStatus_t status_ = TWC_STATUS_OK;
};

// An S-box given in the request goes first; otherwise the hash of the derivation decides.
twcSbox_t sbox(const Request& request) {
    if (request.cipherParams && request.cipherParams->sbox) return request.cipherParams->sbox;
    return request.prf == TWC_HMAC_94 ? TWC_SBOX_CRYPTOPRO_A : TWC_SBOX_TC26_Z;
}

// Sets up one stream in the order S-box, mode, IV and stops at the first failure. A missing IV
// counts as eight zero bytes.
twcStatus_t start(twcGost89Ctx_t& context, const Request& request, std::uint32_t mode) {
    static constexpr std::uint8_t zeros[8] = {};
    const auto* iv = request.cipherParams ? request.cipherParams->iv : nullptr;
    if (const auto status = twcGost89CtxInit(&context, 1, sbox(request))) return status;
    if (const auto status = twcGost89SetMode(&context, mode, 0)) return status;
    return twcGost89SetStateSimple(&context, iv ? iv : zeros);
}

twcStatus_t crypt(decltype(twcGost89EncryptSimple) cipher, const Request* request, const void* in,
                  void* out, std::uint64_t length) {
    if (!complete(request)) return TWC_STATUS_BAD_ARGUMENT;
    if (request->encryptionScheme != TWC_PBES2 || request->encryptionMode != TWC_MODE_CFB)
        return TWC_STATUS_BAD_FORMAT;
    // Comes after the scheme checks because it may cost a whole derivation. It lives until the
    // return, so a derived key is wiped on every path.
    const CallKey key(*request);
    if (key.status()) return key.status();
    kvr::Wiped<twcGost89Ctx_t> context;
    if (const auto status = start(context, *request, TWC_MODE_CFB)) return status;
    return cipher(&context, key, in, out, length);
}

}  // namespace

twcStatus_t twcpPKCS5GostDeriveKey94NoCheck(Request* request) {
    if (!complete(request)) return TWC_STATUS_FAILED;
    return derive(*request, twcpHmacOpsGost94, request->salt->length);
}

twcStatus_t twcpPKCS5GostDeriveKey2012NoCheck(Request* request) {
    if (!complete(request)) return TWC_STATUS_FAILED;
    if (request->variant != TWC_PBKDF2_SHORT_SALT)
        return derive(*request, twcpHmacOpsGost2012_512, request->salt->length);
    // This variant hashes just the first 4 bytes: a salt of 32 bytes counts as its first 4, and
    // one of 3 is refused, not read past its end.
    if (request->salt->length < 4) return TWC_STATUS_BAD_ARGUMENT;
    return derive(*request, twcpHmacOpsGost2012_512, 4);
}

twcStatus_t twcPKCS5DeriveKeyNoCheck(Request* request, genkey_t* key) {
    if (!complete(request)) return TWC_STATUS_BAD_ARGUMENT;
    // `derive` finds its output through the request, so this must be set before the switch.
    request->key = key;
    if (request->kdf != TWC_PBKDF2) return TWC_STATUS_BAD_FORMAT;
    if (!key || key->key.length > 4096) return TWC_STATUS_BAD_ARGUMENT;
    switch (request->prf) {
        case TWC_HMAC_2012_512:
            return twcpPKCS5GostDeriveKey2012NoCheck(request);
        case TWC_HMAC_94:
            return twcpPKCS5GostDeriveKey94NoCheck(request);
        default:
            return TWC_STATUS_BAD_FORMAT;
    }
}

// Accepts 1000 iterations or more and salts of 8 to 32 bytes, both ends included: 999 iterations
// or 33 bytes are refused.
twcStatus_t twcPKCS5DeriveKey(Request* request, genkey_t* key) {
    if (!complete(request) || request->iterations < 1000 || request->salt->length < 8 ||
        request->salt->length > 32)
        return TWC_STATUS_BAD_ARGUMENT;
    return twcPKCS5DeriveKeyNoCheck(request, key);
}

twcStatus_t twcPKCS5Encrypt(const Request* request, const void* in, void* out, uint64_t length) {
    return crypt(twcGost89EncryptSimple, request, in, out, length);
}

twcStatus_t twcPKCS5Decrypt(const Request* request, const void* in, void* out, uint64_t length) {
    return crypt(twcGost89DecryptSimple, request, in, out, length);
}

twcStatus_t twcPKCS5MAC(const Request* request, const void* data, uint64_t length, void* out,
                        uint64_t out_length) {
    if (!complete(request)) return TWC_STATUS_BAD_ARGUMENT;
    if (request->macScheme != TWC_PBMAC1 || request->macMode != TWC_MODE_MAC)
        return TWC_STATUS_BAD_FORMAT;
    const CallKey key(*request);
    if (key.status()) return key.status();
    kvr::Wiped<twcGost89Ctx_t> context;
    std::uint8_t mac[8];
    if (const auto status = start(context, *request, TWC_MODE_MAC)) return status;
    if (const auto status = twcGost89MACSimple(&context, key, data, length)) return status;
    if (const auto status = twcGost89MACGetValue(&context, mac)) return status;
    // There are 8 bytes at most: an `out_length` of 4 gets the first 4, and one of 16 gets 8 while
    // the rest of `out` stays untouched.
    std::copy_n(mac, std::min<std::uint64_t>(out_length, sizeof mac),
                static_cast<std::uint8_t*>(out));
    return TWC_STATUS_OK;
}
