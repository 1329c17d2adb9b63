/*
 * Checks the block cipher modes and MACs with published vectors, and then how the calls refuse
 * wrong input. A wrapper owns the C context and prepares it in the order mode, section sizes, IV;
 * the key is passed with each call that processes data. The vector tests cut messages at every
 * position and carry the saved state into a new context after each piece, so that whatever the
 * state lacks shows up as a wrong result. Other tests compare the fast implementations with the
 * plain ones, and a fixture with a marked output buffer serves the tests for lengths, call order
 * and damaged states.
 */
#include <map>
#include <memory>

#include "gostcrypt/crypto/calls.h"
#include "gostcrypt/crypto/cipher/kuznyechik.h"
#include "gostcrypt/crypto/cipher/macs.h"
#include "gostcrypt/crypto/processor.h"
#include "gostcrypt/lib/selftest.h"
#include "testbed/vectors.h"

using namespace vectors;

namespace {

const std::map<std::string, std::uint32_t> modes = {{"ecb", TWC_MODE_ECB},
                                                    {"ctr", TWC_MODE_CTR},
                                                    {"ofb", TWC_MODE_OFB},
                                                    {"cbc", TWC_MODE_CBC},
                                                    {"cfb", TWC_MODE_CFB},
                                                    {"mac", TWC_MODE_MAC},
                                                    {"ctr-acpkm", TWC_MODE_CTR_ACPKM},
                                                    {"omac-acpkm", TWC_MODE_OMAC_ACPKM}};

// A piece of this length takes whatever is left, because inPieces cuts each piece to the remaining
// input.
constexpr std::size_t rest = SIZE_MAX;

/// A context for messages like those of a vector.
class Context {
public:
    // Delegating sets the mode before anything else. The section sizes depend on that order, since
    // they are refused for a mode without sections such as CBC. A master section that the vector
    // does not give is passed as 0.
    explicit Context(const Vector& vector)
        : Context(vector["cipher"] == "magma" ? 8 : 16, modes.at(vector["mode"])) {
        if (vector.contains("section")) {
            EXPECT_EQ(twcGost15SetParametersACPKM(get(), vector["section"],
                                                  vector.value("master_section", 0)),
                      TWC_STATUS_OK);
        }
        const Bytes iv = field(vector, "iv");
        EXPECT_EQ(twcGost15SetStateSimple(get(), iv.data(), iv.size()), TWC_STATUS_OK);
    }
    // Sets the mode only; a caller that needs an IV or section sizes has to set them before
    // processing data.
    Context(std::uint32_t block_length, std::uint32_t mode) : context(make(block_length)) {
        EXPECT_EQ(twcGost15SetMode(get(), mode, 0), TWC_STATUS_OK);
    }
    twcGost15Ctx_t* get() const { return context.get(); }

