/*
 * Checks MGM authenticated encryption against published vectors, in one call and in pieces cut at
 * every place, and then checks what it refuses. Message owns a context that already has its nonce
 * and can carry its state into a fresh one between pieces, so the piecewise test also covers
 * saving and restoring. The calls have a fixed order: the expected tag when decrypting, associated
 * data, text, then the final call, after which the context must be initialised again. Decryption
 * in pieces gives out plaintext in that final call alone, and only under the right tag.
 */
#include <memory>

#include "gostcrypt/crypto/aead/galois.h"
#include "gostcrypt/lib/selftest.h"
#include "testbed/vectors.h"

using namespace vectors;

namespace {

/// A context for the message of a vector.
class Message {
public:
    // make() reads nonce, so nonce has to be declared before context: members are initialised in
    // the order of their declaration, not of this list.
    explicit Message(const Vector& vector) : nonce(field(vector, "nonce")), context(make()) {}
    twcAEADCtx_t* get() const { return context.get(); }

    /// It goes on in another context.
    void move() {
        // A null buffer asks for the size alone; the second call then fills a vector of exactly
        // that size.
        std::uint64_t size = 0;
        EXPECT_EQ(twcAEADSaveState(get(), nullptr, &size), TWC_STATUS_OK);
        Bytes state(size);
        EXPECT_EQ(twcAEADSaveState(get(), state.data(), &size), TWC_STATUS_OK);
        // The assignment frees the old context, so the state must already be in the vector. The
        // new context has been given nothing but its nonce when the state is restored into it.
        context = make();
        EXPECT_EQ(twcAEADRestoreState(get(), state.data(), size), TWC_STATUS_OK);
    }

private:
    using Owner = std::unique_ptr<twcAEADCtx_t, decltype(&twcAEADCtxFree)>;
    Owner make() const {
        twcAEADCtx_t* made = nullptr;
        EXPECT_EQ(twcAEADCtxAllocInitialized(&made, 1, nonce.size()), TWC_STATUS_OK);
        EXPECT_EQ(twcAEADSetNonce(made, nonce.data()), TWC_STATUS_OK);
        return {made, twcAEADCtxFree};
    }
    Bytes nonce;
    Owner context;
};

/// Calls `use`(part, its length) for what lies before the split and for what follows; never with
/// nothing.
void inPieces(const Bytes& data, std::size_t split, auto use) {
    // A split beyond the end gives one whole piece. With 41 bytes and a split of 50, the first
    // call gets all 41 and the second is left out, so one split can serve associated data and text
    // of different lengths.
    split = std::min(split, data.size());
    if (split) use(data.data(), split);
    if (split < data.size()) use(data.data() + split, data.size() - split);
}

TEST(Mgm, PublishedMessagesInOneCall) {
    for (auto vector : load("mgm")) {
        SCOPED_TRACE(vector.dump());
        const Bytes associated = field(vector, "aad"), plain = field(vector, "plaintext");
        Bytes tag = field(vector, "tag");
        Key key(field(vector, "key"));
        for (const char* first : {"0", "8"}) {  // the nonce's first bit is ignored
            auto nonce = vector["nonce"].get<std::string>();
            // Taking the digit modulo 8 clears its top bit, and adding 0 or 8 sets it as wanted: a
            // first digit of 9 becomes 1 in the first round and 9 in the second. Both rounds must
            // give the same ciphertext and tag.
            vector["nonce"] = nonce.replace(
                0, 1, 1, "0123456789abcdef"[kvr::hexDigit(nonce[0]) % 8 + kvr::hexDigit(*first)]);
            Message message(vector);
            // The text is encrypted in place, with one buffer as input and output.
            Bytes text = plain, actual(tag.size());
            EXPECT_EQ(twcAEADEncryptSimple(message.get(), key, text.data(), text.data(),
                                           text.size(), associated.data(), associated.size()),
                      TWC_STATUS_OK);
            EXPECT_EQ(twcAEADImitGetValue(message.get(), actual.data(), actual.size()),
                      TWC_STATUS_OK);
            EXPECT_EQ(hex(text), hex(field(vector, "ciphertext")));
            EXPECT_EQ(hex(actual), hex(tag));
        }
        const Bytes cipher = field(vector, "ciphertext");
        // The loop value is also the status expected from decryption: 1 with the damaged tag, then
        // 0 when the second flip has repaired it.
        for (const int wrong : {1, 0}) {
            Message message(vector);
            Bytes text(cipher.size(), 0xEE);
            tag[3] ^= 1;  // wrong, then right again
            EXPECT_EQ(twcAEADImitSetValue(message.get(), tag.data(), tag.size()), TWC_STATUS_OK);
            EXPECT_EQ(twcAEADDecryptSimple(message.get(), key, cipher.data(), text.data(),
                                           text.size(), associated.data(), associated.size()),
                      wrong);
            // With the wrong tag the output buffer must keep its filling, so no plaintext gets out
            // even in one call.
            EXPECT_EQ(text, wrong ? Bytes(cipher.size(), 0xEE) : plain);
        }
    }
}

TEST(Mgm, PublishedMessagesAtEverySplit) {
    for (const auto& vector : load("mgm")) {
        SCOPED_TRACE(vector.dump());
        const Bytes associated = field(vector, "aad"), plain = field(vector, "plaintext"),
                    cipher = field(vector, "ciphertext"), tag = field(vector, "tag");
        Key key(field(vector, "key"));
        // The limit is the longer of the two inputs, so each is cut at every place. Splits of 0
        // and of the full length both give a single piece.
        for (std::size_t split = 0; split <= std::max(associated.size(), plain.size()); ++split) {
            Message encrypted(vector), decrypted(vector);
            EXPECT_EQ(twcAEADImitSetValue(decrypted.get(), tag.data(), tag.size()), TWC_STATUS_OK);
            // Makes the callback for one type of data. The type is captured by value because this
            // outer call has returned by the time inPieces uses the callback.
            const auto decrypt = [&](std::uint32_t type) {
                return [&, type](const auto* data, std::size_t length) {
                    ASSERT_EQ(twcAEADDecryptUpdate(decrypted.get(), key, data, length, type),
                              TWC_STATUS_OK);
                    decrypted.move();
                };
            };
            inPieces(associated, split, [&](const auto* data, std::size_t length) {
                ASSERT_EQ(twcAEADEncryptUpdate(encrypted.get(), key, data, length,
                                               TWC_AEAD_ASSOCIATED, nullptr, nullptr),
                          TWC_STATUS_OK);
                encrypted.move();
            });
            // The spare byte keeps &out[written] a valid element when everything has been written
            // already or the plaintext is empty. It is removed before the comparison.
            Bytes out(plain.size() + 1), actual(tag.size());
            std::uint64_t written = 0, size = 0;
            inPieces(plain, split, [&](const auto* data, std::size_t length) {
                const auto encrypt = [&](std::uint8_t* to) {
                    return twcAEADEncryptUpdate(encrypted.get(), key, data, length, TWC_AEAD_TEXT,
                                                to, &size);
                };
                // The call with a null output only reports the size and must not take the data in,
                // or the same piece would be encrypted twice.
                ASSERT_EQ(encrypt(nullptr), TWC_STATUS_OK);
                ASSERT_EQ(encrypt(&out[written]), TWC_STATUS_OK);
                written += size;
                encrypted.move();
            });
            // What the updates held back comes out here. Its size is asked for first, and together
            // with the bytes already written it must make up the whole plaintext.
            ASSERT_EQ(twcAEADEncryptFinal(encrypted.get(), key, nullptr, &size, nullptr, 0),
                      TWC_STATUS_OK);
            ASSERT_EQ(written + size, plain.size());
            ASSERT_EQ(twcAEADEncryptFinal(encrypted.get(), key, &out[written], &size, actual.data(),
                                          actual.size()),
                      TWC_STATUS_OK);
            out.pop_back();
            ASSERT_EQ(hex(out), hex(cipher)) << split;
            ASSERT_EQ(hex(actual), hex(tag)) << split;

            inPieces(associated, split, decrypt(TWC_AEAD_ASSOCIATED));
            inPieces(cipher, split, decrypt(TWC_AEAD_TEXT));
            // The updates gave out no plaintext, so the size reported here is that of the whole
            // message, not of a remainder.
            ASSERT_EQ(twcAEADDecryptFinal(decrypted.get(), key, nullptr, &size), TWC_STATUS_OK);
            ASSERT_EQ(size, plain.size());
            // The extra byte keeps data() from being null for an empty message, which would read
            // as another question for the size.
            out.assign(size + 1, 0);
            ASSERT_EQ(twcAEADDecryptFinal(decrypted.get(), key, out.data(), &size), TWC_STATUS_OK);
            out.pop_back();
            ASSERT_EQ(hex(out), hex(plain)) << split;
        }
    }
}

TEST(Mgm, BothWaysToMultiplyAgree) {
    if (!twc::galois::hasClmul()) GTEST_SKIP() << "this processor has only one";
    Bytes a(160), b(160);
    // Shifts bind tighter than the exclusive or, and the results are cut to a byte: for i = 5, a
    // gets 185 ^ 1 = 184 and b gets 0xFF ^ 199 = 56.
    for (std::size_t i = 0; i < a.size(); ++i) a[i] = i * 37 ^ i >> 2, b[i] = 0xFF ^ i * 91;
    // The 160 bytes hold 20 blocks of 8 or 10 of 16; every count from none up to that is tried.
    for (const std::size_t length : {8, 16})
        for (std::size_t blocks = 0; blocks <= a.size() / length; ++blocks) {
            // Both sums start from the same nonzero bytes, so a way that overwrote them instead of
            // adding to them would stand out.
            Bytes one(length, 0xA5), other(length, 0xA5);
            twc::galois::addProductsBitByBit(length, one.data(), a.data(), b.data(), blocks);
            twc::galois::addProductsWithClmul(length, other.data(), a.data(), b.data(), blocks);
            ASSERT_EQ(hex(one), hex(other)) << length << " " << blocks;
        }
}

// One context, key and pair of buffers for calls that mostly fail. The member size goes in as the
// room in out and comes back as the bytes written, so a test must set it again before a call that
// needs more room.
class MgmRefusals : public testing::Test {
protected:
    twcStatus_t encrypt(std::uint32_t type, std::size_t length) {
        return twcAEADEncryptUpdate(message.get(), key, in.data(), length, type, out.data(), &size);
    }
    twcStatus_t decrypt(std::uint32_t type, std::size_t length) {
        return twcAEADDecryptUpdate(message.get(), key, in.data(), length, type);
    }
    twcStatus_t finishDecryption() {
        return twcAEADDecryptFinal(message.get(), key, out.data(), &size);
    }

