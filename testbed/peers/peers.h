// Speeds beside those of the OpenSSL GOST engine and libgcrypt. For the table of ./dev bench gost,
// each gost_*.cpp adds the rows of its own operations.
#pragma once

#include <openssl/engine.h>

#include <array>
#include <cstddef>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <string>
#include <vector>

namespace bench {

/// One operation. The calls do the same work; an empty one means that this peer cannot do it.
struct Row {
    std::string name;
    std::size_t size;  // bytes in a call; 0: the table shows the time of a call, not the throughput
    std::function<void()> ours, engine, gcrypt;
};

/// Message sizes: a small record, a frame, a large buffer.
constexpr std::size_t sizes[] = {64, 1400, 16384};

/// At namespace scope, adds what the function answers to the table. It is called after the peers'
/// start.
struct Rows {
    explicit Rows(std::vector<Row> (*make)());
};

/// Before anything is measured.
void start();

/// Median seconds of each call, 0 for one that is not there. They take turns, so that all of them
/// meet the same disturbances.
std::array<double, 3> measure(const Row& row);

/// The OpenSSL GOST engine, set as the default for everything it implements.
ENGINE* gostEngine();

/// Ends the program when a call failed: a peer that does nothing looks fast.
inline void must(bool success) {
    if (success) return;
    std::fprintf(stderr, "a measured call failed\n");
    std::exit(1);
}

}  // namespace bench