    /// The message goes on in another context.
    void move() {
        // The first call, without a buffer, only asks for the size. The second writes the state.
        binstr_t size{};
        EXPECT_EQ(twcGost15SaveState(get(), nullptr, &size), TWC_STATUS_OK);
        Bytes state(size.length);
        EXPECT_EQ(twcGost15SaveState(get(), state.data(), &size), TWC_STATUS_OK);
        // The block length is read from the old context before the assignment frees it. The new
        // context gets no mode or IV here, so both must come out of the saved state.
        context = make(context->block_length);
        EXPECT_EQ(twcGost15RestoreState(get(), state.data(), state.size()), TWC_STATUS_OK);
    }
    // The same for a MAC in progress, whose saved state has its own format and a plain number for
    // its size.
    void moveMac() {
        std::uint64_t size = 0;
        EXPECT_EQ(twcGost15MACSaveState(get(), nullptr, &size), TWC_STATUS_OK);
        Bytes state(size);
        EXPECT_EQ(twcGost15MACSaveState(get(), state.data(), &size), TWC_STATUS_OK);
        context = make(context->block_length);
        EXPECT_EQ(twcGost15MACRestoreState(get(), state.data(), state.size()), TWC_STATUS_OK);
    }

private:
    using Owner = std::unique_ptr<twcGost15Ctx_t, decltype(&twcGost15CtxFree)>;
    static Owner make(std::uint32_t block_length) {
        // Stays null if the allocation fails, and the owner does not call its deleter for a null
        // pointer.
        twcGost15Ctx_t* made = nullptr;
        EXPECT_EQ(twcGost15CtxAllocInitialized(&made, TWC_GOST15, block_length), TWC_STATUS_OK);
        return {made, twcGost15CtxFree};
    }
    Owner context;
};

/// Update for each piece, saving and restoring after it, then Final.
Bytes inPieces(const Vector& vector, bool encrypt, genkey_t* key, const Bytes& in,
               std::initializer_list<std::size_t> pieces) {
    const auto update = encrypt ? twcGost15EncryptUpdate : twcGost15DecryptUpdate;
    const auto final = encrypt ? twcGost15EncryptFinal : twcGost15DecryptFinal;
    Context context(vector);
    Bytes out;
    out.reserve(in.size() + 16);  // a null pointer would only ask for the size
    std::size_t done = 0;
    for (auto length : pieces) {
        // Cuts the piece to what is left, so a split at either end of the message leaves an empty
        // piece, which is skipped together with its move to a new context.
        length = std::min(length, in.size() - done);
        if (!length) continue;
        std::uint64_t size = 0;
        // Asking for the size must not consume input, as the same piece is passed again below.
        EXPECT_EQ(update(context.get(), key, in.data() + done, length, nullptr, &size),
                  TWC_STATUS_OK);
        // Grows the output by just the size asked for, and the call then writes into this new
        // tail. The size can be 0 while a block is still incomplete.
        out.resize(out.size() + size);
        EXPECT_EQ(update(context.get(), key, in.data() + done, length,
                         out.data() + out.size() - size, &size),
                  TWC_STATUS_OK);
        done += length;
        context.move();
    }
    std::uint64_t size = 0;
    // Whatever the pieces left buffered comes out here, after the context has been moved for the
    // last time.
    EXPECT_EQ(final(context.get(), key, nullptr, &size), TWC_STATUS_OK);
    out.resize(out.size() + size);
    EXPECT_EQ(final(context.get(), key, out.data() + out.size() - size, &size), TWC_STATUS_OK);
    return out;
}

TEST(Gost15, PublishedMessagesAtEverySplit) {
    for (const auto& vector : load("gost3413")) {
        if (!vector.contains("ciphertext")) continue;
        SCOPED_TRACE(vector.dump());
        const Bytes plain = field(vector, "plaintext"), cipher = field(vector, "ciphertext");
        Key key(field(vector, "key"));
        Bytes out = plain;
        // Input and output are the same buffer, which covers working in place. The decryption
        // below starts from the ciphertext left there, with a fresh context because this one has
        // moved on from its IV.
        EXPECT_EQ(
            twcGost15EncryptSimple(Context(vector).get(), key, out.data(), out.data(), out.size()),
            TWC_STATUS_OK);
        EXPECT_EQ(hex(out), hex(cipher));
        EXPECT_EQ(
            twcGost15DecryptSimple(Context(vector).get(), key, out.data(), out.data(), out.size()),
            TWC_STATUS_OK);
        EXPECT_EQ(hex(out), hex(plain));
        // Encryption takes two pieces and decryption three. For 16 bytes and a split of 7 that is
        // 7 and 9 bytes, then 2, 5 and 9.
        for (std::size_t split = 0; split <= plain.size(); ++split) {
            ASSERT_EQ(inPieces(vector, true, key, plain, {split, rest}), cipher) << split;
            ASSERT_EQ(inPieces(vector, false, key, cipher, {split / 3, split - split / 3, rest}),
                      plain)
                << split;
        }
    }
}

TEST(Gost15, PublishedMacsAtEverySplit) {
    for (const auto& vector : load("gost3413")) {
        if (!vector.contains("mac")) continue;
        SCOPED_TRACE(vector.dump());
        const Bytes data = field(vector, "plaintext"), expected = field(vector, "mac");
        Key key(field(vector, "key"));
        // One context serves all splits, so each pass also checks that reading the MAC made it
        // ready for a new message.
        Context context(vector);
        for (std::size_t split = 0; split <= data.size(); ++split) {
            // 0ul gives both pairs the same type where std::size_t is unsigned long; with
            // differing types the list would not compile.
            for (const auto& [from, length] :
                 {std::pair(0ul, split), std::pair(split, data.size() - split)}) {
                // At the first and the last split one piece is empty. It is answered with
                // TWC_STATUS_END and must leave the MAC unchanged.
                EXPECT_EQ(twcGost15MACSimple(context.get(), key, data.data() + from, length),
                          length ? TWC_STATUS_OK : TWC_STATUS_END);
                context.moveMac();
            }
            Bytes mac(expected.size());
            ASSERT_EQ(twcGost15MACGetValue(context.get(), key, mac.data()), TWC_STATUS_OK);
            ASSERT_EQ(hex(mac), hex(expected)) << split;  // and the context takes the next message
        }
    }
}

TEST(Kuznyechik, VectorsAndTablesAgree) {
    // Without these instructions the processor would abort the run at the first of them.
    if (!twc::processor::hasAvx512WithGfni()) GTEST_SKIP() << "this processor has none";
    Bytes data(40 * 16);
    // Read as (i * 37) ^ (i >> 8), cut to a byte. The shift keeps the pattern from repeating every
    // 256 bytes: index 44 gives 92, and index 300 gives 93.
    for (std::size_t i = 0; i < data.size(); ++i) data[i] = i * 37 ^ i >> 8;
    for (const bool encrypt : {true, false}) {
        twc::Kuznyechik cipher;
        // The key starts at an odd offset, so it is not aligned. The flag is true for decryption.
        cipher.setKey(&data[5], !encrypt);
        // A 512-bit register holds four blocks, so the counts up to 40 include every remainder as
        // well as no blocks at all.
        for (std::size_t blocks = 0; blocks <= 40; ++blocks) {
            // Both copies are compared in full, so a write behind the requested blocks by one of
            // the two shows up as well.
            Bytes one = data, other = data;
            twc::kuznyechik::runWithTables(cipher, encrypt, one.data(), one.data(), blocks);
            twc::kuznyechik::runWithVectors(cipher, encrypt, other.data(), other.data(), blocks);
            ASSERT_EQ(hex(one), hex(other)) << blocks;
        }
    }
}

TEST(Gost15, EmptyMessageHasAMac) {
    Key key(bytes("8899aabbccddeeff0011223344556677fedcba98765432100123456789abcdef"));
    // The closing values of GOST R 34.13-2015, A.1.6: a whole block takes the first, an incomplete
    // one the second.
    const Bytes first = bytes("297d82bc4d39e3ca0de0573298151dc7"),
                second = bytes("52fb05789a73c7941bc0ae65302a3b8e");
    Bytes block(16), empty(16), same(16);
    // Builds a whole block that enters the last encryption just as the padded empty message does.
    // The empty message is a 1 bit and zeros, combined with the second value; a whole block is
    // combined with the first, which therefore cancels out here. The first byte is 29 ^ 52 ^ 80 =
    // fb in hexadecimal.
    for (int i = 0; i < 16; ++i) block[i] = first[i] ^ second[i] ^ (i ? 0 : 0x80);
    Context context(16, TWC_MODE_MAC);
    // No data was passed before, so this is the MAC of the empty message. The context is then used
    // again for the block.
    EXPECT_EQ(twcGost15MACGetValue(context.get(), key, empty.data()), TWC_STATUS_OK);
    EXPECT_EQ(twcGost15MACSimple(context.get(), key, block.data(), block.size()), TWC_STATUS_OK);
    EXPECT_EQ(twcGost15MACGetValue(context.get(), key, same.data()), TWC_STATUS_OK);
    EXPECT_EQ(hex(empty), hex(same));
}

TEST(Gost15, MacsSideBySideAreThoseOfTheMessages) {
    // Long enough for every message below: the longest has 3999 bytes and starts at offset 3, so
    // it ends at 4002.
    Bytes data(4100);
    for (std::size_t i = 0; i < data.size(); ++i)
        data[i] = static_cast<std::uint8_t>(i * 37 ^ i >> 8);
    const std::span all(data);
    const auto key = all.first<32>();
    Key secret(Bytes(key.begin(), key.end()));
    for (const std::uint32_t n : {8, 16}) {
        Context context(n, TWC_MODE_MAC);
        // No messages, a single empty one, lengths around the block sizes beside a very long one,
        // and 70 equal ones.
        for (const std::vector<std::size_t>& lengths : std::vector<std::vector<std::size_t>>{
                 {}, {0}, {5, 0, 16, 3999, 8, 32, 31, 33}, std::vector<std::size_t>(70, 100)}) {
            std::vector<std::span<const std::uint8_t>> messages;
            // The number of messages so far is the offset, so each starts one byte later than the
            // one before. Equal lengths thus still give different data at varying alignment.
            for (const std::size_t length : lengths)
                messages.push_back(all.subspan(messages.size(), length));
            std::vector<twc::MacValue> macs(messages.size());
            twc::makeMacs(n, key, messages, macs.data());
            for (std::size_t i = 0; i < messages.size(); ++i) {
                // Starts as zeros like the entries of macs, because whole values are compared,
                // including any bytes that a shorter MAC leaves alone.
                twc::MacValue expected{};
                // The status is not checked, since an empty message is answered with
                // TWC_STATUS_END and its MAC is still wanted.
                twcGost15MACSimple(context.get(), secret, messages[i].data(), messages[i].size());
                twcGost15MACGetValue(context.get(), secret, expected.data());
                EXPECT_EQ(hex(macs[i]), hex(expected)) << n << ' ' << i;
            }
        }
    }
}

// Common buffers for the refusals. The output is filled with 0xEE, so a test can tell whether a
// refused call wrote anything.
class Gost15Refusals : public testing::Test {
protected:
    twcStatus_t encrypt(const Context& context, std::size_t length) {
        return twcGost15EncryptSimple(context.get(), key, in.data(), out.data(), length);
    }
    twcStatus_t decrypt(const Context& context, std::size_t length) {
        return twcGost15DecryptSimple(context.get(), key, in.data(), out.data(), length);
    }
    // Counts up to the last byte that is not 0xEE. The buffer is not refilled between calls, so a
    // test checks its refusals before its first success, and output that ends in 0xEE would be
    // counted too short.
    std::size_t written() const {
        std::size_t length = out.size();
        while (length && out[length - 1] == 0xEE) --length;
        return length;
    }

