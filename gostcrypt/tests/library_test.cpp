/*
 * Checks the wiping of memory and the starting and stopping of the library, alone and from many
 * threads. The state is global to the process, so the order of the tests matters: they expect a
 * stopped library at the start and leave it stopped at the end. twcInit and twcCleanup work
 * without counting, while twcAcquire and twcRelease count their holders.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <thread>

#include "testbed/vectors.h"

using vectors::Bytes;

namespace {

// Random filling leaves some bytes at 0xEE by chance, about one in 256. The limit is one in 16:
// fewer than 20 of 333 bytes, or 256 of 4096.
bool overwritten(const Bytes& secret) {
    return std::ranges::count(secret, 0xEE) < static_cast<std::ptrdiff_t>(secret.size() / 16);
}

// First in this file, because the process has not started the library yet.
TEST(Wiping, OverwritesAtAnyTime) {
    Bytes secret(333, 0xEE);
    EXPECT_EQ(twc_memreset_s(secret.data(), secret.size()), 0);
    EXPECT_TRUE(overwritten(secret));
    // Wiping must not leave plain zeros, even before the library has started.
    EXPECT_NE(secret, Bytes(333, 0));

    twcInit();
    secret.assign(333, 0xEE);
    EXPECT_EQ(twc_memreset_s(secret.data(), secret.size()), 0);
    EXPECT_TRUE(overwritten(secret));
    EXPECT_NE(secret, Bytes(333, 0));
    twcCleanup();
    secret.assign(333, 0xEE);
    EXPECT_EQ(twc_memreset_s(secret.data(), secret.size()), 0);
    EXPECT_TRUE(overwritten(secret));

    Bytes few{1, 2, 3, 4};
    // A length of zero succeeds and does nothing. Lengths above SIZE_MAX / 2, null pointers and a
    // count beyond the buffer size are refused, and few has to stay as it was.
    EXPECT_EQ(twc_memreset_s(few.data(), 0), 0);
    EXPECT_EQ(twc_memreset_s(few.data(), SIZE_MAX / 2 + 1), -1);
    EXPECT_EQ(twc_memreset_s(nullptr, 10), -1);
    EXPECT_EQ(twc_memset_s(few.data(), 4, 0, 5), -1);
    EXPECT_EQ(twc_memset_s(nullptr, 4, 0, 4), -1);
    EXPECT_EQ(few, (Bytes{1, 2, 3, 4}));
    EXPECT_EQ(twc_memset_s(few.data(), 4, 0xAA, 3), 0);
    EXPECT_EQ(few, (Bytes{0xAA, 0xAA, 0xAA, 4}));
}

TEST(Library, StartsOnceAndStopsWithOneCleanup) {
    EXPECT_EQ(twcStatus(), TWC_STATUS_NOT_INITIALISED);
    twcCleanup();
    EXPECT_EQ(twcInit(), TWC_STATUS_OK);
    // A second start succeeds but isn't counted, so a single cleanup stops the library.
    EXPECT_EQ(twcInit(), TWC_STATUS_OK);
    EXPECT_EQ(twcStatus(), TWC_STATUS_OK);
    twcCleanup();
    EXPECT_EQ(twcStatus(), TWC_STATUS_NOT_INITIALISED);
    // 65792 = 1 * 65536 + 1 * 256 + 0, which is version 1.1.0.
    EXPECT_EQ(twcGetVersion(), 65792u);
    EXPECT_STREQ(twcGetVersionStr(), "1.1.0");
}

TEST(Library, TheLastHolderStopsIt) {
    ASSERT_EQ(twcAcquire(), TWC_STATUS_OK);
    ASSERT_EQ(twcAcquire(), TWC_STATUS_OK);
    const random_seed_t seed{};
    // Seeding makes the generator ready, so that its readiness shows whether a release has stopped
    // it. The first release must leave it alone, and the second takes it down.
    ASSERT_EQ(random_set_custom_seed(nullptr, &seed, nullptr), TWC_STATUS_OK);
    twcRelease();
    EXPECT_EQ(random_get_ready_percent(nullptr), 100)
        << "another library's stop took the generator";
    twcRelease();
    EXPECT_EQ(twcStatus(), TWC_STATUS_NOT_INITIALISED);
    EXPECT_EQ(random_get_ready_percent(nullptr), 0);
    // One release too many has to do no harm; the start right below still has to work.
    twcRelease();

    // Holders leave alone what twcInit started.
    ASSERT_EQ(twcAcquire(), TWC_STATUS_OK);
    ASSERT_EQ(twcInit(), TWC_STATUS_OK);
    twcRelease();
    EXPECT_EQ(twcStatus(), TWC_STATUS_OK);
    twcCleanup();
    EXPECT_EQ(twcStatus(), TWC_STATUS_NOT_INITIALISED);
}

TEST(Library, PassesItsSelfTests) {
    // The self-tests need a started library, whereas twcInitRunTests starts it and runs them in
    // one call.
    EXPECT_EQ(twcTest(), TWC_STATUS_NOT_INITIALISED);
    EXPECT_EQ(twcInitRunTests(), TWC_STATUS_OK);
    EXPECT_EQ(twcStatus(), TWC_STATUS_OK);
    EXPECT_EQ(twcTest(), TWC_STATUS_OK);
    twcCleanup();
}

/// Wipes sixteen megabytes from eight threads; returns how many wipes failed.
int wipeFromManyThreads(const std::function<void()>& meanwhile) {
    // The threads use these counters by reference, so they have to end before the function
    // returns.
    std::atomic<int> failures = 0, running = 8;
    std::vector<std::jthread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&] {
            for (int round = 0; round < 512; ++round) {
                Bytes secret(4096, 0xEE);
                failures += twc_memreset_s(secret.data(), secret.size()) || !overwritten(secret);
            }
            // Comes after the last wipe, so once running reaches 0 all failures are counted.
            --running;
        });
    while (running) meanwhile();
    // Destroying a jthread joins it.
    threads.clear();
    return failures;
}

TEST(Wiping, FromManyThreadsAcrossAReseedingAndRestarts) {
    twcInit();
    const auto pause = [] { std::this_thread::sleep_for(std::chrono::milliseconds(1)); };
    EXPECT_EQ(wipeFromManyThreads(pause), 0) << "the generator reseeds itself after ten megabytes";
    // Stops and restarts the library while the threads are wiping. No wipe may fail, not even one
    // that falls between the cleanup and the next start.
    EXPECT_EQ(wipeFromManyThreads([&] {
                  twcCleanup();
                  EXPECT_EQ(twcInit(), TWC_STATUS_OK);
                  pause();
              }),
              0);
    twcCleanup();
}

}  // namespace
