// Time that a test turns, and packets as text.
#pragma once

#include <gmock/gmock.h>

#include <cstdio>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/hex.h"
#include "k3proto/ppp/timers.h"

using namespace std::chrono_literals;

struct TestClock {
    PPP::Timers::Clock::time_point now{};
    PPP::Timers timers{[this] { return now; }};

    void turn(std::chrono::milliseconds time) {
        const auto end = now + time;
        while (timers.next() <= end) {
            now = timers.next();
            timers.fire();
        }
        now = end;
    }
};

inline std::string toHex(std::string_view bytes) {
    std::string text;
    for (const char byte : bytes) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02x", static_cast<unsigned char>(byte));
        text += digits;
    }
    return text;
}

/// Blanks are for the reader.
inline std::string fromHex(std::string text) {
    std::erase(text, ' ');
    std::string bytes(text.size() / 2, '\0');
    EXPECT_TRUE(
        kvr::decodeHex(text, {reinterpret_cast<std::uint8_t*>(bytes.data()), bytes.size()}));
    return bytes;
}
