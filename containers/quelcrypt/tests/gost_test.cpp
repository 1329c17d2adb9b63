// Hashes and ciphers against published vectors, whole and in pieces.
#include <cstring>
#include <functional>
#include <map>

#include "containers/quelcrypt/tests/values.h"
#include "quelcrypt/cipher.h"
#include "quelcrypt/hash.h"

using namespace vectors;

namespace {

// The library's number for each substitution table. Vectors that name another table are passed
// over or, in the stream test, end it with an exception.
const std::map<std::string, std::uint8_t> sboxes = {{"id-GostR3411-94-CryptoProParamSet", 1},
                                                    {"id-Gost28147-89-CryptoPro-A-ParamSet", 2},
                                                    {"id-Gost28147-89-CryptoPro-B-ParamSet", 4},
                                                    {"id-tc26-gost-28147-param-Z", 7}};

/// Hands `use` the data in pieces of 1, 2, 3... bytes.
void inPieces(Bytes& data, auto&& use) {
    // The last piece is shortened to fit: 8 bytes come as 1, 2, 3 and 2. Such pieces end in the
    // middle of cipher and hash blocks, so a stream has to keep what is left over. `use` may
    // change the data in place.
    for (std::size_t done = 0, piece = 1; done < data.size(); done += piece, ++piece)
        use(&data[done], std::min(piece, data.size() - done));
}

TEST(Cipher, PublishedMessages) {
    // Gives the modes with the same parameters one common form. The inner function copies `mode`,
    // because it is kept in the map after this call has returned.
    const auto whole = [](auto mode) {
        return [mode](Bytes& data, type_u256& key, type_u64& iv, std::uint8_t sbox) {
            mode(data.data(), data.size(), &key, &iv, sbox);
        };
    };
    using Mode = std::function<void(Bytes&, type_u256&, type_u64&, std::uint8_t)>;
    // The first of each pair encrypts, the second decrypts. In cbc that puts the R function first,
    // unlike in ecb and cfb; cnt uses one function for both ways.
    const std::map<std::string, std::pair<Mode, Mode>> modes = {
        {"ecb",
         {[](auto& data, auto& key, auto&, auto sbox) {
              GOST_28147_89_Z_ECB(data.data(), data.size(), &key, sbox);
          },
          [](auto& data, auto& key, auto&, auto sbox) {
              GOST_28147_89_R_ECB(data.data(), data.size(), &key, sbox);
          }}},
        {"cbc", {whole(GOST_28147_89_R_CBC), whole(GOST_28147_89_Z_CBC)}},
        {"cfb", {whole(GOST_28147_89_Z_CFB), whole(GOST_28147_89_R_CFB)}},
        {"cnt", {whole(GOST_28147_89_ZR_CTR), whole(GOST_28147_89_ZR_CTR)}},
    };
    int checked = 0;
    for (const auto& vector : load("gost28147")) {
        const auto mode = modes.find(vector["mode"]);
        const auto sbox = sboxes.find(vector["sbox"]);
        // Vectors with a mode or table that is not listed, or with a length field, are passed
        // over.
        if (mode == modes.end() || sbox == sboxes.end() || vector.contains("length")) continue;
        SCOPED_TRACE(vector.dump());
        auto key = value<type_u256>(field(vector, "key"));
        auto iv = value<type_u64>(field(vector, "iv"));
        const Bytes plain = field(vector, "plaintext");
        Bytes data = plain;
        mode->second.first(data, key, iv, sbox->second);
        EXPECT_EQ(hex(data), vector["ciphertext"]);
        // Works on the ciphertext with the same `iv`, so the first call must not have changed it.
        mode->second.second(data, key, iv, sbox->second);
        EXPECT_EQ(data, plain);
        ++checked;
    }
    // Without a lower bound the test would pass with every vector skipped.
    EXPECT_GE(checked, 7);
}

// The two messages of more than 1024 bytes need a new key on the way.
TEST(Cipher, StreamsInPiecesWithKeyMeshing) {
    int checked = 0;
    for (const auto& vector : load("gost28147")) {
        const bool mac = vector["mode"] == "mac";
        if (!mac && vector["mode"] != "cnt") continue;
        SCOPED_TRACE(vector.dump());
        const auto key = value<type_u256>(field(vector, "key"));
        const auto iv = value<type_u64>(field(vector, "iv"));
        const std::uint8_t sbox = sboxes.at(vector["sbox"]);
        stream_GOST_CTR_t counter;
        stream_MAC_t authenticator;
        // Both streams are set up, though each vector uses one.
        GOST_28147_89_ZR_CTR_init(&key, &iv, sbox, &counter);
        GOST_28147_89_MAC_init(&key, sbox, &authenticator);

        const Bytes plain = field(vector, "plaintext");
        Bytes result;
        std::uint32_t value = 0;
        // The key is renewed between sections of 1024 bytes, so neither before the first nor after
        // the last: 2048 bytes need it once.
        for (std::size_t done = 0; done < plain.size(); done += 1024) {
            if (done) {
                GOST_28147_89_key_mesh(&counter.key, &counter.counter, sbox);
                // The MAC has no counter to renew along with the key, hence the null.
                GOST_28147_89_key_mesh(&authenticator.key, nullptr, sbox);
            }
            Bytes section(plain.begin() + done,
                          plain.begin() + std::min(done + 1024, plain.size()));
            inPieces(section, [&](std::uint8_t* data, std::size_t length) {
                if (mac)
                    value = GOST_28147_89_MAC_step(data, length, &authenticator);
                else
                    GOST_28147_89_ZR_CTR_step(data, length, &counter);
            });
            result.insert(result.end(), section.begin(), section.end());
        }
        if (mac) {
            // A step with no data must return the value reached so far.
            EXPECT_EQ(GOST_28147_89_MAC_step(nullptr, 0, &authenticator), value);
            // The call for whole messages is compared only where no new key is needed.
            if (plain.size() <= 1024) {
                EXPECT_EQ(GOST_28147_89_MAC(plain.data(), plain.size(), &key, nullptr, sbox),
                          value);
            }
            result.resize(4);
            std::memcpy(result.data(), &value, 4);
        }
        const std::string expected =
            vector.value("mac", vector.value("ciphertext", vector.value("ciphertext_tail", "")));
        // Some vectors give only the tail of the ciphertext, so just as many bytes are kept from
        // the end, one for every two digits expected.
        result.erase(result.begin(), result.end() - expected.size() / 2);
        EXPECT_EQ(hex(result), expected);
        ++checked;
    }
    EXPECT_EQ(checked, 4);
}

TEST(Cipher, KeyWrap) {
    for (const auto& vector : load("key-export")) {
        if (vector["function"] != "KeyWrap-RFC7836") continue;
        const auto cek = value<type_u256>(field(vector, "key"));
        const Bytes ukm = field(vector, "ukm"), secret = field(vector, "kek");
        // That standard derives the wrapping key from the given one first.
        Bytes label = bytes("0126bdb87800");
        label.insert(label.end(), ukm.begin(), ukm.end());
        label.insert(label.end(), {1, 0});
        type_u256 kek, wrapped, unwrapped;
        // The wrapping key is the HMAC, under the given key, of the label, the ukm and the two
        // bytes behind it.
        GOST_34_11_2012_HMAC_256_bit(label.data(), label.size(), secret.data(), 32, &kek);
        auto iv = value<type_u64>(ukm);
        std::uint8_t mac[4];
        // 7 is the number of id-tc26-gost-28147-param-Z in `sboxes`, and the ukm serves as `iv`.
        GOST_28147_89_Key_Wrap(&wrapped, mac, &iv, &kek, &cek, 7);
        EXPECT_EQ(hex(ukm) + text(wrapped) + hex(mac), vector["output"]);

        EXPECT_EQ(GOST_28147_89_Key_Unwrap(&unwrapped, &iv, &kek, &wrapped, mac, 7), 0);
        EXPECT_EQ(text(unwrapped), text(cek));
        // One changed bit in `iv` must make the check against `mac` fail, which gives 1.
        iv.bytes[7] ^= 1;
        EXPECT_EQ(GOST_28147_89_Key_Unwrap(&unwrapped, &iv, &kek, &wrapped, mac, 7), 1);
        // One vector is enough; coming out of the loop means that none was found.
        return;
    }
    FAIL() << "no vector";
}

TEST(Cipher, Padding) {
    const std::uint8_t source[] = {11, 12, 13, 14, 15, 16, 17, 18};
    const auto padded = [&](std::uint8_t count, std::uint8_t numbers) {
        // The 0xEE shows which bytes were left alone. With 5 bytes taken 3 are missing, so the
        // filler is 03 three times, or zeros when `numbers` is 0. Counts of 0, 8 and 255 must not
        // touch the block.
        Bytes block(8, 0xEE);
        GOST_28147_89_padding(source, count, block.data(), numbers);
        return hex(block);
    };
    EXPECT_EQ(padded(5, 1), "0b0c0d0e0f030303");
    EXPECT_EQ(padded(5, 0), "0b0c0d0e0f000000");
    for (const int count : {0, 8, 255}) EXPECT_EQ(padded(count, 1), "eeeeeeeeeeeeeeee");
}

TEST(Hash, PublishedMessages) {
    for (const auto& vector : load("streebog")) {
        SCOPED_TRACE(vector["source"]);
        Bytes message = field(vector, "message");
        type_u256 half;
        type_u512 full;
        EXPECT_EQ(GOST_34_11_2012_hash_256_bit(message.data(), message.size(), &half), 0);
        EXPECT_EQ(GOST_34_11_2012_hash_512_bit(message.data(), message.size(), &full), 0);
        EXPECT_EQ(text(half), hex(field(vector, "digest256")));
        EXPECT_EQ(text(full), hex(field(vector, "digest512")));

        // Both streams are fed the same pieces and must end in the digests of the calls above.
        stream_hash_2012_t half_stream, full_stream;
        GOST_34_11_2012_hash_256_init(&half_stream);
        GOST_34_11_2012_hash_512_init(&full_stream);
        inPieces(message, [&](const std::uint8_t* data, std::size_t length) {
            GOST_34_11_2012_hash_write(data, length, &half_stream);
            GOST_34_11_2012_hash_write(data, length, &full_stream);
        });
        EXPECT_EQ(GOST_34_11_2012_hash_256_end(&half, &half_stream), 0);
        EXPECT_EQ(GOST_34_11_2012_hash_512_end(&full, &full_stream), 0);
        EXPECT_EQ(text(half), hex(field(vector, "digest256")));
        EXPECT_EQ(text(full), hex(field(vector, "digest512")));
    }
    for (const auto& vector : load("gosthash94")) {
        if (!sboxes.contains(vector["sbox"])) continue;
        SCOPED_TRACE(vector["source"]);
        Bytes message = field(vector, "message");
        type_u256 digest;
        EXPECT_EQ(GOST_34_11_94_hash(message.data(), message.size(), nullptr, &digest), 0);
        EXPECT_EQ(text(digest), vector["digest"]);
        stream_hash_t stream;
        GOST_34_11_94_hash_init(nullptr, &stream);
        inPieces(message, [&](const std::uint8_t* data, std::size_t length) {
            GOST_34_11_94_hash_write(data, length, &stream);
        });
        EXPECT_EQ(GOST_34_11_94_hash_end(&digest, &stream), 0);
        EXPECT_EQ(text(digest), vector["digest"]);
    }
}

TEST(Hash, KeyedAndFromPasswords) {
    int checked = 0;
    for (const auto& vector : load("hmac-kdf")) {
        const Bytes key = field(vector, "key"), data = field(vector, "data");
        type_u512 out{};
        // Shares the first 32 bytes of `out`, so that short results can be compared as the start
        // of the whole.
        auto* half = reinterpret_cast<type_u256*>(&out);
        const std::string function = vector["function"];
        if (function == "HMAC_GOSTR3411_2012_256")
            GOST_34_11_2012_HMAC_256_bit(data.data(), data.size(), key.data(), key.size(), half);
        else if (function == "HMAC_GOSTR3411_2012_512")
            GOST_34_11_2012_HMAC_512_bit(data.data(), data.size(), key.data(), key.size(), &out);
        else if (function == "HMAC_GOSTR3411_94")
            GOST_34_11_94_HMAC(data.data(), data.size(), key.data(), key.size(), half);
        else
            continue;
        const std::string expected = vector["output"];
        EXPECT_EQ(text(out).substr(0, expected.size()), expected) << function;
        ++checked;
    }
    // An exact number, so that no vector can drop out unseen.
    EXPECT_EQ(checked, 4);

    type_u256 key;
    pkcs5_PBKDF2_2012("password", 8, "salt, of which four bytes count", 1, &key);
    EXPECT_EQ(text(key), "64770af7f748c3b1c9ac831dbcfd85c26111b30a8a657ddc3056b80ca73e040d");
    // Computed by OpenSSL with 65536 iterations.
    const type_u256 salt = {"a salt of thirty-one characters"};
    // The 31 characters and their closing zero fill the 32 bytes of the salt. The 0 has to give
    // what 65536 iterations give.
    pkcs5_PBKDF2("password", 8, &salt, 0, &key);
    EXPECT_EQ(text(key), "d95aa86997da3c160d94b5a23bdc24aa5b1c197f120ef7326b22decf2a944ebd");
}

}  // namespace
