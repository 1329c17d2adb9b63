/*
 * Tests the random generator, signatures and key agreement of the library on 256-bit and 512-bit
 * keys. Published vectors are checked first against the library's verification and agreement, and
 * then new signatures and key pairs are checked against each other, as their random parts rule out
 * fixed results. Tests that sign or make keys call seed() beforehand, since those functions fail
 * without it. Generic lambdas run the same steps over both key sizes.
 */
#include "quelcrypt/signature.h"

#include <map>

#include "containers/quelcrypt/tests/values.h"
#include "quelcrypt/library.h"

using namespace vectors;

namespace {

Bytes joined(Bytes first, const Bytes& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// Gives the same 40 bytes at each call. From i = 37 on the product passes 255 and wraps: 39 gives
// 273 - 256 = 17. A failed ASSERT leaves this helper but not the test that called it.
void seed() {
    Bytes bytes(40);
    for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<std::uint8_t>(7 * i);
    ASSERT_EQ(PRNG_init(bytes.data()), 0);
}

TEST(Library, RandomBytesNeedASeedAndAStartedLibrary) {
    // This test has to run before others in the process seed the generator, as the results below
    // are those of a generator without a seed.
    type_u256 out{}, other;
    // A null pointer gives 2 and a missing seed 1, and the pointer counts even while there is no
    // seed.
    EXPECT_EQ(PRNG_get(nullptr), 2);
    EXPECT_EQ(PRNG_get(&out), 1);
    EXPECT_EQ(PRNG_get_RAND_ptr(), nullptr);
    // A k of zeros would give the private key away.
    const type_u256 digest{{1}}, key{{2}};
    type_u512 signature{}, public_key{};
    type_u256 new_key{};
    EXPECT_NE(GOST_34_10_2001_create_DS(&digest, &key, &signature, 1), 0);
    EXPECT_NE(GOST_34_10_2001_gen_key_pair(&new_key, &public_key, 1), 0);
    // The failed calls must leave the outputs alone: 64 + 64 + 32 bytes of zeros make 320 digits.
    EXPECT_EQ(text(signature) + text(public_key) + text(new_key), std::string(320, '0'));

    seed();
    EXPECT_EQ(PRNG_get(&out), 0);
    EXPECT_EQ(PRNG_get(&other), 0);
    EXPECT_NE(text(out), text(other));
    std::uint8_t* next = PRNG_get_RAND_ptr();
    // Copied at once, because the next call returns the same address with other bytes in it.
    const Bytes first(next, next + 40);
    EXPECT_EQ(PRNG_get_RAND_ptr(), next);
    EXPECT_NE(Bytes(next, next + 40), first);

    EXPECT_EQ(twcStatus(), TWC_STATUS_OK);
    EXPECT_EQ(TWC_to_QUEL_cleanup(), 0);
    EXPECT_EQ(PRNG_get(&out), 1);
    EXPECT_EQ(twcStatus(), TWC_STATUS_NOT_INITIALISED);
    EXPECT_EQ(TWC_to_QUEL_init(), 0);
    // Starting a library that already runs succeeds as well.
    EXPECT_EQ(TWC_to_QUEL_init(), 0);
    EXPECT_EQ(twcStatus(), TWC_STATUS_OK);
    // Two signatures with the same k would give the private key away.
    seed();
    // The same 40 bytes have been seeded again, yet the first number drawn must differ from the
    // one drawn first after the earlier seeding.
    EXPECT_EQ(PRNG_get(&other), 0);
    EXPECT_NE(text(other), text(out));
}

TEST(Library, NumbersOfParameters) {
    // Indexes 1 and 4 to 7 have numbers of their own. The others tried, 0, 8 and 255 among them,
    // share the number of 2 and 3.
    const std::pair<int, std::uint32_t> sboxes[] = {
        {0, 0x1010104}, {1, 0x1010102}, {2, 0x1010104}, {3, 0x1010104}, {4, 0x1010105},
        {5, 0x1010106}, {6, 0x1010107}, {7, 0x1010108}, {8, 0x1010104}, {255, 0x1010104}};
    for (const auto& [index, sbox] : sboxes) EXPECT_EQ(TWCrypt_sbox(index), sbox) << index;
}

TEST(Signature, PublishedSignaturesAndKeys) {
    // The number 1 appears twice because the 256-bit and 512-bit functions count their curves
    // separately.
    const std::map<std::string, std::uint8_t> curves = {
        {"id-GostR3410-2001-CryptoPro-A-ParamSet", 1},
        {"id-tc26-gost-3410-12-512-paramSetA", 1},
        {"id-tc26-gost-3410-12-512-paramSetB", 2}};
    int checked = 0;
    for (const auto& vector : load("signature")) {
        const auto found = curves.find(vector["curve"]);
        if (found == curves.end()) continue;
        SCOPED_TRACE(found->first);
        const std::uint8_t curve = found->second, other = curve == 1 ? 2 : 1;
        // Published numbers become little-endian, but signatures are not.
        Bytes r = field(vector, "r"), s = field(vector, "s");
        std::ranges::reverse(r);
        std::ranges::reverse(s);
        // The library takes a signature as s before r, each with its highest byte first, while
        // keys and digest stay little-endian.
        const Bytes key = field(vector, "private_key"), digest = field(vector, "digest"),
                    public_key = joined(field(vector, "public_x"), field(vector, "public_y")),
                    signature = joined(s, r);
        // The first two arguments carry the types, and half later holds a changed digest.
        // Verification returns 1 for a match and 0 otherwise, whereas signing and key making
        // return 0 for success.
        const auto check = [&]<typename Half, typename Whole>(Half half, Whole, auto verify,
                                                              auto sign, auto open_key) {
            const auto hash = value<Half>(digest), secret = value<Half>(key);
            const auto opened = value<Whole>(public_key);
            auto stored = value<Whole>(signature);
            EXPECT_EQ(verify(&hash, &opened, &stored, curve), 1);
            EXPECT_EQ(verify(&hash, &opened, &stored, other), 0);
            stored.bytes[0] ^= 1;
            EXPECT_EQ(verify(&hash, &opened, &stored, curve), 0);

            Whole computed;
            EXPECT_EQ(open_key(&secret, &computed, curve), 0);
            EXPECT_EQ(text(computed), text(opened));
            seed();
            // Overwrites the spoiled signature. The new one depends on a random k, so it is
            // verified and not compared with the published one.
            EXPECT_EQ(sign(&hash, &secret, &stored, curve), 0);
            EXPECT_EQ(verify(&hash, &opened, &stored, curve), 1);
            half = hash;
            half.bytes[0] ^= 1;
            EXPECT_EQ(verify(&half, &opened, &stored, curve), 0);
        };
        if (key.size() == 32)
            check(type_u256{}, type_u512{}, GOST_34_10_2001_check_DS, GOST_34_10_2001_create_DS,
                  GOST_34_10_2001_gen_open_key);
        else
            check(type_u512{}, type_u1024{}, GOST_34_10_2012_check_DS_512_bit,
                  GOST_34_10_2012_create_DS_512_bit, GOST_34_10_2012_512_gen_open_key);
        ++checked;
    }
    // Vectors on other curves are skipped silently. The count makes sure that the three expected
    // ones were really found.
    EXPECT_EQ(checked, 3);
}

TEST(Agreement, PublishedKeys) {
    int checked = 0;
    for (const auto& vector : load("vko-keg")) {
        const std::string function = vector["function"], curve = vector["curve"];
        const Bytes peer = joined(field(vector, "peer_x"), field(vector, "peer_y")),
                    key = field(vector, "private_key"), ukm = field(vector, "ukm");
        if (function == "VKO_GOSTR3410_2001") {
            const auto secret = value<type_u256>(key);
            const auto other = value<type_u512>(peer);
            const auto vary = value<type_u64>(ukm);
            type_u256 out;
            EXPECT_EQ(GOST_34_10_2001_VKO(&out, &vary, &secret, &other, 1), 0);
            EXPECT_EQ(text(out), vector["output"]);
            // The point with x = 1 and y = 0 is not on the curve, so the agreement must refuse it.
            const type_u512 no_point{{1}};
            EXPECT_NE(GOST_34_10_2001_VKO(&out, &vary, &secret, &no_point, 1), 0);
        } else if (function == "VKO_GOSTR3410_2012_512") {
            const auto secret = value<type_u512>(key), vary = value<type_u512>(ukm);
            const auto other = value<type_u1024>(peer);
            type_u512 out;
            EXPECT_EQ(GOST_34_10_2012_VKO_512(&out, &vary, &secret, &other, 1), 0);
            EXPECT_EQ(text(out), vector["output"]);
        } else {
            continue;
        }
        ++checked;
    }
    // Other functions in the vectors are passed over, so this shows that both agreements were
    // tried.
    EXPECT_EQ(checked, 2);
}

TEST(Agreement, NewKeysComeToTheSame) {
    seed();
    // The secret, open and out arguments come in as zeros and are copied before keys are made, so
    // the two sides get separate pairs.
    const auto agree = [](auto make, auto agree, auto ukm, auto secret, auto open, auto out) {
        auto other_secret = secret;
        auto other_open = open;
        auto other_out = out;
        EXPECT_EQ(make(&secret, &open, 3), 0);
        EXPECT_EQ(make(&other_secret, &other_open, 3), 0);
        // Each side combines its own secret with the other's public key. The product of both
        // secrets and the ukm is the same in either order, hence the equal results.
        EXPECT_EQ(agree(&out, &ukm, &secret, &other_open, 3), 0);
        EXPECT_EQ(agree(&other_out, &ukm, &other_secret, &open, 3), 0);
        EXPECT_EQ(text(out), text(other_out));
    };
    // The 256-bit pairs come from the 2001 function, and the 2012 agreement has to accept them.
    agree(GOST_34_10_2001_gen_key_pair, GOST_34_10_2012_VKO_256, type_u64{{1, 2}}, type_u256{},
          type_u512{}, type_u256{});
    agree(GOST_34_10_2012_512_gen_key_pair, GOST_34_10_2012_VKO_512, type_u512{{1, 2}}, type_u512{},
          type_u1024{}, type_u512{});
}

}  // namespace
