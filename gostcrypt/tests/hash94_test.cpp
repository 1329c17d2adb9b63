/*
 * Checks the GOST R 34.11-94 hash by published digests, by cutting messages into pieces, and by
 * saving and restoring its state. Four small helpers wrap the calls in their required order:
 * started() begins a context, updates follow, saved() may take a snapshot in between, and finish()
 * ends it. The later tests edit the 131 bytes of a saved state directly and so fix its layout: the
 * sum at 66 to 97, the buffered bytes at 98 to 129, and their count at 130.
 */
#include <map>

#include "gostcrypt/lib/selftest.h"
#include "testbed/vectors.h"

using namespace vectors;

namespace {

using Context = twcGostHash94Ctx_t;

Context started(twcSbox_t sbox) {
    Context context;
    EXPECT_EQ(twcGostHash94Init(&context, sbox, nullptr), TWC_STATUS_OK);
    return context;
}

Bytes finish(Context& context) {
    Bytes digest(32);
    EXPECT_EQ(twcGostHash94Finalize(&context, digest.data()), TWC_STATUS_OK);
    return digest;
}

// Asks twice: with a null buffer the call only reports the size, and the second call fills a
// buffer of that size. The context is const and can go on afterwards.
Bytes saved(const Context& context) {
    std::uint64_t size = 0;
    EXPECT_EQ(twcGostHash94SaveState(&context, nullptr, &size), TWC_STATUS_OK);
    Bytes state(size);
    EXPECT_EQ(twcGostHash94SaveState(&context, state.data(), &size), TWC_STATUS_OK);
    return state;
}

// Hashes only the first length bytes of the message, so one buffer can serve for many lengths.
Bytes digest(const Bytes& message, std::size_t length, twcSbox_t sbox = 0) {
    Context context = started(sbox);
    EXPECT_EQ(twcGostHash94Update(&context, message.data(), length), TWC_STATUS_OK);
    return finish(context);
}

TEST(Hash94, PublishedDigests) {
    EXPECT_EQ(twc::hash94_self_test(), TWC_STATUS_OK);
    const std::map<std::string, twcSbox_t> sboxes = {
        {"id-GostR3411-94-TestParamSet", TWC_SBOX_GOSTR3411_94_TEST},
        {"id-GostR3411-94-CryptoProParamSet", TWC_SBOX_GOSTR3411_94_CRYPTOPRO}};
    for (const auto& vector : load("gosthash94")) {
        SCOPED_TRACE(vector["source"]);
        const Bytes message = field(vector, "message");
        EXPECT_EQ(hex(digest(message, message.size(), sboxes.at(vector["sbox"]))),
                  hex(field(vector, "digest")));
    }
}

// The digest of the digests of 0 to 100 bytes "a", as libgcrypt computes them.
TEST(Hash94, EveryLengthAroundTheBlocks) {
    const Bytes message(100, 'a');
    Context all = started(0);
    // 101 digests feed the outer hash, so one constant covers the empty message, partial blocks
    // and the full blocks at 32, 64 and 96 bytes.
    for (std::size_t length = 0; length <= message.size(); ++length)
        twcGostHash94Update(&all, digest(message, length).data(), 32);
    EXPECT_EQ(hex(finish(all)), "d739208562e40a355be6ebf608b3d28d4a61d878bf51f93a282f950129a239e1");
}

TEST(Hash94, PiecesAndSavedStatesContinueTheMessage) {
    Bytes message(100);
    for (std::size_t i = 0; i < message.size(); ++i) message[i] = static_cast<std::uint8_t>(i * 7);
    for (const auto sbox : {TWC_SBOX_GOSTR3411_94_TEST, TWC_SBOX_GOSTR3411_94_CRYPTOPRO}) {
        const Bytes whole = digest(message, message.size(), sbox);
        for (std::size_t split = 0; split <= message.size(); ++split) {
            // The second context is never started, only restored, so all it needs must be in the
            // saved bytes. The first goes on after the snapshot, which shows that saving does not
            // disturb it.
            Context first = started(sbox), second;
            twcGostHash94Update(&first, message.data(), split);
            const Bytes state = saved(first);
            ASSERT_EQ(state.size(), 131u);
            ASSERT_EQ(twcGostHash94RestoreState(&second, state.data(), state.size()),
                      TWC_STATUS_OK);
            for (Context* context : {&first, &second}) {
                twcGostHash94Update(context, message.data() + split, message.size() - split);
                ASSERT_EQ(finish(*context), whole) << split;
            }
        }
    }
}

TEST(Hash94, StartValueBeginsTheSum) {
    const Bytes start(32, 5);
    Context context;
    ASSERT_EQ(twcGostHash94Init(&context, 0, start.data()), TWC_STATUS_OK);
    const Bytes state = saved(context);
    // The start value lies in the sum before any data has been hashed.
    EXPECT_EQ(Bytes(state.begin() + 66, state.begin() + 98), start);
}

TEST(Hash94, FullBufferInASavedStateIsABlock) {
    const Bytes message(32, 'b');
    Context context = started(0);
    Bytes state = saved(context);
    std::copy(message.begin(), message.end(), state.begin() + 98);
    // A count of 32 is the greatest one accepted. The full buffer must then be treated as a
    // complete block, with the same digest as 32 bytes hashed in the usual way.
    state[130] = 32;
    ASSERT_EQ(twcGostHash94RestoreState(&context, state.data(), state.size()), TWC_STATUS_OK);
    EXPECT_EQ(finish(context), digest(message, 32));
}

TEST(Hash94, RefusesWhatItCannotDo) {
    const twcGost89Sbox_t unprepared{};
    Context context;
    EXPECT_EQ(twcGostHash94Init(&context, reinterpret_cast<twcSbox_t>(&unprepared), nullptr),
              TWC_STATUS_BAD_ARGUMENT);

    std::uint8_t out[131];
    std::uint64_t size = sizeof out;
    // Hashing can start with this S-box, but its state cannot be saved, unlike that of the two
    // sets used above.
    context = started(TWC_SBOX_CRYPTOPRO_A);
    EXPECT_EQ(twcGostHash94SaveState(&context, out, &size), TWC_STATUS_BAD_FORMAT);

    context = started(0);
    const Bytes good = saved(context);
    // Changes one byte of a good state, so each refusal can be traced to that byte alone.
    auto restore = [&](std::size_t at, std::uint8_t value) {
        Bytes state = good;
        state[at] = value;
        return twcGostHash94RestoreState(&context, state.data(), state.size());
    };
    EXPECT_EQ(restore(0, 2), TWC_STATUS_BAD_FORMAT);
    EXPECT_EQ(restore(1, 2), TWC_STATUS_BAD_FORMAT);
    EXPECT_EQ(restore(130, 33), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(twcGostHash94RestoreState(&context, good.data(), 130), TWC_STATUS_LENGTH_MISMATCH);
    EXPECT_EQ(twcGostHash94RestoreState(&context, nullptr, 131), TWC_STATUS_BAD_ARGUMENT);

    // Finishing still succeeds here, so the refused restores have left the context usable.
    const Bytes digest = finish(context);
    EXPECT_EQ(twcGostHash94Update(&context, "x", 1), TWC_STATUS_NOT_INITIALISED);
    // Finishing again returns the same digest, though updating and saving are now refused.
    EXPECT_EQ(finish(context), digest);
    EXPECT_EQ(twcGostHash94SaveState(&context, out, &size), TWC_STATUS_NOT_INITIALISED);
    // One byte too few is reported as a bad argument even on a finished context, so the size is
    // checked first.
    size = 130;
    EXPECT_EQ(twcGostHash94SaveState(&context, out, &size), TWC_STATUS_BAD_ARGUMENT);
}

}  // namespace
