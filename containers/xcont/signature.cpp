/*
 * Signs messages with GOST R 34.10 in two steps: an entry point hashes the message into a local
 * digest, and sign turns digest, private key and k into a signature on the curve it is given. The
 * entry points differ in their pairing of hash and curve, and ignore the public key.
 */
#include "gostcontexts/calls.h"
#include "twcrypt/sign.h"
#include "xcont/gost.h"

using kvr::gost::view;

namespace {

struct Secrets {
    const void* private_key;
    int private_key_length;
    const void* k;  // as long as the key
};

int sign(const gost3410_param_t& curve, const Secrets& secrets, const std::uint8_t* digest,
         void* signature) {
    constexpr int refused = 255;
    // 256 bits give 32 bytes and 512 give 64. The key must have exactly this length. No length
    // comes with k, so the same number of bytes is read from it.
    const int length = static_cast<int>(curve.bits / 8);
    if (secrets.private_key_length != length) return refused;
    genkey_pair_t keys{kvr::gost::asKey(view(secrets.private_key, length)), {}};
    sign2012_ctx_t context{};
    context.keys = &keys;
    context.k = kvr::gost::asString(view(secrets.k, length));
    // A nonzero answer of either library call becomes 255.
    if (__sign2012_ctx_init(&context, &curve)) return refused;
    return sign2012_sign(&context, static_cast<std::uint8_t*>(signature), digest) ? refused : 0;
}

}  // namespace

int GOST_34_10_2001(const void* message, int message_length, const void* private_key,
                    int private_key_length, const void*, int, const void* k, void* signature) {
    std::uint8_t digest[32];
    kvr::gost::hash94(view(message, message_length), nullptr, digest);
    return sign(gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet,
                {private_key, private_key_length, k}, digest, signature);
}

int GOST_34_10_2012_256(const void* message, int message_length, const void* private_key,
                        int private_key_length, const void*, int, const void* k, void* signature) {
    std::uint8_t digest[32];
    kvr::gost::hash2012(view(message, message_length), 256, digest);
    return sign(gost3410_param_GostR3410_2001_CryptoPro_XchA_ParamSet,
                {private_key, private_key_length, k}, digest, signature);
}

int GOST_34_10_2012_512(const void* message, int message_length, const void* private_key,
                        int private_key_length, const void*, int, const void* k, void* signature) {
    std::uint8_t digest[64];
    // The digest is as long as the curve's numbers: 512 bits fill these 64 bytes, where the other
    // two functions need 32.
    kvr::gost::hash2012(view(message, message_length), 512, digest);
    return sign(gost3410_param_tc26_gost_3410_12_512_paramSetA,
                {private_key, private_key_length, k}, digest, signature);
}
