/*
 * Measures which low bits of the time-stamp counter vary, to decide how many value() drops.
 */
#include "core/request/rdtscreader.h"

#include <x86intrin.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdlib>

using namespace std::chrono_literals;

std::uint64_t RdtscReader::raw_value() {
    return __rdtsc();
}

int RdtscReader::calc_sticking_bits_count(std::span<const std::uint64_t, 25> samples) {
    for (int bit = 0; bit < 64; ++bit) {
        const auto ones = std::ranges::count_if(
            samples, [bit](std::uint64_t sample) { return sample >> bit & 1; });
        // The lowest match wins; a bit that never changes counts 0 or 25 and is passed over.
        if (ones >= 11 && ones <= 14) return bit;
    }
    return 64;
}

void RdtscReader::detect_rdtsc_quality_attrs() {
    std::array<std::uint64_t, 25> samples;
    for (auto& sample : samples) {
        std::this_thread::sleep_for(8ms + arc4random_uniform(4000) * 1us);
        sample = raw_value();
    }
    stickingBits_ = calc_sticking_bits_count(samples);
    // At least two bits go, even if the lowest already varies.
    croppedBits_ = std::max(stickingBits_.load(), 2);
}

void RdtscReader::start() {
    detect_rdtsc_quality_attrs();
    // A second start() measures again but keeps the running thread.
    if (worker_.joinable()) return;
    worker_ = std::jthread([](std::stop_token stop) {
        while (!stop.stop_requested()) std::this_thread::sleep_for(100ms);
    });
}
