/*
 * Tests sealing a 32-byte key and a 40-byte seed under a password in a container of 428 bytes.
 * Fixed inputs let seal() give a container whose fields are found by offset, and open() gathers
 * the status and both outputs for a single comparison. The first test decrypts with OpenSSL, so a
 * mistake made alike in sealing and opening still shows. Later ones change seed and password in
 * place, damage single bytes and call the building blocks alone. The offsets follow from the two
 * layout strings, so they have to change together.
 */
#include "quelcrypt/pkcs12.h"

#include "containers/tests/keycontainer.h"
#include "quelcrypt/hash.h"

using namespace sealed;

namespace {

const Bytes key = counting(32, 1), seed = counting(40, 100), salt = counting(32, 50),
            iv = counting(8, 200);

const type_u256* asKey(const Bytes& bytes) {
    return reinterpret_cast<const type_u256*>(bytes.data());
}

Bytes seal(std::string_view secret = password) {
    Bytes out(428);
    EXPECT_EQ(pkcs12_create_conteiner(out.data(), 0, asKey(key), seed.data(), secret.data(),
                                      secret.size(), salt.data(), iv.data()),
              0);
    return out;
}

struct Opened {
    int status;
    Bytes key, seed;
    bool operator==(const Opened&) const = default;
};
Opened open(const Bytes& container, std::string_view secret = password) {
    Opened out{0, Bytes(32), Bytes(40)};
    out.status =
        pkcs12_open_conteiner(reinterpret_cast<type_u256*>(out.key.data()), out.seed.data(),
                              secret.data(), secret.size(), container.data());
    return out;
}
// Opened starts with zeroed buffers, so equality with this value also shows that a failed call
// handed out neither key nor seed.
const Opened refused{2, Bytes(32), Bytes(40)};

// Lengths above 127 are in base 128, not in the long form of DER: 8329 is 3 * 128 + 41 = 425,
// which with the 3 bytes of the header makes 428. The iterations are written the same way, 8800
// being 8 * 128 = 1024.
constexpr std::string_view layout =
    "308329 020103 308244 06092a864886f70d010701 048236"
    "308233 308230 06092a864886f70d010706 308222 020100 30821c 06092a864886f70d010701"
    "3074 06092a864886f70d01050d 3067 3046 06092a864886f70d01050c 3039 0420[32] 02028800"
    "3011 06062a850302020a 06072a850302021e00"
    "301d 06062a8503020215 3013 0408[8] 06072a850302021f00 048118[152]"
    "305d 3035 3011 06062a850302020a 06072a850302021e00 0420[32] 0420[32] 02028800";
// The sequence takes 3 + 144 = 147 bytes, as 8110 is 128 + 16. Five bytes of value 5 fill it up to
// 152, a multiple of the 8-byte cipher block.
constexpr std::string_view contents =
    "308110 3051 060a2a864886f70d010c0301 3043 020100 301c 06062a8503020213"
    "3012 06072a850302022301 06072a850302021e00 0420[32]"
    "303b 060a2a864886f70d010c0305 302d 020100 0428[40] 0505050505";

TEST(Pkcs12, OpenSslOpensWhatIsSealed) {
    const Bytes container = seal();
    expectLayout(layout, container);
    const auto part = [&](std::size_t offset, std::size_t length) {
        return Bytes(container.begin() + offset, container.begin() + offset + length);
    };
    const OpenSslCommand openssl("id-Gost28147-89-CryptoPro-A-ParamSet");
    const Bytes secret = openssl.run(
        "kdf -binary -keylen 32 -kdfopt iter:1024 -kdfopt "
        "digest:md_gost94 -kdfopt pass:'" +
        std::string(password) + "' -kdfopt hexsalt:" + hex(part(92, 32)) + " PBKDF2");
    // The MAC has a salt field of its own, which must repeat the salt of the encryption, since one
    // derived secret serves both here.
    EXPECT_EQ(part(392, 32), part(92, 32));
    // The MAC covers the content of the outer octet string, ciphertext included: it starts after
    // 23 bytes of headers, and its length 8236 is 2 * 128 + 54 = 310.
    EXPECT_EQ(openssl.run("dgst -binary -md_gost94 -mac HMAC -macopt hexkey:" + hex(secret),
                          part(23, 310)),
              part(358, 32));
    const Bytes plain = openssl.run(
        "enc -d -gost89-cnt -K " + hex(secret) + " -iv " + hex(part(161, 8)), part(181, 152));
    expectLayout(contents, plain);
    EXPECT_EQ(Bytes(plain.begin() + 54, plain.begin() + 86), key);
    EXPECT_EQ(Bytes(plain.begin() + 107, plain.begin() + 147), seed);
}

TEST(Pkcs12, SeedAndPasswordChange) {
    Bytes container = seal();
    EXPECT_EQ(open(container), (Opened{0, key, seed}));
    EXPECT_EQ(open(container, "correct horsE"), refused);

    const Bytes new_seed = counting(40, 7), before = container;
    // Replaces the seed in place. A wrong password has to leave the container as it was.
    EXPECT_EQ(pkcs12_close_conteiner(new_seed.data(), "wrong", 5, container.data()), 2);
    EXPECT_EQ(container, before);
    EXPECT_EQ(
        pkcs12_close_conteiner(new_seed.data(), password.data(), password.size(), container.data()),
        0);
    EXPECT_EQ(open(container), (Opened{0, key, new_seed}));
    // Else the two encrypted seeds would tell the difference of the plain ones.
    for (const int salt_or_iv : {92, 161})
        EXPECT_FALSE(
            std::equal(&container[salt_or_iv], &container[salt_or_iv + 8], &before[salt_or_iv]));

    const std::string long_password(255, 'x');
    EXPECT_EQ(pkcs12_conteiner_change_pass(password.data(), password.size(), long_password.data(),
                                           255, container.data()),
              0);
    EXPECT_EQ(open(container), refused);
    EXPECT_EQ(open(container, long_password), (Opened{0, key, new_seed}));
    EXPECT_EQ(pkcs12_conteiner_check_MAC(long_password.data(), 255, container.data()), 0);

    // Only one of the two is wanted.
    type_u256 only_key;
    EXPECT_EQ(
        pkcs12_open_conteiner(&only_key, nullptr, long_password.data(), 255, container.data()), 0);
    EXPECT_EQ(hex(only_key.bytes), hex(key));
}

TEST(Pkcs12, KeyWithoutASeed) {
    Bytes container = seal();
    container[181 + 105] ^= 1;  // the tag in front of the seed: the cipher passes changes on
    type_u256 secret, mac, found;
    // The changed ciphertext no longer fits the stored MAC. It is computed anew from the same
    // password, salt and iterations, so that the test meets the damaged tag and not a MAC error.
    pkcs5_PBKDF2(password.data(), password.size(), reinterpret_cast<const type_u256*>(salt.data()),
                 1024, &secret);
    GOST_34_11_94_HMAC(&container[23], 310, &secret, sizeof secret, &mac);
    std::ranges::copy(mac.bytes, &container[358]);
    // Status 3 differs from the 2 of a wrong password, and the key is held back too although it is
    // intact.
    EXPECT_EQ(open(container), (Opened{3, Bytes(32), Bytes(40)}));
    EXPECT_EQ(
        pkcs12_open_conteiner(&found, nullptr, password.data(), password.size(), container.data()),
        0);
    EXPECT_EQ(hex(found.bytes), hex(key));
}

TEST(Pkcs12, PartsOfAContainer) {
    Bytes container = seal();
    const std::uint8_t* at = container.data();
    // The check moves the pointer over the headers to offset 60, where the algorithm sequence
    // starts. That is the place pkcs12_check_algorithm has to be given.
    EXPECT_EQ(pkcs12_check_header(&at), 0);
    EXPECT_EQ(at, container.data() + 60);
    EXPECT_EQ(pkcs12_check_algorithm(at), 0);
    Bytes stored_salt(32);
    std::uint16_t iterations;
    EXPECT_EQ(pkcs12_get_pbkdf2_par(stored_salt.data(), &iterations, container.data()), 0);
    EXPECT_EQ(stored_salt, salt);
    EXPECT_EQ(iterations, 1024);

    // Each row names a byte whose lowest bit is flipped and the results of both checks. Byte 177
    // ends the identifier in front of the ciphertext, and 300 lies in the ciphertext, where
    // neither check notices a change.
    const struct {
        std::size_t offset;
        int header, algorithm;
    } changes[] = {{5, 5, 0},    // version
                   {50, 5, 0},   // data
                   {64, 0, 4},   // PBES2
                   {124, 0, 5},  // the tag of the iterations
                   {177, 0, 4}, {300, 0, 0}};
    for (const auto& [offset, header, algorithm] : changes) {
        Bytes changed = container;
        changed[offset] ^= 1;
        at = changed.data();
        EXPECT_EQ(pkcs12_check_header(&at), header) << offset;
        EXPECT_EQ(pkcs12_check_algorithm(&changed[60]), algorithm) << offset;
    }

    std::uint8_t block[8];
    // The offset is that of the element, not of its content: 159 holds the tag 04, 160 the length
    // 08, and the bytes copied start at 161. At 160 and 424 there is no tag 04, so both give 5.
    EXPECT_EQ(pkcs12_get_block(container.data(), 159, 8, block), 0);
    EXPECT_EQ(hex(block), hex(iv));
    EXPECT_EQ(pkcs12_get_block(container.data(), 160, 8, block), 5);
    EXPECT_EQ(pkcs12_get_block(container.data(), 424, 8, block), 5);
    EXPECT_EQ(pkcs12_set_block(container.data(), 159, 8, seed.data()), 0);
    EXPECT_EQ(container[161], seed[0]);

    // The headers are bytes 23 to 180 of a finished container, 158 in all, and the contents, still
    // plain here, take 152. Each builder moves the pointer on to where the next one writes.
    Bytes built(158 + 152);
    std::uint8_t* end = built.data();
    pkcs12_create_auth_safe_hdr(&end, iv.data(), salt.data());
    EXPECT_EQ(end, &built[158]);
    pkcs12_create_safe_contents(&end, asKey(key), seed.data());
    EXPECT_EQ(end, &*built.end());
    const Bytes sealed = seal();
    EXPECT_TRUE(std::equal(built.begin(), built.begin() + 158, sealed.begin() + 23));
    expectLayout(contents, Bytes(built.begin() + 158, built.end()));
}

TEST(Pkcs12, Base128) {
    // Seven bits go into each byte, highest group first, with the top bit set on all but the last:
    // 65535 is 3 * 16384 + 127 * 128 + 127, hence 83 ff 7f. Sixteen bits need at most three bytes.
    const std::pair<std::uint16_t, std::string> cases[] = {{0, "00"},         {127, "7f"},
                                                           {128, "8100"},     {16383, "ff7f"},
                                                           {16384, "818000"}, {65535, "83ff7f"}};
    for (const auto& [value, bytes] : cases) {
        std::uint8_t out[3];
        std::uint8_t* end = out;
        const std::size_t count = pkcs12_ber_code(&end, value);
        EXPECT_EQ(hex({out, count}), bytes);
        EXPECT_EQ(end, out + count);
        // Without a buffer the call just counts the bytes.
        EXPECT_EQ(pkcs12_ber_code(nullptr, value), count);
        const std::uint8_t* begin = out;
        EXPECT_EQ(pkcs12_ber_decode(&begin), value);
        EXPECT_EQ(begin, out + count);
    }
}

}  // namespace
