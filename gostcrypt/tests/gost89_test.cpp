/*
 * Checks the GOST 28147-89 cipher from its prepared S-boxes up to its context interface, against
 * published vectors, libgcrypt and itself. The lower tests call the twc:: routines directly and
 * compare the table, vector and combined MAC forms with one another. The context tests mostly go
 * through Message, which starts a one-stream context in a fixed order (S-box, mode, initial state)
 * and feeds it pieces of chosen lengths. The splitting, masking and stream tests rest on one idea:
 * however the work is divided, the bytes that come out must equal those of one plain run.
 */
#include "gostcrypt/crypto/cipher/gost89.h"

#include <gcrypt.h>

#include <map>
#include <thread>

#include "gostcrypt/crypto/processor.h"
#include "gostcrypt/lib/selftest.h"
#include "testbed/vectors.h"

using namespace kvr::literals;
using namespace vectors;

namespace {

// Turns the S-box names used in the vectors into library handles. Lookups use at(), so a vector
// with an unknown name throws instead of being passed over, and the size of the map is also the
// number of sets the first test must meet.
const std::map<std::string, twcSbox_t> sboxes = {
    {"id-GostR3411-94-TestParamSet", TWC_SBOX_GOSTR3411_94_TEST},
    {"id-GostR3411-94-CryptoProParamSet", TWC_SBOX_GOSTR3411_94_CRYPTOPRO},
    {"id-Gost28147-89-TestParamSet", TWC_SBOX_GOST28147_TEST},
    {"id-Gost28147-89-CryptoPro-A-ParamSet", TWC_SBOX_CRYPTOPRO_A},
    {"id-Gost28147-89-CryptoPro-B-ParamSet", TWC_SBOX_CRYPTOPRO_B},
    {"id-Gost28147-89-CryptoPro-C-ParamSet", TWC_SBOX_CRYPTOPRO_C},
    {"id-Gost28147-89-CryptoPro-D-ParamSet", TWC_SBOX_CRYPTOPRO_D},
    {"id-tc26-gost-28147-param-Z", TWC_SBOX_TC26_Z},
};

// Repeatable test data in which a shorter pattern is a prefix of a longer one. The operators bind
// as (i * 37) ^ (i >> 8), cut to a byte. The second term keeps the data from repeating every 256
// bytes: i = 0 gives 0, but i = 256 gives 0 ^ 1 = 1.
Bytes pattern(std::size_t length) {
    Bytes out(length);
    for (std::size_t i = 0; i < length; ++i) out[i] = i * 37 ^ i >> 8;
    return out;
}

TEST(Gost89Sbox, BuiltInSetsAreThePublishedOnes) {
    std::size_t compared = 0;
    for (const auto& vector : load("parameters")) {
        if (vector["kind"] != "sbox") continue;
        // The comparison reads the prepared object, not the handle, so it covers what the cipher
        // really works with.
        const auto* sbox = twc::gost89::preparedSbox(sboxes.at(vector["name"]));
        ASSERT_NE(sbox, nullptr);
        for (int x = 0; x < 16; ++x)
            for (int k = 0; k < 8; ++k) {
                const auto digits = vector["K" + std::to_string(k + 1)].get<std::string>();
                // Each input value x owns four bytes, and each byte holds two boxes, the even k in
                // the low half and the odd k in the high half. For x = 3 and k = 5 that is byte 4
                // * 3 + 2 = 14, shifted right by 4.
                const int packed = sbox->packed[4 * x + k / 2] >> 4 * (k % 2) & 15;
                ASSERT_EQ(packed, kvr::hexDigit(digits[x])) << vector["name"] << k << x;
            }
        ++compared;
    }
    // Without this count, a vector file that lost its S-box entries would let the loop pass
    // without comparing anything.
    EXPECT_EQ(compared, sboxes.size());
    // Equal pointers, not just equal contents: the default handle leads to the same prepared
    // object as the TC26 Z set.
    EXPECT_EQ(twc::gost89::preparedSbox(TWC_SBOX_DEFAULT),
              twc::gost89::preparedSbox(TWC_SBOX_TC26_Z));
}

// The caller may own the S-box object, and its address then serves as the handle. The test follows
// such an object from zeroed, when it counts as unprepared and yields null, through competing
// preparations to a release that leaves it usable.
TEST(Gost89Sbox, OwnObjectsArePreparedOnce) {
    const auto* model = twc::gost89::preparedSbox(TWC_SBOX_CRYPTOPRO_B);
    const auto* other = twc::gost89::preparedSbox(TWC_SBOX_CRYPTOPRO_C);
    twcGost89Sbox_t own{};
    const auto address = reinterpret_cast<twcSbox_t>(&own);
    EXPECT_EQ(twc::gost89::preparedSbox(address), nullptr);
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back(
            [&] { EXPECT_EQ(twcGost89SboxInit(address, model->packed), TWC_STATUS_OK); });
    // Destroying a jthread joins it, so all four preparations have ended before the next line
    // touches the object.
    threads.clear();
    // A second preparation with a different table reports success but changes nothing: the
    // comparison below still finds the contents of set B.
    EXPECT_EQ(twcGost89SboxInit(address, other->packed), TWC_STATUS_OK);
    // Freeing a caller's object does not undo its preparation, as the next lookup still returns
    // it.
    twcGost89SboxFree(address);
    ASSERT_EQ(twc::gost89::preparedSbox(address), &own);
    EXPECT_EQ(std::memcmp(&own, model, sizeof own), 0);

    twcGost89Sbox_t packed{};
    // Here the packed table is already inside the object, and the null argument below makes the
    // library expand it from there. The whole object must then equal the built-in one, derived
    // tables included.
    std::memcpy(packed.packed, model->packed, sizeof packed.packed);
    EXPECT_EQ(twcGost89SboxInit(reinterpret_cast<twcSbox_t>(&packed), nullptr), TWC_STATUS_OK);
    EXPECT_EQ(std::memcmp(&packed, model, sizeof packed), 0);

    // Preparing a built-in handle with another table is accepted too. Since model points at the
    // built-in set B, the comparison below would fail if that call had overwritten it.
    EXPECT_EQ(twcGost89SboxInit(TWC_SBOX_CRYPTOPRO_B, other->packed), TWC_STATUS_OK);
    EXPECT_EQ(std::memcmp(&own, model, sizeof own), 0);
    EXPECT_EQ(twcGost89SboxInit(0, model->packed), TWC_STATUS_BAD_ARGUMENT);
}

// Every run from one block up to the whole vector is encrypted and decrypted in place, because the
// number of blocks may decide which code path handles them. A vector of 32 bytes gives runs of 8,
// 16, 24 and 32 bytes.
TEST(Gost89, RunsOfBlocksMatchPublishedCiphertexts) {
    const auto check = [](const twc::Gost89& cipher, const Vector& vector) {
        const Bytes plain = field(vector, "plaintext"), expected = field(vector, "ciphertext");
        for (std::size_t length = 8; length <= plain.size(); length += 8) {
            Bytes data(plain.begin(), plain.begin() + length);
            cipher.encrypt(data.data(), data.data(), length / 8);
            EXPECT_EQ(hex(data), hex({expected.data(), length})) << vector["source"];
            cipher.decrypt(data.data(), data.data(), length / 8);
            EXPECT_EQ(hex(data), hex({plain.data(), length})) << vector["source"];
        }
    };
    // One object is keyed again for each vector, so a setKey or setMagmaKey that left parts of the
    // previous key behind would show up as a wrong ciphertext.
    twc::Gost89 cipher;
    for (const auto& vector : load("gost28147")) {
        if (vector["mode"] != "ecb") continue;
        cipher.setKey(*twc::gost89::preparedSbox(sboxes.at(vector["sbox"])),
                      field(vector, "key").data(), false);
        check(cipher, vector);
    }
    for (const auto& vector : load("gost3413")) {
        if (vector["mode"] != "ecb" || vector["cipher"] != "magma") continue;
        // No S-box is passed here, unlike in setKey: the Magma key setup brings its own.
        cipher.setMagmaKey(field(vector, "key").data());
        check(cipher, vector);
    }
}

// Takes the table routine as the reference and holds the vector routines to it, for two S-boxes,
// both key orders, both directions and every run of 0 to 299 blocks. That covers full vectors as
// well as the leftovers at the end of a run.
TEST(Gost89, VectorsAndTablesAgree) {
    std::vector<decltype(&twc::gost89::runWithTables)> forms;
    // A form is listed only if the processor has its instructions, since calling it elsewhere
    // would stop the program with an illegal instruction.
    if (twc::processor::hasAvx2()) forms.push_back(twc::gost89::runWithAvx2);
    if (twc::processor::hasAvx512()) forms.push_back(twc::gost89::runWithAvx512);
    if (forms.empty()) GTEST_SKIP() << "this processor has no vectors";
    // 2400 bytes are 300 blocks, one more than the longest run. At least the last 8 bytes must
    // therefore stay as they were, and as whole buffers are compared, a routine that writes past
    // its run is caught.
    const Bytes key = pattern(32), data = pattern(2400);
    for (const twcSbox_t sbox : {TWC_SBOX_TC26_Z, TWC_SBOX_CRYPTOPRO_A})
        for (const bool reversed : {false, true}) {
            twc::Gost89 cipher;
            cipher.setKey(*twc::gost89::preparedSbox(sbox), key.data(), reversed);
            for (std::size_t blocks = 0; blocks < 300; ++blocks)
                for (const bool encrypt : {false, true}) {
                    Bytes expected = data;
                    twc::gost89::runWithTables(cipher, encrypt, expected.data(), expected.data(),
                                               blocks);
                    for (const auto form : forms) {
                        Bytes vectors = data;
                        form(cipher, encrypt, vectors.data(), vectors.data(), blocks);
                        ASSERT_EQ(expected, vectors) << blocks;
                    }
                }
        }
}

TEST(Gost89, MacRunsBesideAnEncryption) {
    const auto& sbox = *twc::gost89::preparedSbox(TWC_SBOX_TC26_Z);
    // Key words with high bits set make the additions modulo 2^32 carry and overflow, which small
    // numbers alone would not do.
    const twc::gost89::RoundKeys keys{1, 0x80000002, 3, 0xFFFFFFFF, 5, 6, 0x70000007, 8};
    twc::gost89::Halves block{1, 2}, mac{3, 4};
    // Both separate results are taken first, because encryptWithMac below replaces block and mac
    // in place.
    const auto encrypted = twc::gost89::encrypt(sbox, keys, block),
               step = twc::gost89::macStep(sbox, keys, mac);
    twc::gost89::encryptWithMac(sbox, keys, block, mac);
    EXPECT_EQ(std::pair(block.n1, block.n2), std::pair(encrypted.n1, encrypted.n2));
    EXPECT_EQ(std::pair(mac.n1, mac.n2), std::pair(step.n1, step.n2));
}

/// A message through a one-stream context, in pieces.
class Message {
public:
    // The order is part of the interface: S-box first, then mode, then initial state. An empty iv
    // is passed on as a null pointer. The checks are EXPECT and not ASSERT because ASSERT returns
    // from the function, which a constructor does not allow.
    Message(twcSbox_t sbox, std::uint32_t mode, const Bytes& iv, std::uint32_t flags = 0) {
        EXPECT_EQ(twcGost89CtxInit(&context, 1, sbox), TWC_STATUS_OK);
        EXPECT_EQ(twcGost89SetMode(&context, mode, flags), TWC_STATUS_OK);
        EXPECT_EQ(twcGost89SetStateSimple(&context, iv.empty() ? nullptr : iv.data()),
                  TWC_STATUS_OK);
    }

