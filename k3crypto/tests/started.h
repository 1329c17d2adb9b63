// For tests that need the library running.
#pragma once

#include <gmock/gmock.h>
#include <twcrypt.h>

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "k3crypto/log.h"
#include "k3crypto/system.h"

/// The library with the keys of the key file, ready for random bytes, and what it logs.
class Started : public testing::Test {
protected:
    Started() {
        lines.clear();
        K3Proto::System::setSharedKeys(K3Proto::readSharedKeys());
        EXPECT_TRUE(K3Proto::System::initialize());
        Log::create("k3crypto_test.txt");
        Log::setCallback([](const char* line) { lines.emplace_back(line); });
        random_seed_t seed;
        system_random(reinterpret_cast<unsigned char*>(&seed), sizeof seed);
        EXPECT_EQ(random_set_custom_seed(nullptr, &seed, nullptr), TWC_STATUS_OK);
    }
    ~Started() override {
        Log::destroy();
        K3Proto::System::deinitialize();
    }

    static inline std::vector<std::string> lines;
};

/// `Size` bytes counting up from `first`.
template <std::size_t Size>
std::array<unsigned char, Size> counting(int first) {
    std::array<unsigned char, Size> bytes;
    std::ranges::generate(bytes, [&] { return static_cast<unsigned char>(first++); });
    return bytes;
}

/// What a fixed or masked container holds.
template <class Container>
std::vector<unsigned char> bytesOf(const Container& container) {
    SecContainer bytes;
    container.body(bytes);
    return {bytes.data(), bytes.data() + bytes.size()};
}
