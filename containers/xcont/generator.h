#pragma once

#include <cstdint>

#include "containers/shared/pkcs15_vault.h"

namespace xcont {

/// A random generator for one operation.
class Generator {
public:
    /// `seed` has 40 bytes.
    explicit Generator(const std::uint8_t* seed);
    Generator(const Generator&) = delete;
    Generator& operator=(const Generator&) = delete;
    ~Generator() { random_cleanup(&generator_); }

    operator pkcs15::Random() { return {&generator_, &next_seed_}; }

private:
    random_t generator_;
    kvr::Wiped<random_seed_t> next_seed_;
};

}  // namespace xcont
