/*
 * Compares the speed of one operation in up to three implementations. start() has to run before
 * measure(), as it ties the thread to one core and readies libgcrypt. measure() first estimates
 * how many calls fill a time slice, then times the peers in turns and takes medians.
 */
#include "testbed/peers/peers.h"

#include <gcrypt.h>
#include <sched.h>

#include <algorithm>
#include <chrono>

namespace bench {
namespace {

using Seconds = std::chrono::duration<double>;

double run(const std::function<void()>& call, int times) {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < times; ++i) call();
    return Seconds(std::chrono::steady_clock::now() - start).count() / times;
}

}  // namespace

std::array<double, 3> measure(const Row& row) {
    constexpr int rounds = 21;
    constexpr double slice = 0.002;
    const std::function<void()>* calls[] = {&row.ours, &row.engine, &row.gcrypt};
    std::array<double, 3> medians{};
    std::array<std::vector<double>, 3> times;
    std::array<int, 3> repeats{};
    // Three trial calls set the count: at 10 µs a call, about 200 fill the 2 ms slice. The lower
    // bound avoids a division by zero and keeps the count within an int.
    for (int i = 0; i < 3; ++i)
        if (*calls[i]) repeats[i] = static_cast<int>(slice / std::max(run(*calls[i], 3), 1e-8)) + 1;
    for (int round = 0; round < rounds; ++round)
        for (int i = 0; i < 3; ++i)
            if (*calls[i]) times[i].push_back(run(*calls[i], repeats[i]));
    for (int i = 0; i < 3; ++i) {
        if (times[i].empty()) continue;
        // Only the middle of the 21 times, index 10, has to be in its sorted place.
        std::ranges::nth_element(times[i], times[i].begin() + rounds / 2);
        medians[i] = times[i][rounds / 2];
    }
    return medians;
}

void start() {
    // One core for the whole run.
    cpu_set_t core;
    CPU_ZERO(&core);
    CPU_SET(sched_getcpu(), &core);
    sched_setaffinity(0, sizeof core, &core);
    gcry_check_version(nullptr);
    gcry_control(GCRYCTL_INITIALIZATION_FINISHED, 0);
}

ENGINE* gostEngine() {
    // A static local is initialised once, even if several threads ask, so the engine is loaded a
    // single time.
    static ENGINE* const engine = [] {
        ENGINE_load_builtin_engines();
        ENGINE* found = ENGINE_by_id("gost");
        must(found && ENGINE_init(found) && ENGINE_set_default(found, ENGINE_METHOD_ALL));
        return found;
    }();
    return engine;
}

}  // namespace bench
