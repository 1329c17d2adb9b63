/*
 * Signs, verifies, agrees on keys and derives public keys through libtwcrypt, each time with a
 * Context on the stack that points at buffers owned elsewhere, which must stay valid throughout
 * the call. Sig_Context itself holds just the protocol version, which make_key() alone consults.
 * check_signature() builds on check() for signatures that arrive as hexadecimal text.
 */
#include "k3crypto/core/signature.h"

#include "common/require.h"
#include "k3crypto/log.h"
#include "k3crypto/system.h"

namespace {

using Number = kvr::Wiped<std::array<std::uint8_t, 32>>;

/// libtwcrypt's context over memory of the caller's: no key is copied.
struct Context {
    genkey_pair_t keys{};
    sign2012_ctx_t sign{};

    Context() {
        __sign2012_ctx_init(&sign, &gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet);
        // The signing context points into its own object, which is why copying is deleted: a copy
        // would still refer to the first one's keys.
        sign.keys = &keys;
    }
    Context(const Context&) = delete;
};

}  // namespace

namespace Crypto {

bool Sig_Context::sign(const unsigned char* private_key, const std::shared_ptr<Hash_Context>& hash,
                       unsigned char* signature) const {
    // A fresh number for each signature: two signatures with the same k would reveal the private
    // key.
    Number k;
    fill_random_strong(k.data(), k.size(), nullptr);
    Context context;
    __binstr_init(&context.keys.secret.key, private_key, private_key_size);
    __binstr_init(&context.sign.k, k.data(), k.size());
    return sign2012_sign(&context.sign, signature, hash->result()) == TWC_STATUS_OK;
}

int Sig_Context::check(const unsigned char* public_key, const std::shared_ptr<Hash_Context>& hash,
                       const unsigned char* signature) const {
    Context context;
    __binstr_init(&context.keys.public_key, public_key, public_key_size);
    return sign2012_verify(&context.sign, signature, hash->result());
}

std::shared_ptr<Key> Sig_Context::make_key(const unsigned char* public_key,
                                           const unsigned char* private_key,
                                           const unsigned char* ukm) const {
    KVR_REQUIRE(version_ <= K3Proto::ProtoVersion::Gost2001, "unknown protocol version");
    Context context;
    __binstr_init(&context.keys.secret.key, private_key, private_key_size);
    __binstr_init(&context.sign.k, ukm, 8);
    kvr::Wiped<std::array<std::uint8_t, public_key_size>> point;
    if (sign2012_generate_VKO(&context.sign, point.data(), public_key)) return nullptr;
    const auto hash = version_ == K3Proto::ProtoVersion::Gost2012
                          ? create_hash_12_context(256)
                          : create_hash_context(StandartSbox::Hash94);
    // The 64-byte point is not the key yet; its 32-byte hash is. Both sides must choose the same
    // hash, and so the same protocol version, or their keys differ.
    hash->hash(point.data(), point.size());
    return load_key(hash->result());
}

bool Sig_Context::generate_key_pair(unsigned char* public_key,
                                    const unsigned char* private_key) const {
    // The context's secret key gets a buffer of its own, separate from the caller's number, which
    // is handed over as the input.
    Number reduced;
    Context context;
    __binstr_init(&context.keys.secret.key, reduced.data(), reduced.size());
    __binstr_init(&context.keys.public_key, public_key, public_key_size);
    return sign2012_generate_pair(&context.sign, private_key) == TWC_STATUS_OK;
}

}  // namespace Crypto

bool K3CRYPTO::check_signature(const std::vector<char>& data, const std::string& signature_hex,
                               const unsigned char* public_key) {
    if (data.empty()) {
        Log::err("supplied empty data");
        return false;
    }
    std::vector<unsigned char> signature;
    bytesFromHexString(signature_hex, signature);
    // The parser stops at the first item that is no number, so a text that breaks off early shows
    // up here as too few bytes.
    if (signature.size() != 64) {
        Log::err("invalid signature");
        return false;
    }
    const auto hash = Crypto::create_hash_context(Crypto::StandartSbox::Hash94);
    hash->hash(data.data(), data.size());
    // check() reports success as 0, the opposite of this function's own result.
    if (Crypto::create_sig_context()->check(public_key, hash, signature.data()) == 0) return true;
    Log::err("signature error");
    return false;
}

bool K3CRYPTO::check_signature(const std::vector<char>& data, const std::string& signature_hex) {
    const auto& key = K3Proto::System::sharedKeys().updater_public_key;
    return check_signature(data, signature_hex, key.data());
}