    Key key{Bytes(32, 7)};
    const Bytes in = Bytes(64, 1);
    Bytes out = Bytes(64, 0xEE);
    // Room in the output before a call and the size written after it, so tests set it again where
    // the room matters.
    std::uint64_t size = 64;
};

TEST_F(Gost15Refusals, LengthsAndIvs) {
    // The counter modes refuse an IV of fewer than 8 bytes at once. The other modes accept any
    // length used here, and a wrong one shows only when data is processed.
    const auto start = [&](std::uint32_t mode, std::size_t iv_length) {
        Context context(16, mode);
        const bool counter = mode == TWC_MODE_CTR || mode == TWC_MODE_CTR_ACPKM;
        EXPECT_EQ(twcGost15SetStateSimple(context.get(), in.data(), iv_length),
                  counter && iv_length < 8 ? TWC_STATUS_LENGTH_MISMATCH : TWC_STATUS_OK);
        return context;
    };
    // The short IV was refused before, so the context has none, and the answer is the same as for
    // CBC without an IV below.
    EXPECT_EQ(encrypt(start(TWC_MODE_CTR, 3), 16), TWC_STATUS_BAD_ARGUMENT);
    // 20 bytes are not a whole number of blocks, which OFB needs. CFB takes the same length
    // further down and refuses only the 15 bytes that are less than a block.
    EXPECT_EQ(encrypt(start(TWC_MODE_OFB, 20), 16), TWC_STATUS_LENGTH_MISMATCH);
    EXPECT_EQ(encrypt(start(TWC_MODE_CFB, 15), 16), TWC_STATUS_LENGTH_MISMATCH);
    EXPECT_EQ(encrypt(start(TWC_MODE_CBC, 0), 16), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(encrypt(start(TWC_MODE_CTR, 8), 0), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(encrypt(start(TWC_MODE_ECB, 0), 0), TWC_STATUS_END);
    EXPECT_EQ(encrypt(start(TWC_MODE_MAC, 0), 16), TWC_STATUS_BAD_FORMAT);
    EXPECT_EQ(encrypt(start(TWC_MODE_CTR_ACPKM, 8), 16), TWC_STATUS_SHORT_INPUT)
        << "no section size";
    // Ciphertext in these modes consists of whole blocks, so 13 bytes cannot be decrypted,
    // although ECB encrypts 13 bytes below.
    for (const std::uint32_t mode : {TWC_MODE_ECB, TWC_MODE_CBC})
        EXPECT_EQ(decrypt(start(mode, 16), 13), TWC_STATUS_LENGTH_MISMATCH);
    EXPECT_EQ(twcGost15MACSimple(start(TWC_MODE_ECB, 0).get(), key, in.data(), 16),
              TWC_STATUS_BAD_FORMAT);
    // Covers all the calls above at once: none of them may have touched the output.
    EXPECT_EQ(written(), 0u);

    EXPECT_EQ(encrypt(start(TWC_MODE_CFB, 20), 13), TWC_STATUS_OK);
    EXPECT_EQ(written(), 13u);
    // ECB fills the last block up, so 13 bytes become 16, while CFB kept the length.
    EXPECT_EQ(encrypt(start(TWC_MODE_ECB, 0), 13), TWC_STATUS_OK);
    EXPECT_EQ(written(), 16u);
    Key shortKey(Bytes(31));
    EXPECT_EQ(
        twcGost15EncryptSimple(start(TWC_MODE_ECB, 0).get(), shortKey, in.data(), out.data(), 16),
        TWC_STATUS_BAD_ARGUMENT);
}

TEST_F(Gost15Refusals, FinalNeedsItsUpdateAndRoom) {
    Context context(16, TWC_MODE_CFB);
    // The room is taken by value, and the call changes only this copy, so the size member keeps
    // its value.
    const auto finish = [&](auto final, std::uint64_t room) {
        return final(context.get(), key, out.data(), &room);
    };
    EXPECT_EQ(finish(twcGost15EncryptFinal, 0), TWC_STATUS_OK) << "nothing buffered";
    EXPECT_EQ(twcGost15SetStateSimple(context.get(), in.data(), 16), TWC_STATUS_OK);
    // Of 20 bytes one block comes out and 4 bytes wait, so 15 bytes of room are one too few. The
    // refusal must not take the input, since the same call succeeds with 16.
    size = 15;
    EXPECT_EQ(twcGost15DecryptUpdate(context.get(), key, in.data(), 20, out.data(), &size),
              TWC_STATUS_NO_MEMORY);
    size = 16;
    EXPECT_EQ(twcGost15DecryptUpdate(context.get(), key, in.data(), 20, out.data(), &size),
              TWC_STATUS_OK);
    // Finishing in the other direction is refused without losing the 4 waiting bytes. Neither does
    // the attempt with too little room lose them, so the last one succeeds.
    EXPECT_EQ(finish(twcGost15EncryptFinal, 16), TWC_STATUS_FAILED);
    EXPECT_EQ(finish(twcGost15DecryptFinal, 3), TWC_STATUS_NO_MEMORY);
    EXPECT_EQ(finish(twcGost15DecryptFinal, 4), TWC_STATUS_OK);

    // A message that is given up leaves nothing for the next one.
    EXPECT_EQ(twcGost15SetMode(context.get(), TWC_MODE_ECB, 0), TWC_STATUS_OK);
    EXPECT_EQ(twcGost15EncryptUpdate(context.get(), key, in.data(), 5, out.data(), &size),
              TWC_STATUS_OK);
    EXPECT_EQ(twcGost15SetMode(context.get(), TWC_MODE_ECB, 0), TWC_STATUS_OK);
    EXPECT_EQ(twcGost15EncryptUpdate(context.get(), key, in.data(), 16, nullptr, &size),
              TWC_STATUS_OK);
    EXPECT_EQ(size, 16u);
}

TEST_F(Gost15Refusals, SectionSizes) {
    // CBC has no sections, which is a different error from a wrong size.
    EXPECT_EQ(twcGost15SetParametersACPKM(Context(16, TWC_MODE_CBC).get(), 32, 0),
              TWC_STATUS_FAILED);
    Context context(16, TWC_MODE_OMAC_ACPKM);
    // One fault in each pair for blocks of 16 bytes: 24 is not a multiple of the block, 0 is no
    // section, and 40 is not a multiple for the master section.
    for (const auto& [section, master] : {std::pair(24, 48), std::pair(0, 48), std::pair(32, 40)})
        EXPECT_EQ(twcGost15SetParametersACPKM(context.get(), section, master),
                  TWC_STATUS_SHORT_INPUT);
    // Refused sizes are not kept, so the context still has none and gives no MAC either.
    EXPECT_EQ(twcGost15MACSimple(context.get(), key, in.data(), 16), TWC_STATUS_SHORT_INPUT);
    EXPECT_EQ(twcGost15MACGetValue(context.get(), key, out.data()), TWC_STATUS_SHORT_INPUT);
}

TEST_F(Gost15Refusals, DamagedSavedStates) {
    Context context(16, TWC_MODE_CBC);
    binstr_t length{};
    // An IV of 256 bytes is accepted, but its length does not fit the single byte that the saved
    // state has for it, so only saving fails.
    EXPECT_EQ(twcGost15SetStateSimple(context.get(), Bytes(256).data(), 256), TWC_STATUS_OK);
    EXPECT_EQ(twcGost15SaveState(context.get(), nullptr, &length), TWC_STATUS_OVERFLOW);
    EXPECT_EQ(twcGost15SetStateSimple(context.get(), in.data(), 32), TWC_STATUS_OK);
    // 37 bytes are two blocks and 5 bytes that wait, so the saved state has something in each
    // part.
    EXPECT_EQ(twcGost15EncryptUpdate(context.get(), key, in.data(), 37, out.data(), &size),
              TWC_STATUS_OK);
    EXPECT_EQ(twcGost15SaveState(context.get(), nullptr, &length), TWC_STATUS_OK);
    // The 74 bytes are 42 of fixed fields and the IV of 32.
    EXPECT_EQ(length.length, 16u + 74u);
    Bytes state(length.length), mac(2 * 16 + 53);
    EXPECT_EQ(twcGost15SaveState(context.get(), state.data(), &length), TWC_STATUS_OK);
    Context authenticated(16, TWC_MODE_MAC);
    EXPECT_EQ(twcGost15MACSimple(authenticated.get(), key, in.data(), 37), TWC_STATUS_OK);
    size = mac.size();
    EXPECT_EQ(twcGost15MACSaveState(authenticated.get(), mac.data(), &size), TWC_STATUS_OK);

    // Tries every shortened state and every single flipped bit, for both formats. The cut copies
    // have exactly the length passed, so a memory checker can notice reads past the end.
    const auto tryAll = [&](const Bytes& saved, auto restore, auto use) {
        for (std::size_t cut = 1; cut < saved.size(); ++cut)
            EXPECT_EQ(restore(context.get(), Bytes(saved.begin(), saved.begin() + cut).data(), cut),
                      TWC_STATUS_LENGTH_MISMATCH);
        for (std::size_t bit = 0; bit < 8 * saved.size(); ++bit) {
            Bytes damaged = saved;
            damaged[bit / 8] ^= 1 << bit % 8;
            // Some flips give another valid state, for instance within the IV. Such a state has to
            // be usable without a crash, whatever status or result comes out.
            if (restore(context.get(), damaged.data(), damaged.size()) == TWC_STATUS_OK) use();
        }
    };
    tryAll(state, twcGost15RestoreState, [&] { encrypt(context, 40); });
    tryAll(mac, twcGost15MACRestoreState,
           [&] { twcGost15MACSimple(context.get(), key, in.data(), 40); });
    // A block has 16 bytes, so 17 can never be waiting.
    state[16] = 17;  // bytes that wait for the rest of their block
    EXPECT_EQ(twcGost15RestoreState(context.get(), state.data(), state.size()),
              TWC_STATUS_BAD_ARGUMENT);
    mac[4] = 17;
    EXPECT_EQ(twcGost15MACRestoreState(context.get(), mac.data(), mac.size()),
              TWC_STATUS_BAD_ARGUMENT);
}

// Each field is possible by itself, but no message comes to such a state.
TEST_F(Gost15Refusals, ContradictorySavedStates) {
    Context context(16, TWC_MODE_CTR);
    const auto finish = [&](std::uint32_t mode, std::uint8_t iv_length) {
        // Builds the state by hand from the fixed parts and an IV of zeros. The longest is 74
        // bytes, so its length fits the one byte set below.
        Bytes state(16 + 42 + iv_length);
        state[0] = static_cast<std::uint8_t>(state.size());
        std::memcpy(&state[8], &mode, 4);
        state[12] = 2;  // an encryption in pieces
        state[16] = 5;  // bytes wait for the rest of their block
        state[33] = iv_length;
        // Restoring looks at the fields one by one and accepts the state, so it is left to the
        // final call to notice that they do not belong together.
        EXPECT_EQ(twcGost15RestoreState(context.get(), state.data(), state.size()), TWC_STATUS_OK);
        // Enough room for a block, so that none of the refusals can be about the size.
        size = 16;
        return twcGost15EncryptFinal(context.get(), key, out.data(), &size);
    };
    // The same answers as for a new context: no IV, a counter IV of fewer than 8 bytes, and no
    // section size.
    EXPECT_EQ(finish(TWC_MODE_OFB, 0), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(finish(TWC_MODE_CTR, 3), TWC_STATUS_LENGTH_MISMATCH);
    EXPECT_EQ(finish(TWC_MODE_CTR_ACPKM, 16), TWC_STATUS_SHORT_INPUT);

    Context authenticated(16, TWC_MODE_OMAC_ACPKM);
    EXPECT_EQ(twcGost15SetParametersACPKM(authenticated.get(), 32, 96), TWC_STATUS_OK);
    Bytes mac(2 * 16 + 53);
    size = mac.size();
    // Saved before any data was processed, so the state is valid and has not used a key yet.
    EXPECT_EQ(twcGost15MACSaveState(authenticated.get(), mac.data(), &size), TWC_STATUS_OK);
    mac[77] = 1;  // a block left under a key that was never taken
    // Here the contradiction is already refused when the state is restored, not when it is used.
    EXPECT_EQ(twcGost15MACRestoreState(context.get(), mac.data(), mac.size()),
              TWC_STATUS_BAD_ARGUMENT);
}

TEST(Gost15, SelfTestPasses) {
    EXPECT_EQ(twc::gost15_self_test(), TWC_STATUS_OK);
}

}  // namespace
