/*
 * Tests the Streebog hash in both digest sizes against published values and against itself.
 * Contexts go through initialise, update and finalise, with `finish` and `saved` wrapping the last
 * step and the export of a state. Messages are cut at every position and continued from a restored
 * state, and the two compression routines are run side by side. The rest covers hand-edited states
 * and calls that must be refused, including those made after a message is finished.
 */
#include "gostcrypt/crypto/hash/streebog.h"
#include "gostcrypt/crypto/calls.h"
#include "gostcrypt/lib/selftest.h"
#include "testbed/vectors.h"

using namespace vectors;

namespace {

using Context = twcGostHash2012Ctx_t;

// `digest_size` is in bits, so 512 gives a buffer of 64 bytes. The context can be finished again
// and returns the same digest.
Bytes finish(Context& context) {
    Bytes digest(context.digest_size / 8);
    EXPECT_EQ(twcGostHash2012Finalize(&context, digest.data()), TWC_STATUS_OK);
    return digest;
}

// Asks twice: without a buffer the call only reports the size, and the second call fills exactly
// that many bytes.
Bytes saved(const Context& context) {
    std::uint64_t size = 0;
    EXPECT_EQ(twcGostHash2012SaveState(&context, nullptr, &size), TWC_STATUS_OK);
    Bytes state(size);
    EXPECT_EQ(twcGostHash2012SaveState(&context, state.data(), &size), TWC_STATUS_OK);
    return state;
}

TEST(Streebog, PublishedDigests) {
    EXPECT_EQ(twc::hash2012_self_test(), TWC_STATUS_OK);
    for (const auto& vector : load("streebog")) {
        SCOPED_TRACE(vector["source"]);
        const Bytes message = field(vector, "message");
        for (const auto& name : {"digest256", "digest512"}) {
            const Bytes expected = field(vector, name);
            // The length of the output selects the variant: 32 bytes for the 256-bit digest, 64
            // for the 512-bit one.
            Bytes digest(expected.size());
            ASSERT_EQ(
                twc::hash2012_message(message.data(), message.size(), digest.data(), digest.size()),
                TWC_STATUS_OK);
            EXPECT_EQ(hex(digest), hex(expected));
        }
    }
}

// The digest of the digests of 0 to 200 bytes "a", as OpenSSL's GOST engine computes them.
TEST(Streebog, EveryLengthAroundTheBlocks) {
    Context all;
    twcGostHash2012Init(&all, 512);
    const Bytes message(200, 'a');
    // Length 200 is included, so 201 digests of 64 bytes, 12864 bytes in all, go into `all`. The
    // lengths fall on both sides of the block ends at 64, 128 and 192.
    for (std::size_t length = 0; length <= message.size(); ++length) {
        std::uint8_t digest[64];
        twc::hash2012_message(message.data(), length, digest, sizeof digest);
        twcGostHash2012Update(&all, digest, sizeof digest);
    }
    EXPECT_EQ(hex(finish(all)),
              "6921dc33e6998a1bb1a6004ef2292ea442640bd269dda28a6dbbfcad49c8373f"
              "cb4193059e00eb538d89093db387a7a671b74a3fe2e3734e08c2f3b67961a897");
}

TEST(Streebog, VectorsAgreeWithTables) {
    // The vector routine uses instructions that other processors would fault on.
    if (!twc::processor::hasAvx512WithGfni()) GTEST_SKIP() << "this processor has none";
    std::array<std::uint8_t, 64> h{}, n{}, m{};
    for (int i = 0; i < 1000; ++i) {
        auto other = h;
        twc::streebog::compressWithTables(h.data(), n.data(), m.data());
        twc::streebog::compressWithVectors(other.data(), n.data(), m.data());
        ASSERT_EQ(hex(h), hex(other)) << i;
        // Feeds each result into the next round: the old `m` becomes `n`, and the new `h` becomes
        // `m`. The inputs thus vary from round to round yet are the same on every run.
        n = std::exchange(m, h);
    }
}

TEST(Streebog, PiecesAndSavedStatesContinueTheMessage) {
    Bytes message(200);
    // Wraps modulo 256, so byte 37 is 259 - 256 = 3. As 7 is odd, all 200 bytes differ, and a
    // misplaced piece changes the message.
    for (std::size_t i = 0; i < message.size(); ++i) message[i] = static_cast<std::uint8_t>(i * 7);
    for (const std::uint32_t size : {256, 512}) {
        Bytes whole(size / 8);
        twc::hash2012_message(message.data(), message.size(), whole.data(), whole.size());
        // Both ends count: at 0 the first piece is empty, at 200 the second.
        for (std::size_t split = 0; split <= message.size(); ++split) {
            Context first, second;
            twcGostHash2012Init(&first, size);
            twcGostHash2012Update(&first, message.data(), split);
            const Bytes state = saved(first);
            ASSERT_EQ(state.size(), 259u);
            ASSERT_EQ(twcGostHash2012RestoreState(&second, state.data(), state.size()),
                      TWC_STATUS_OK);
            // `first` shows that saving does not disturb a context, `second` that a restored one
            // needs no initialising.
            for (Context* context : {&first, &second}) {
                twcGostHash2012Update(context, message.data() + split, message.size() - split);
                ASSERT_EQ(finish(*context), whole) << split;
            }
        }
    }
}

TEST(Streebog, FullBufferInASavedStateIsABlock) {
    const Bytes message(64, 'b');
    Context context;
    twcGostHash2012Init(&context, 512);
    Bytes state = saved(context);
    // The buffer takes bytes 193 to 256 of the state, and byte 257 tells how many of them are
    // filled. A count of 64 must give the same digest as hashing those 64 bytes.
    std::copy(message.begin(), message.end(), state.begin() + 193);
    state[257] = 64;
    ASSERT_EQ(twcGostHash2012RestoreState(&context, state.data(), state.size()), TWC_STATUS_OK);
    Bytes expected(64);
    twc::hash2012_message(message.data(), message.size(), expected.data(), expected.size());
    EXPECT_EQ(finish(context), expected);
}

TEST(Streebog, RefusesWhatItCannotDo) {
    Context context;
    EXPECT_EQ(twcGostHash2012Init(&context, 384), TWC_STATUS_BAD_ARGUMENT);
    ASSERT_EQ(twcGostHash2012Init(&context, TWC_HASH_2012_256), TWC_STATUS_OK);

    const Bytes good = saved(context);
    // Spoils one byte of a good state at a time, so each refusal has a single cause.
    auto restore = [&](std::size_t at, std::uint8_t value) {
        Bytes state = good;
        state[at] = value;
        return twcGostHash2012RestoreState(&context, state.data(), state.size());
    };
    EXPECT_EQ(restore(0, 2), TWC_STATUS_BAD_FORMAT);
    // The buffer holds 64 bytes, so 65 is the first count that cannot be true.
    EXPECT_EQ(restore(257, 65), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(twcGostHash2012RestoreState(&context, good.data(), 258), TWC_STATUS_LENGTH_MISMATCH);
    EXPECT_EQ(twcGostHash2012RestoreState(&context, nullptr, 259), TWC_STATUS_BAD_ARGUMENT);

    // The refused restores must have left the context usable, since `finish` expects success.
    const Bytes digest = finish(context);
    EXPECT_EQ(twcGostHash2012Update(&context, "x", 1), TWC_STATUS_NOT_INITIALISED);
    EXPECT_EQ(finish(context), digest);
    std::uint8_t out[259];
    // The size has to match exactly, so even a larger buffer is refused. This is checked before
    // the finished state, hence the different status for 259.
    std::uint64_t size = 260;
    EXPECT_EQ(twcGostHash2012SaveState(&context, out, &size), TWC_STATUS_BAD_ARGUMENT);
    size = 259;  // nothing could go on from a finished message
    EXPECT_EQ(twcGostHash2012SaveState(&context, out, &size), TWC_STATUS_NOT_INITIALISED);
}

}  // namespace
