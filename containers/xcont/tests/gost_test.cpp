/*
 * Tests the one-call GOST functions. Ciphers, hashes, HMACs and PBKDF2 are compared with fixed
 * values, and the ciphers are also run backwards to recover the message. Signatures depend on k
 * and are instead verified through the twcrypt library, with a public key derived in the test and
 * a digest computed separately.
 */
#include "xcont/gost.h"

#include <cstring>

#include "containers/xcont/tests/sealed.h"
#include "twcrypt/sign.h"

using namespace sealed;

namespace {

// 40 bytes, five whole blocks of 8, so ECB encrypts all of it.
constexpr std::string_view message = "A container keeps one key and one seed!!";

// The span refers to the text's own memory, so the text must outlive it.
std::span<const std::uint8_t> bytesOf(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

// All values computed with OpenSSL's GOST engine.

TEST(Gost, CiphersWorkInPlace) {
    twcGost89Sbox_t sbox{};
    twcGost89Ctx_t built_in;
    // This context serves only to supply the packed table of the built-in S-box, from which the
    // next call prepares `sbox` in the form that the functions under test take.
    twcGost89CtxInit(&built_in, 1, TWC_SBOX_TC26_Z);
    twcGost89SboxInit(reinterpret_cast<twcSbox_t>(&sbox), built_in.sbox->packed);
    type_u256 key;
    std::ranges::copy(counting(32, 1), key.bytes);
    type_u64 iv;
    std::memcpy(&iv, "12345678", sizeof iv);

    std::string text(message);
    GOST_28147_89_Z_CFB(text.data(), text.size(), &key, &iv, &sbox);
    EXPECT_EQ(hex(bytesOf(text)),
              "2328d0b492d5225aec728c2c35df5a54cff245f77bc7f944029202b364aaeb5a1c9d43c9b4933e8c");
    GOST_28147_89_R_CFB(text.data(), text.size(), &key, &iv, &sbox);
    EXPECT_EQ(text, message);
    // 13 bytes are one block and 5 bytes more. CFB takes such a length, and the result is the
    // start of the longer ciphertext above. Comparing the whole text after decryption also shows
    // that the bytes past 13 were left alone.
    GOST_28147_89_Z_CFB(text.data(), 13, &key, &iv, &sbox);
    EXPECT_EQ(hex(bytesOf(text).first(13)), "2328d0b492d5225aec728c2c35");
    GOST_28147_89_R_CFB(text.data(), 13, &key, &iv, &sbox);
    EXPECT_EQ(text, message);

    GOST_28147_89_Z_ECB(text.data(), text.size(), &key, &sbox);
    EXPECT_EQ(hex(bytesOf(text)),
              "293a316e8a76df7bf337937e5842afdc327b2ff9529fed4377be047c6387dcbe043cbe756e0ba270");
    GOST_28147_89_R_ECB(text.data(), text.size(), &key, &sbox);
    EXPECT_EQ(text, message);
    // 13 is no multiple of 8, so both ECB calls have nothing to do and the message must still be
    // there.
    GOST_28147_89_Z_ECB(text.data(), 13, &key, &sbox);
    GOST_28147_89_R_ECB(text.data(), 13, &key, &sbox);
    EXPECT_EQ(text, message);

    // The number holds the MAC bytes in memory order, so on a little-endian machine 0x6f2bc0db
    // stands for db c0 2b 6f.
    const std::uint32_t mac = GOST_28147_89_MAC(text.data(), text.size(), &key, &iv, &sbox);
    EXPECT_EQ(mac, 0x6f2bc0db);
}

TEST(Gost, HashesAndKeysFromPasswords) {
    const Bytes key = counting(32, 1);
    type_u512 out;
    type_u256 half;
    EXPECT_EQ(GOST_34_11_2012_hash_512_bit(message.data(), message.size(), &out), 0);
    EXPECT_EQ(hex(out.bytes),
              "f266de320b680dbe119da5a874aea795f173cfb853cd93e3da6ae3a48442843148e43f3e326f6734b22e"
              "54002b80318fe7c944bf1c1b6c9414074e04f034d3cb");
    EXPECT_EQ(GOST_34_11_2012_hash_256_bit(message.data(), message.size(), &half), 0);
    EXPECT_EQ(hex(half.bytes), "2b89093f7d6db2290c37f787b384394a3de8db83cf8469afb28663a618ade08d");
    // The null start vector stands for 32 zero bytes.
    EXPECT_EQ(GOST_34_11_94_hash(message.data(), message.size(), nullptr, &half), 0);
    EXPECT_EQ(hex(half.bytes), "a8c5ca0a4dba9d9ed0dec6500b32859df8ade88f4f59a9db2b39bd9253fb4ec9");

    EXPECT_EQ(GOST_34_11_2012_HMAC_512_bit(message.data(), message.size(), key.data(), 32, &out),
              0);
    EXPECT_EQ(hex(out.bytes),
              "eca0de0f0e0d671d316f78cd4c71f4c56f73ebe9a57552c07ba2408caeca1edef11e0ee064b0bcff2ffb"
              "879ef26a0ba06d5f5c386dd01f25974ae3b375c34549");
    EXPECT_EQ(GOST_34_11_94_HMAC(message.data(), message.size(), key.data(), 32, &half), 0);
    EXPECT_EQ(hex(half.bytes), "1e0d188b56b6366e41e0eed628a314bb9b75f695b150a5858463422623117994");

    // With one iteration PBKDF2 is a single HMAC over the salt and a block number, here cut from
    // 64 bytes to the 32 of the key. The three iterations below also cover the XOR of successive
    // rounds.
    EXPECT_EQ(pkcs5_PBKDF2_2012("password", 8, "salt", 4, 1, &half), 0);
    EXPECT_EQ(hex(half.bytes), "64770af7f748c3b1c9ac831dbcfd85c26111b30a8a657ddc3056b80ca73e040d");
    EXPECT_EQ(pkcs5_PBKDF2("password", 8, "salt", 4, 3, &half), 0);
    EXPECT_EQ(hex(half.bytes), "d857a58391d3258758e95afc03abd134373be1897f70b768e8d270ba80cf3c31");
}

TEST(Gost, Signatures) {
    // Ties each signing function to the curve and hash it must use. A function with another curve
    // or hash would fail the verification below.
    const struct {
        decltype(&GOST_34_10_2001) sign;
        const gost3410_param_t& curve;
        int (*digest)(std::uint8_t* out);
    } cases[] = {
        {GOST_34_10_2001, gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet,
         [](std::uint8_t* out) {
             return GOST_34_11_94_hash(message.data(), message.size(), nullptr,
                                       reinterpret_cast<type_u256*>(out));
         }},
        {GOST_34_10_2012_256, gost3410_param_GostR3410_2001_CryptoPro_XchA_ParamSet,
         [](std::uint8_t* out) {
             return GOST_34_11_2012_hash_256_bit(message.data(), message.size(),
                                                 reinterpret_cast<type_u256*>(out));
         }},
        {GOST_34_10_2012_512, gost3410_param_tc26_gost_3410_12_512_paramSetA,
         [](std::uint8_t* out) {
             return GOST_34_11_2012_hash_512_bit(message.data(), message.size(),
                                                 reinterpret_cast<type_u512*>(out));
         }},
    };
    for (const auto& [sign, curve, digest] : cases) {
        const int length = static_cast<int>(curve.bits / 8);
        // A public key is two coordinates and a signature two numbers, hence twice the length: 64
        // bytes for the 256-bit curves and 128 for the 512-bit one.
        Bytes key = counting(length, 1), public_key(2 * length), k = counting(length, 50),
              signature(2 * length), other(2 * length), hash(length);
        // The pair points into `key` and `public_key` without owning them. sign2012_create_pub_key
        // fills `public_key` through it, which has to happen before any verification.
        genkey_pair_t pair{{{key.size(), key.data()}, {}, {}, TWC_MASK_NONE},
                           {public_key.size(), public_key.data()}};
        sign2012_ctx_t context{nullptr, &pair, {}, 0};
        __sign2012_ctx_init(&context, &curve);
        ASSERT_EQ(sign2012_create_pub_key(&context), 0);
        const auto signInto = [&](Bytes& out, int key_length) {
            return sign(message.data(), message.size(), key.data(), key_length, public_key.data(),
                        public_key.size(), k.data(), out.data());
        };
        EXPECT_EQ(signInto(signature, length), 0);
        // Hashes the message apart from the signing call, so verification also proves which hash
        // went into the signature.
        digest(hash.data());
        EXPECT_EQ(sign2012_verify(&context, signature.data(), hash.data()), 0);

        // All of k counts, up to its last byte.
        k.back() ^= 1;
        EXPECT_EQ(signInto(other, length), 0);
        EXPECT_NE(other, signature);
        EXPECT_EQ(sign2012_verify(&context, other.data(), hash.data()), 0);
        // A key one byte short must be refused.
        EXPECT_EQ(signInto(other, length - 1), 255);
    }
}

}  // namespace