    // Declared first because message and key are built from it.
    const Vector vector = load("mgm")[0];
    Message message{vector};
    Key key{field(vector, "key")};
    const Bytes in = Bytes(64, 1);
    Bytes out = Bytes(64, 0xEE);
    std::uint64_t size = 64;
};

// The calls build on each other: a refused one must leave the message as it was, so that the next
// can go on with it.
TEST_F(MgmRefusals, PiecesComeInOrderAndUnderOneNonce) {
    EXPECT_EQ(twcAEADEncryptFinal(message.get(), key, out.data(), &size, out.data(), 16),
              TWC_STATUS_BAD_FORMAT);
    EXPECT_EQ(finishDecryption(), TWC_STATUS_BAD_FORMAT);
    EXPECT_EQ(encrypt(3, 5), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(encrypt(TWC_AEAD_TEXT, 0), TWC_STATUS_BAD_ARGUMENT);
    // Five bytes do not fill a block of 16, so they are held back and out stays untouched.
    EXPECT_EQ(encrypt(TWC_AEAD_TEXT, 5), TWC_STATUS_OK);
    EXPECT_EQ(out[0], 0xEE);
    EXPECT_EQ(encrypt(TWC_AEAD_ASSOCIATED, 5), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(decrypt(TWC_AEAD_TEXT, 5), TWC_STATUS_BAD_ARGUMENT);
    // The 5 bytes held back and 20 new ones make 25, which is one full block and 9 bytes over.
    // Room for 15 is too little, and the refusal must not take the 20 bytes in, since they are
    // passed again.
    size = 15;
    EXPECT_EQ(encrypt(TWC_AEAD_TEXT, 20), TWC_STATUS_NO_MEMORY);
    size = 16;
    EXPECT_EQ(encrypt(TWC_AEAD_TEXT, 20), TWC_STATUS_OK);
    EXPECT_EQ(out[16], 0xEE);
    // A tag of 17 bytes is longer than a block. The refusal does not end the message, as the same
    // call with 16 succeeds.
    EXPECT_EQ(twcAEADEncryptFinal(message.get(), key, out.data(), &size, out.data() + 16, 17),
              TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(twcAEADEncryptFinal(message.get(), key, out.data(), &size, out.data() + 16, 16),
              TWC_STATUS_OK);

    const auto whole = [&] {
        return twcAEADEncryptSimple(message.get(), key, in.data(), out.data(), 16, nullptr, 0);
    };
    EXPECT_EQ(whole(), TWC_STATUS_BAD_ARGUMENT) << "the nonce is used up";
    // Initialising opens the context for a new message; a nonce need not be set again before the
    // next call here.
    EXPECT_EQ(twcAEADCtxInit(message.get(), 1), TWC_STATUS_OK);
    EXPECT_EQ(whole(), TWC_STATUS_OK);
    EXPECT_EQ(twcAEADCtxInit(message.get(), 2), TWC_STATUS_BAD_ARGUMENT);
}

TEST_F(MgmRefusals, NoPlaintextWithoutTheRightTag) {
    EXPECT_EQ(twcAEADImitSetValue(message.get(), in.data(), 0), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(twcAEADImitSetValue(message.get(), in.data(), 17), TWC_STATUS_BAD_ARGUMENT);
    // First no tag is set at all, then one that does not match. Both must end the same way.
    for (const bool announced : {false, true}) {
        EXPECT_EQ(twcAEADCtxInit(message.get(), 1), TWC_STATUS_OK);
        if (announced) {
            EXPECT_EQ(twcAEADImitSetValue(message.get(), in.data(), 16), TWC_STATUS_OK);
        }
        EXPECT_EQ(decrypt(TWC_AEAD_TEXT, 20), TWC_STATUS_OK);
        EXPECT_EQ(finishDecryption(), TWC_STATUS_FAILED);
        // The failed check has ended the message, so a second try finds nothing to finish.
        EXPECT_EQ(finishDecryption(), TWC_STATUS_BAD_FORMAT);
    }
    EXPECT_EQ(out, Bytes(64, 0xEE));
}

TEST_F(MgmRefusals, DamagedSavedStates) {
    EXPECT_EQ(twcAEADImitSetValue(message.get(), in.data(), 16), TWC_STATUS_OK);
    EXPECT_EQ(decrypt(TWC_AEAD_TEXT, 20), TWC_STATUS_OK);
    EXPECT_EQ(twcAEADSaveState(message.get(), nullptr, &size), TWC_STATUS_OK);
    EXPECT_EQ(size, 6u * 16 + 33 + 1 + 16 + 8 + 20);
    Bytes state(size);
    EXPECT_EQ(twcAEADSaveState(message.get(), state.data(), &size), TWC_STATUS_OK);
    // Each shortened state, from 1 to 173 of its 174 bytes, gets a buffer of its own length, so
    // that reading past the cut would leave the allocation.
    for (std::size_t cut = 1; cut < state.size(); ++cut)
        EXPECT_EQ(twcAEADRestoreState(message.get(),
                                      Bytes(state.begin(), state.begin() + cut).data(), cut),
                  TWC_STATUS_LENGTH_MISMATCH);
    // Flips each of the 1392 bits in turn. A damaged state may be refused at once or accepted, but
    // an accepted one must not lead to a successful decryption.
    for (std::size_t bit = 0; bit < 8 * state.size(); ++bit) {
        Bytes damaged = state;
        damaged[bit / 8] ^= 1 << bit % 8;
        if (twcAEADRestoreState(message.get(), damaged.data(), damaged.size())) continue;
        // The result is left unchecked because an accepted state may still refuse more text. If it
        // takes it, 20 + 30 = 50 bytes fit into the 64 of out.
        decrypt(TWC_AEAD_TEXT, 30);
        size = out.size();
        EXPECT_NE(finishDecryption(), TWC_STATUS_OK);
    }
}

TEST(Mgm, SelfTestPasses) {
    EXPECT_EQ(twc::aead_self_test(), TWC_STATUS_OK);
}

}  // namespace
