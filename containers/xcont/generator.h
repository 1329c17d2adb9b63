#pragma once

#include <cstdint>

#include "containers/pkcs15_vault.h"

namespace xcont {

/// A random generator for one operation.
///
/// The caller's seed starts other generators too, and a container that holds it shows some of this
/// one's output. Bytes from the system make this output a stream of its own.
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