    /// Lets `call`(piece of in, piece of out, length) run over the pieces' lengths in turn.
    static Bytes inPieces(const Bytes& in, std::initializer_list<std::size_t> lengths, auto call) {
        // The copy lets each call work in place, with input and output at the same address, and
        // leaves the caller's data alone.
        Bytes out = in;
        std::size_t done = 0;
        // The last length repeats until the input is used up, and each piece is cut to what
        // remains: 40 bytes with {5, ~0ul} run as 5 and 35. An empty input makes no call at all. A
        // length of 0 is passed on and must answer TWC_STATUS_END, but it must not stand last in
        // the list, or the loop would never advance.
        for (auto length = lengths.begin(); done < in.size();) {
            const std::size_t piece = std::min(*length, in.size() - done);
            EXPECT_EQ(call(out.data() + done, out.data() + done, piece),
                      piece ? TWC_STATUS_OK : TWC_STATUS_END);
            done += piece;
            if (++length == lengths.end()) --length;
        }
        return out;
    }

    Bytes encrypt(genkey_t* key, const Bytes& in,
                  std::initializer_list<std::size_t> lengths = {~0ul}) {
        return inPieces(in, lengths, [&](auto from, auto to, auto length) {
            return twcGost89EncryptSimple(&context, key, from, to, length);
        });
    }
    Bytes decrypt(genkey_t* key, const Bytes& in,
                  std::initializer_list<std::size_t> lengths = {~0ul}) {
        return inPieces(in, lengths, [&](auto from, auto to, auto length) {
            return twcGost89DecryptSimple(&context, key, from, to, length);
        });
    }
    // Feeds the pieces, drops the untouched copy that inPieces returns, and reads the value over
    // everything the context has seen so far. Reading does not end the message, so mac() may be
    // called again with more data. The full 8 bytes are returned, though the published values have
    // 4.
    Bytes mac(genkey_t* key, const Bytes& in, std::initializer_list<std::size_t> lengths = {~0ul}) {
        inPieces(in, lengths, [&](auto from, auto, auto length) {
            return twcGost89MACSimple(&context, key, from, length);
        });
        Bytes value(8);
        EXPECT_EQ(twcGost89MACGetValue(&context, value.data()), TWC_STATUS_OK);
        return value;
    }

