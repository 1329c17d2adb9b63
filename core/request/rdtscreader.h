// The processor's time-stamp counter, from which the moments of key presses and clicks get their
// entropy.
//
// Its lowest bits may advance in step with the machine. A quarter of a second of samples tells how
// many do, and every value comes without them.
#pragma once

#include <atomic>
#include <cstdint>
#include <span>
#include <thread>

#include "common/api.h"

class KVR_API RdtscReader {
public:
    /// Takes the samples, and so does start(): keep both off the thread of a user interface.
    RdtscReader() { detect_rdtsc_quality_attrs(); }

    /// Until stop(), a thread wakes the process ten times a second. It reads nothing itself.
    void start();
    void stop() { worker_ = {}; }

    /// The counter as it stands.
    static std::uint64_t raw_value();
    /// The counter without its lowest bits. May be called from any thread.
    std::uint64_t value() const { return raw_value() >> cropped_bits_count() % 64; }

    /// Whether enough bits vary.
    bool can_be_used() const { return sticking_bits_count() < 57; }
    int sticking_bits_count() const { return stickingBits_; }
    int cropped_bits_count() const { return croppedBits_; }

    /// The lowest bit that is set in about half of 25 samples; 64 when there is none.
    static int calc_sticking_bits_count(std::span<const std::uint64_t, 25> samples);

private:
    void detect_rdtsc_quality_attrs();

    std::atomic<int> stickingBits_;
    std::atomic<int> croppedBits_;
    std::jthread worker_;
};
