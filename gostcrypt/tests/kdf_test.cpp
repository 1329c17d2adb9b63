/*
 * Checks key derivation, key wrapping, key export and key agreement, first against published
 * vectors and then at the edges of their arguments. The vector tests walk over what load()
 * returns, skip entries by their "function" field and compare results as hex, so that a mismatch
 * prints readably. Keys mostly go in behind a mask through Key256, and plain() reads them back
 * after an unwrap or import. Damaged input has to fail, and a buffer or target is then used again
 * to show that the refusal left it intact.
 */
#include "gostcrypt/crypto/calls.h"
#include "gostcrypt/lib/selftest.h"
#include "testbed/vectors.h"

using namespace vectors;

namespace {

/// A masked key of 32 bytes.
struct Key256 : Key {
    // The default of 32 zero bytes serves keys that are only targets of an unwrap or import. The
    // fixed mask of 0xA7 bytes makes the stored bytes differ from the key, so a function that
    // forgot to unmask would compute with a wrong key and miss the expected output.
    explicit Key256(const Bytes& bytes = Bytes(32)) : Key(bytes, TWC_MASK_XOR, Bytes(32, 0xA7)) {}
};

// The view points into out, so genkey_unmask_to writes the clear key straight into the returned
// buffer, which is sized from the key itself.
Bytes plain(Key& key) {
    Bytes out(key->key.length);
    binstr_t target = view(out);
    genkey_unmask_to(key, &target);
    return out;
}

TEST(Kdf, PublishedKeys) {
    EXPECT_EQ(twc::KeyDistribution_self_test(), TWC_STATUS_OK);
    for (const auto& vector : load("hmac-kdf")) {
        // The prefix lets through all variants of the function whose names begin with KDF; they
        // run through the same tree function below.
        if (!vector["function"].get<std::string>().starts_with("KDF")) continue;
        SCOPED_TRACE(vector["source"]);
        const Bytes label = field(vector, "label"), seed = field(vector, "seed"),
                    expected = field(vector, "output");
        Key256 key(field(vector, "key"));
        Bytes out(expected.size());
        // The output length is passed in bits, hence 8 * out.size(). Vectors that name no R get a
        // counter of one byte.
        EXPECT_EQ(twcKDFTree256(key, label.data(), label.size(), seed.data(), seed.size(),
                                vector.value("R", 1), 8 * out.size(), out.data()),
                  TWC_STATUS_OK);
        EXPECT_EQ(hex(out), hex(expected));
    }
}

// Rebuilds by hand the message behind the last output block, which is counter, label, a zero byte,
// seed and total length in bits, with both numbers in big-endian order.
TEST(Kdf, CountersAndLengthsInTheMessage) {
    const Bytes secret(32, 9);
    Key256 key(secret);
    const auto derive = [&](std::uint32_t counter_length, std::uint64_t bits) {
        // The extra byte of 0xEE stands right behind the output. It has to survive the call and is
        // then removed, so that a write past the requested length shows.
        Bytes out(bits / 8 + 1, 0xEE);
        EXPECT_EQ(twcKDFTree256(key, "L", 1, "S", 1, counter_length, bits, out.data()),
                  TWC_STATUS_OK);
        EXPECT_EQ(out.back(), 0xEE);
        out.pop_back();
        return out;
    };
    // Computes one block independently as an HMAC over the given message with the unmasked secret.
    // The final 32 bytes of a derivation have to equal it.
    const auto last = [&](const Bytes& message) {
        const binstr_t k = view(secret), m = view(message);
        Bytes out(32);
        twcGostHmac2012_256(out.data(), &k, &m);
        return out;
    };
    // 7 bits are less than a byte, so 7 / 8 = 0 bytes come out and the call still succeeds.
    EXPECT_EQ(derive(1, 7), Bytes());
    // 260 bits give 32 whole bytes, a single block. The counter fills three bytes as 0, 0, 1, and
    // the length goes in unrounded: 260 = 1 * 256 + 4, so it is 1, 4.
    EXPECT_EQ(derive(3, 260), last({0, 0, 1, 'L', 0, 'S', 1, 4}));
    // 65280 = 255 * 256 bits makes 255 blocks, the most that a counter of one byte can number. The
    // length takes two bytes, 255 and 0.
    const Bytes longest = derive(1, 65280);
    EXPECT_EQ(Bytes(longest.end() - 32, longest.end()), last({255, 'L', 0, 'S', 255, 0}));
    // 65536 bits make 256 blocks, so the last counter is 1, 0 in two bytes, and the length grows
    // to three bytes: 1, 0, 0.
    const Bytes longer = derive(2, 65536);
    EXPECT_EQ(Bytes(longer.end() - 32, longer.end()), last({1, 0, 'L', 0, 'S', 1, 0, 0}));

    std::uint8_t out[32];
    const auto status = [&](std::uint64_t label, std::uint64_t seed, std::uint32_t counter_length,
                            std::uint64_t bits) {
        return twcKDFTree256(key, "L", label, "S", seed, counter_length, bits, out);
    };
    // One bit more than 65280 would need block 256, which a counter of one byte can't hold. out
    // has only 32 bytes, so the refusal has to come before the output is written.
    EXPECT_EQ(status(1, 1, 1, 65281), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(status(1, 1, 0, 256), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(status(1, 1, 5, 256), TWC_STATUS_BAD_ARGUMENT);
    // An empty label or seed is refused even though its pointer is valid.
    EXPECT_EQ(status(0, 1, 1, 256), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(status(1, 0, 1, 256), TWC_STATUS_BAD_ARGUMENT);
    Key short_key(Bytes(31));
    EXPECT_EQ(twcKDF256(short_key, "L", 1, "S", 1, out), TWC_STATUS_BAD_ARGUMENT);
}

TEST(KeyWrap, PublishedWrapAndEveryDamage) {
    for (const auto& vector : load("key-export")) {
        if (vector["function"] != "KeyWrap-RFC7836") continue;
        SCOPED_TRACE(vector["source"]);
        const Bytes ukm = field(vector, "ukm"), expected = field(vector, "output");
        Key256 kek(field(vector, "kek")), key(field(vector, "key")), unwrapped;
        std::uint64_t length = 0;
        // Without an output buffer the call only reports the needed size through length, which
        // starts at zero here.
        ASSERT_EQ(twcKeyWrapTC26(ukm.data(), ukm.size(), kek, key, nullptr, &length),
                  TWC_STATUS_OK);
        ASSERT_EQ(length, expected.size());
        Bytes wrapped(length);
        EXPECT_EQ(twcKeyWrapTC26(ukm.data(), ukm.size(), kek, key, wrapped.data(), &length),
                  TWC_STATUS_OK);
        EXPECT_EQ(hex(wrapped), hex(expected));
        // A buffer declared one byte too small is refused. The unwrap below reads the same buffer,
        // so it would fail if the refused call had damaged the contents.
        --length;
        EXPECT_EQ(twcKeyWrapTC26(ukm.data(), ukm.size(), kek, key, wrapped.data(), &length),
                  TWC_STATUS_OVERFLOW);
        EXPECT_EQ(twcKeyUnwrapTC26(kek, wrapped.data(), wrapped.size(), unwrapped), TWC_STATUS_OK);
        EXPECT_EQ(plain(unwrapped), field(vector, "key"));
        // Flips one bit in each byte in turn and restores it, so exactly one byte is wrong per
        // round. There must be no position that the unwrap leaves unchecked.
        for (auto& byte : wrapped) {
            byte ^= 1;
            EXPECT_EQ(twcKeyUnwrapTC26(kek, wrapped.data(), wrapped.size(), unwrapped),
                      TWC_STATUS_FAILED);
            byte ^= 1;
        }
    }
}

TEST(KeyWrap, LengthsOfUkmAndKeys) {
    Key256 kek, key(Bytes(32, 3)), unwrapped;
    // short_key has a mask, so that its 28 bytes are the only thing wrong with it.
    Key unmasked(Bytes(32)), short_key(Bytes(28), TWC_MASK_XOR, Bytes(28));
    const Bytes ukm(17, 4);
    Bytes wrapped(53);
    // length starts anew at the whole buffer of 53 bytes for each call, so no refusal comes from
    // lack of room. ukm holds 17 bytes to cover the longest length tried.
    const auto wrap = [&](std::uint64_t ukm_length, genkey_t* what) {
        std::uint64_t length = wrapped.size();
        return twcKeyWrapTC26(ukm.data(), ukm_length, kek, what, wrapped.data(), &length);
    };
    // 7 and 17 lie just outside the accepted range of 8 to 16 bytes.
    EXPECT_EQ(wrap(7, key), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(wrap(17, key), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(wrap(8, unmasked), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(wrap(8, short_key), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(wrap(16, key), TWC_STATUS_OK);
    // 16 bytes of UKM, 32 of key and 4 of check value make 52.
    EXPECT_EQ(twcKeyUnwrapTC26(kek, wrapped.data(), 52, unwrapped), TWC_STATUS_OK);
    EXPECT_EQ(plain(unwrapped), plain(key));
    // 53 is one byte more than the longest form, and 43 one less than the shortest, 8 + 32 + 4 =
    // 44.
    EXPECT_EQ(twcKeyUnwrapTC26(kek, wrapped.data(), 53, unwrapped), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(twcKeyUnwrapTC26(kek, wrapped.data(), 43, unwrapped), TWC_STATUS_BAD_ARGUMENT);
    // The wrapped data is intact here, so the refusal comes from the target, which can't take 32
    // bytes.
    EXPECT_EQ(twcKeyUnwrapTC26(kek, wrapped.data(), 52, short_key), TWC_STATUS_BAD_ARGUMENT);
}

TEST(KeyExport, PublishedExportAndEveryDamage) {
    for (const auto& vector : load("key-export")) {
        if (vector["function"] != "KExp15") continue;
        SCOPED_TRACE(vector["cipher"]);
        const Bytes iv = field(vector, "iv"), expected = field(vector, "output");
        // The IV is half a cipher block: 4 bytes mean a block of 8, and 8 bytes a block of 16.
        const auto block = static_cast<std::uint32_t>(2 * iv.size());
        Key256 key(field(vector, "key")), imported;
        Key256 encryption_key(field(vector, "enc_key")), mac_key(field(vector, "mac_key"));
        Bytes out(expected.size());
        const auto exported = [&](std::uint64_t length) {
            // room carries only the length of the output; the bytes go to out.
            binstr_t room{length, nullptr};
            return twcKExp15(key, encryption_key, mac_key, iv.data(), iv.size(), block, out.data(),
                             &room);
        };
        const auto import = [&](std::uint64_t length, genkey_t* target) {
            return twcKImp15(out.data(), length, encryption_key, mac_key, iv.data(), iv.size(),
                             block, target);
        };
        // The size has to match exactly, so even a larger one is refused. out is really a byte
        // shorter than claimed, so nothing may be written before that check.
        EXPECT_EQ(exported(out.size() + 1), TWC_STATUS_LENGTH_MISMATCH);
        EXPECT_EQ(exported(out.size()), TWC_STATUS_OK);
        EXPECT_EQ(hex(out), hex(expected));

        for (auto& byte : out) {
            byte ^= 0x80;
            EXPECT_EQ(import(out.size(), imported), TWC_STATUS_FAILED);
            byte ^= 0x80;
        }
        // After all the failed imports the target still holds its initial zeros. This has to be
        // checked before the first import that succeeds.
        EXPECT_EQ(plain(imported), Bytes(32));
        // A key without storage turns the import into a query, which reports the key length.
        genkey_t query{};
        EXPECT_EQ(import(out.size(), &query), TWC_STATUS_OK);
        EXPECT_EQ(query.key.length, 32u);
        // The export is the key followed by a check value of one block. One byte less would leave
        // 31 bytes for a target of 32, and block - 1 can't even hold the check value.
        EXPECT_EQ(import(out.size() - 1, imported), TWC_STATUS_LENGTH_MISMATCH);
        EXPECT_EQ(import(block - 1, &query), TWC_STATUS_LENGTH_MISMATCH);
        EXPECT_EQ(import(out.size(), imported), TWC_STATUS_OK);
        EXPECT_EQ(plain(imported), field(vector, "key"));
    }
}

// Returns a reference to the library's own parameters. An unknown name throws, so a vector on a
// new curve fails the test instead of being skipped.
const gost3410_param_t& curve(const std::string& name) {
    if (name == "id-GostR3410-2001-CryptoPro-A-ParamSet")
        return gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet;
    if (name == "id-tc26-gost-3410-2012-512-paramSetC")
        return gost3410_param_tc26_gost_3410_12_512_paramSetC;
    throw std::runtime_error(name);
}

TEST(Keg, PublishedKeysAndTheSmallestUkm) {
    for (const auto& vector : load("vko-keg")) {
        if (vector["function"] != "KEG") continue;
        SCOPED_TRACE(vector["source"]);
        const auto& params = curve(vector["curve"]);
        const Bytes secret = field(vector, "private_key"), y = field(vector, "peer_y");
        Bytes peer = field(vector, "peer_x"), h = field(vector, "h"), out(64);
        // The peer's public key is passed as one buffer, x followed by y.
        peer.insert(peer.end(), y.begin(), y.end());
        EXPECT_EQ(twcKEG(secret.data(), peer.data(), h.data(), &params, out.data()), TWC_STATUS_OK);
        EXPECT_EQ(hex(out), hex(field(vector, "output")));
        if (params.bits != 512) continue;

        // With the first 16 bytes of h at zero, the function has to use a UKM of 1. The result
        // must then equal a direct agreement with the single byte 1, whatever the rest of h holds.
        // Only the 512-bit curve gets here, because its output is the agreed key itself.
        std::fill_n(h.begin(), 16, 0);
        const std::uint8_t one[] = {1};
        Bytes agreed(64);
        EXPECT_EQ(twcKEG(secret.data(), peer.data(), h.data(), &params, out.data()), TWC_STATUS_OK);
        EXPECT_EQ(
            twc::sign2012_agree_key(one, 1, secret.data(), peer.data(), 64, &params, agreed.data()),
            TWC_STATUS_OK);
        EXPECT_EQ(hex(out), hex(agreed));
    }
}

}  // namespace