    // Public so that tests can mesh the state in place or carry it over to another context.
    twcGost89Ctx_t context;
};

/// The key meshing that other tools apply to long messages, on top of a context.
Bytes mesh(twcSbox_t sbox, const Bytes& key, std::uint8_t* state) {
    const Bytes constant =
        bytes("6900722264c904238d3adb9646e92ac418feac9400ed0712c086dcc2ef4ca92b");
    // The next key is the constant decrypted under the present key in ECB mode. Its 32 bytes are
    // four blocks, which is just the length of a key. The temporary Key lives until the full
    // expression ends, so it outlasts the call.
    const Bytes next = Message(sbox, TWC_MODE_ECB, {}).decrypt(Key(key), constant);
    if (state) {
        // The state is encrypted under the new key, so the key has to be derived first.
        const Bytes moved =
            Message(sbox, TWC_MODE_ECB, {}).encrypt(Key(next), Bytes(state, state + 8));
        std::copy(moved.begin(), moved.end(), state);
    }
    return next;
}

// Runs each published message through its mode and S-box, with the key meshing done here in the
// test between sections of 1024 bytes, while one context carries on throughout.
TEST(Gost89Context, PublishedMessages) {
    const std::map<std::string, std::uint32_t> modes = {{"ecb", TWC_MODE_ECB},
                                                        {"cbc", TWC_MODE_CBC},
                                                        {"cfb", TWC_MODE_CFB},
                                                        {"cnt", TWC_MODE_CTR},
                                                        {"mac", TWC_MODE_MAC}};
    for (const auto& vector : load("gost28147")) {
        SCOPED_TRACE(vector.dump());
        const std::uint32_t mode = modes.at(vector["mode"]);
        const bool isMac = mode == TWC_MODE_MAC;
        const twcSbox_t sbox = sboxes.at(vector["sbox"]);
        const Bytes plain = field(vector, "plaintext");
        Message message(sbox, mode, field(vector, "iv"));
        Bytes key = field(vector, "key"), result;
        for (std::size_t done = 0; done < plain.size(); done += 1024) {
            // There is no meshing before the first section: 2500 bytes run as 1024, 1024 and 452
            // with two changes of key. In MAC mode only the key changes, in the other modes the
            // context's own state is rewritten as well.
            if (done) key = mesh(sbox, key, isMac ? nullptr : message.context.state[0]);
            const Bytes section(plain.begin() + done,
                                plain.begin() + std::min(done + 1024, plain.size()));
            const Bytes part =
                isMac ? message.mac(Key(key), section) : message.encrypt(Key(key), section);
            // A MAC already covers all earlier sections, so the newest one replaces the last,
            // whereas ciphertext is collected.
            if (isMac) result.clear();
            result.insert(result.end(), part.begin(), part.end());
        }
        // Some vectors give only the end of the ciphertext, so the comparison is made from the
        // back. Of a MAC the first 4 bytes count.
        const Bytes expected = isMac                           ? field(vector, "mac")
                               : vector.contains("ciphertext") ? field(vector, "ciphertext")
                                                               : field(vector, "ciphertext_tail");
        result = isMac ? Bytes(result.begin(), result.begin() + 4)
                       : Bytes(result.end() - expected.size(), result.end());
        EXPECT_EQ(hex(result), hex(expected));
        // Up to 1024 bytes the key was never meshed, so a single call with a fresh context can
        // undo the whole message.
        if (!isMac && plain.size() <= 1024) {
            EXPECT_EQ(Message(sbox, mode, field(vector, "iv")).decrypt(Key(key), result), plain);
        }
    }
}

// Pins the byte order of the value: the first four bytes in memory, printed in turn, must read as
// below. Swapped halves or words would give the same digits in another order.
TEST(Gost89Context, MacOrientation) {
    Bytes key(32), data(16);
    for (std::size_t i = 0; i < key.size(); ++i) key[i] = i;
    for (std::size_t i = 0; i < data.size(); ++i) data[i] = 3 * i;
    EXPECT_EQ(hex(Message(TWC_SBOX_TC26_Z, TWC_MODE_MAC, {}).mac(Key(key), data)).substr(0, 8),
              "19cf9414");
}

// An independent implementation supplies the expected text, and then each of the 2049 ways to cut
// the message in two must reproduce it in both directions.
TEST(Gost89Context, EverySplitOfTwoKilobytesMatchesLibgcrypt) {
    const Bytes secret = pattern(32), iv = pattern(8), plain = pattern(2048);
    Bytes expected = plain;
    gcry_cipher_hd_t cipher;
    ASSERT_EQ(gcry_cipher_open(&cipher, GCRY_CIPHER_GOST28147, GCRY_CIPHER_MODE_CFB, 0), 0u);
    // A writable array, because gcry_cipher_ctl takes a pointer to non-const data.
    char sbox[] = "1.2.643.2.2.31.1";
    ASSERT_EQ(gcry_cipher_ctl(cipher, GCRYCTL_SET_SBOX, sbox, 0), 0u);
    gcry_cipher_setkey(cipher, secret.data(), secret.size());
    gcry_cipher_setiv(cipher, iv.data(), iv.size());
    // A null input of length 0 tells libgcrypt to encrypt the output buffer in place.
    ASSERT_EQ(gcry_cipher_encrypt(cipher, expected.data(), expected.size(), nullptr, 0), 0u);
    gcry_cipher_close(cipher);

    Key key(secret);
    // Both ends are included. A split of 0 starts with an empty piece, which must report the end
    // and leave the state untouched; a split of 2048 does everything in the first piece.
    for (std::size_t split = 0; split <= plain.size(); ++split) {
        ASSERT_EQ(
            Message(TWC_SBOX_CRYPTOPRO_A, TWC_MODE_CFB, iv).encrypt(key, plain, {split, ~0ul}),
            expected)
            << split;
        ASSERT_EQ(
            Message(TWC_SBOX_CRYPTOPRO_A, TWC_MODE_CFB, iv).decrypt(key, expected, {split, ~0ul}),
            plain)
            << split;
    }
}

TEST(Gost89Context, PiecesAndMasksChangeNothing) {
    const Bytes secret = pattern(32), iv = pattern(8), data = pattern(800),
                mask = bytes("ff017f80ff017f80ff017f80ff017f80ff017f80ff017f80ff017f80ff017f80");
    // Three forms of the same key: plain, masked by exclusive or, and masked by addition. The
    // masks must cancel out in every mode below.
    Key plain(secret), exclusive(secret, TWC_MASK_XOR, mask), added(secret, TWC_MASK_ADD, mask);
    const auto all = [&](std::uint32_t flags, genkey_t* key,
                         std::initializer_list<std::size_t> lengths) {
        return std::array{
            Message(TWC_SBOX_TC26_Z, TWC_MODE_CFB, iv, flags).encrypt(key, data, lengths),
            Message(TWC_SBOX_TC26_Z, TWC_MODE_CTR, iv, flags).encrypt(key, data, lengths),
            Message(TWC_SBOX_TC26_Z, TWC_MODE_CTR, iv, flags).decrypt(key, data, lengths),
            Message(TWC_SBOX_TC26_Z, TWC_MODE_MAC, iv, flags).mac(key, data, lengths)};
    };
    // The plus turns the constant into an int like the 0 beside it, as a braced list in a
    // range-for needs a single type.
    for (std::uint32_t flags : {0, +TWC_GOST89_REVERSED}) {
        const auto whole = all(flags, plain, {~0ul});
        // Counter mode adds the same key stream in both directions, so encrypting and decrypting
        // the same data give the same bytes.
        EXPECT_EQ(whole[1], whole[2]);
        // These lengths start and stop at various offsets within the 8-byte block. The piece of
        // 533 begins at byte 55, one short of a block's end, and ends at 588, four into another.
        // The closing 1 then repeats for the last 212 bytes.
        EXPECT_EQ(all(flags, plain, {1, 3, 7, 8, 13, 1, 1, 1, 20, 533, 1}), whole);
        EXPECT_EQ(all(flags, exclusive, {5, ~0ul}), whole);
        EXPECT_EQ(all(flags, added, {6, ~0ul}), whole);
    }
}

// Moves a half-done message to another context by copying three fields, and expects it to go on as
// if nothing had happened. If the context ever gains another field that carries progress, this
// test fails until that field is copied too.
TEST(Gost89Context, StateBlockAndPositionAreAllThatGoesOn) {
    Key key(pattern(32));
    const Bytes iv = pattern(8), data = pattern(40);
    for (const std::uint32_t mode : {TWC_MODE_CFB, TWC_MODE_CTR, TWC_MODE_MAC})
        for (std::size_t split = 1; split < data.size(); ++split) {
            const auto feed = [&](Message& message, std::size_t from, std::size_t to) {
                const Bytes piece(data.begin() + from, data.begin() + to);
                return mode == TWC_MODE_MAC ? message.mac(key, piece) : message.encrypt(key, piece);
            };
            // The receiving context starts without an initial value, so that it can agree with the
            // others only through what is copied into it.
            Message whole(TWC_SBOX_TC26_Z, mode, iv), begun(TWC_SBOX_TC26_Z, mode, iv),
                other(TWC_SBOX_TC26_Z, mode, {});
            feed(whole, 0, split);
            feed(begun, 0, split);
            std::ranges::copy(begun.context.state[0], other.context.state[0]);
            std::ranges::copy(begun.context.block[0], other.context.block[0]);
            other.context.position[0] = begun.context.position[0];
            ASSERT_EQ(feed(other, split, data.size()), feed(whole, split, data.size()))
                << mode << " " << split;
        }
}

TEST(Gost89Context, ReversedOrderIsMagmaWithItsKeyWordsReversed) {
    for (const auto& vector : load("gost3413")) {
        if (vector["cipher"] != "magma" || vector["mode"] != "ecb") continue;
        const Bytes magma = field(vector, "key");
        Bytes key;
        // Takes the words from last to first, bytes 28 to 31 leading, but keeps the byte order
        // inside each word.
        for (std::size_t word = 8; word-- > 0;)
            key.insert(key.end(), magma.begin() + 4 * word, magma.begin() + 4 * word + 4);
        EXPECT_EQ(Message(TWC_SBOX_TC26_Z, TWC_MODE_ECB, {}, TWC_GOST89_REVERSED)
                      .encrypt(Key(key), field(vector, "plaintext")),
                  field(vector, "ciphertext"));
    }
}

// A value read in the middle of a block is that of the data padded with zeros: 13 bytes give the
// same as those bytes followed by three zeros. The padding must not enter the state, because the
// message can still go on, and adding the three zeros for real must give the same value again.
TEST(Gost89Context, MacCoversTheDataSoFar) {
    Key key(pattern(32));
    const Bytes iv = pattern(8), data = pattern(13);
    Message whole(TWC_SBOX_TC26_Z, TWC_MODE_MAC, iv), padded(TWC_SBOX_TC26_Z, TWC_MODE_MAC, iv);
    Bytes filled = data;
    filled.resize(16);
    EXPECT_EQ(whole.mac(key, data), padded.mac(key, filled));
    EXPECT_EQ(whole.mac(key, {0, 0, 0}), padded.mac(key, {})) << "the zeros complete the block";
}

TEST(Gost89Context, EightStreamsStopWithTheShortestAndGoOn) {
    const Bytes data = pattern(64);
    // Chosen to mix whole blocks (64, 16, 24), broken ends (21, 30), less than one block (5) and
    // nothing at all (0). Two streams share the greatest length, so the last round ends both
    // together.
    const std::size_t lengths[] = {64, 16, 21, 5, 64, 30, 0, 24};
    for (const std::uint32_t mode : {TWC_MODE_CFB, TWC_MODE_MAC}) {
        twcGost89Ctx_t* context;
        ASSERT_EQ(twcGost89CtxAllocInitialized(&context, 8, TWC_SBOX_TC26_Z), TWC_STATUS_OK);
        ASSERT_EQ(twcGost89SetMode(context, mode, 0), TWC_STATUS_OK);
        // Each Key has its own allocation, so the pointers held by the streams stay good however
        // the vector grows.
        std::vector<std::unique_ptr<Key>> keys;
        std::vector<Bytes> out(8, Bytes(64)), ivs;
        twcGost89Vio_t streams[8];
        for (int i = 0; i < 8; ++i) {
            Bytes secret = pattern(32);
            // Different keys and initial values over the same data make a mix-up between streams
            // visible.
            secret[0] = i;
            keys.push_back(std::make_unique<Key>(secret));
            ivs.push_back(Bytes(8, i));
        }
        for (int i = 0; i < 8; ++i)
            streams[i] = {lengths[i], data.data(), out[i].data(), *keys[i], ivs[i].data(), 0};
        ASSERT_EQ(twcGost89SetState(context, streams, 8), TWC_STATUS_OK);
        // Setting the state uses up the initial value and clears the pointer.
        EXPECT_EQ(streams[3].iv, nullptr);

        const auto call = [&] {
            return mode == TWC_MODE_MAC ? twcGost89MAC(context, streams, 8)
                                        : twcGost89Encrypt(context, streams, 8);
        };
        // Stream 6 is empty, so that everybody takes one block only.
        EXPECT_EQ(call(), TWC_STATUS_END);
        EXPECT_EQ(streams[0].length, 56u);
        EXPECT_EQ(streams[0].flags, +TWC_VIO_FED);
        // Five bytes fit into the one block taken, so this stream was fed, is finished, and ended
        // inside a block. The empty stream 6 is finished without having been fed.
        EXPECT_EQ(streams[3].flags, TWC_VIO_FED | TWC_VIO_FINISHED | TWC_VIO_PARTIAL);
        EXPECT_EQ(streams[6].flags, +TWC_VIO_FINISHED);
        twcStatus_t status = TWC_STATUS_END;
        // A call reports the end as long as some streams run out before others. After the first
        // call 56, 8, 13, 0, 56, 22, 0 and 16 bytes are left, so streams 3 and 6 are marked to be
        // skipped first. The limit of nine rounds keeps a fault from looping forever.
        for (int rounds = 0; status == TWC_STATUS_END && rounds < 9; ++rounds) {
            for (auto& stream : streams)
                if (!stream.length) stream.flags |= static_cast<std::uint32_t>(TWC_VIO_SKIP);
            status = call();
        }
        EXPECT_EQ(status, TWC_STATUS_OK);
        EXPECT_EQ(call(), TWC_STATUS_END) << "nothing left";

        // Room for one 8-byte value per stream, with that of stream i at offset 8 * i.
        Bytes macs(64);
        if (mode == TWC_MODE_MAC) {
            EXPECT_EQ(twcGost89MACGetValue(context, macs.data()), TWC_STATUS_OK);
        }
        for (int i = 0; i < 8; ++i) {
            const Bytes own(data.begin(), data.begin() + lengths[i]);
            if (own.empty()) continue;
            Message alone(TWC_SBOX_TC26_Z, mode, ivs[i]);
            if (mode == TWC_MODE_MAC) {
                const Bytes expected = alone.mac(*keys[i], own);
                // In MAC mode the value is also delivered to the stream's own output buffer, so
                // both places are checked.
                EXPECT_EQ(Bytes(out[i].begin(), out[i].begin() + 8), expected) << i;
                EXPECT_EQ(Bytes(macs.begin() + 8 * i, macs.begin() + 8 * i + 8), expected) << i;
            } else {
                EXPECT_EQ(Bytes(out[i].begin(), out[i].begin() + own.size()),
                          alone.encrypt(*keys[i], own))
                    << i;
            }
        }

        // A stream that was left out once takes part in the next message.
        streams[1] = {8, data.data(), out[1].data(), *keys[1], nullptr, 0};
        streams[0].flags |= static_cast<std::uint32_t>(TWC_VIO_SKIP);
        EXPECT_EQ(mode == TWC_MODE_MAC ? twcGost89MAC(context, streams, 2)
                                       : twcGost89Encrypt(context, streams, 2),
                  TWC_STATUS_OK);
        EXPECT_EQ(streams[1].length, 0u);
        twcGost89CtxFree(context);
    }
}

TEST(Gost89Context, RefusesWhatDoesNotFit) {
    twcGost89Ctx_t context;
    twcGost89Sbox_t unprepared{};
    // A context supplied by the caller holds a single stream; the test above allocates its eight
    // through the library.
    EXPECT_EQ(twcGost89CtxInit(&context, 2, TWC_SBOX_TC26_Z), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(twcGost89CtxInit(&context, 1, reinterpret_cast<twcSbox_t>(&unprepared)),
              TWC_STATUS_BAD_ARGUMENT);
    Key key(pattern(32)), shortKey(pattern(31));
    Bytes data = pattern(16), out(16);
    const auto encrypt = [&](std::size_t length, genkey_t* with) {
        return twcGost89EncryptSimple(&context, with, data.data(), out.data(), length);
    };
    // The failed start must leave the context in a form that later calls recognise and refuse.
    EXPECT_EQ(encrypt(16, key), TWC_STATUS_BAD_ARGUMENT) << "a context whose start failed";

    ASSERT_EQ(twcGost89CtxInit(&context, 1, TWC_SBOX_TC26_Z), TWC_STATUS_OK);
    EXPECT_EQ(encrypt(16, key), TWC_STATUS_BAD_FORMAT) << "no mode";
    for (const std::uint32_t mode : {0, +TWC_MODE_OFB, +TWC_MODE_CTR_ACPKM, +TWC_MODE_OMAC_ACPKM})
        EXPECT_EQ(twcGost89SetMode(&context, mode, 0), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(twcGost89MACGetValue(&context, out.data()), TWC_STATUS_BAD_ARGUMENT);
    for (const std::uint32_t mode : {TWC_MODE_ECB, TWC_MODE_CBC}) {
        ASSERT_EQ(twcGost89SetMode(&context, mode, 0), TWC_STATUS_OK);
        // ECB and CBC take whole blocks only, and 12 bytes are one and a half. An empty input is
        // no error but the end of the data.
        EXPECT_EQ(encrypt(12, key), TWC_STATUS_LENGTH_MISMATCH);
        EXPECT_EQ(encrypt(0, key), TWC_STATUS_END);
        EXPECT_EQ(encrypt(16, shortKey), TWC_STATUS_BAD_ARGUMENT);
        EXPECT_EQ(twcGost89MACSimple(&context, key, data.data(), 16), TWC_STATUS_BAD_FORMAT);
    }
    // One check for all the refused calls above: none of them may have touched the output.
    EXPECT_EQ(out, Bytes(16)) << "nothing was written";
    ASSERT_EQ(twcGost89SetMode(&context, TWC_MODE_MAC, 0), TWC_STATUS_OK);
    EXPECT_EQ(encrypt(16, key), TWC_STATUS_BAD_FORMAT);
    // The order matters here: the setting is accepted before twcInit and refused after it, so the
    // call that succeeds must come first. The cleanup pairs with the initialisation.
    EXPECT_EQ(twcGost89SetMemResetWithConst(&context), TWC_STATUS_OK);
    EXPECT_EQ(twcInit(), TWC_STATUS_OK);
    EXPECT_EQ(twcGost89SetMemResetWithConst(&context), TWC_STATUS_BAD_ARGUMENT) << "too late";
    twcCleanup();
    twcGost89Vio_t two[2]{};
    EXPECT_EQ(twcGost89MAC(&context, two, 2), TWC_STATUS_BAD_ARGUMENT);
}

TEST(Gost89, SelfTestsPass) {
    EXPECT_EQ(twc::gost89_self_test(), TWC_STATUS_OK);
    EXPECT_EQ(twc::gost89_self_test_RDP_SBOXes(), TWC_STATUS_OK);
}

}  // namespace
