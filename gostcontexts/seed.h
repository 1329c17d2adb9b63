// How random generators start from a stored seed.
#pragma once

#include <cstdint>

#include "common/wipe.h"
#include "twcrypt/random.h"

namespace kvr::gost {

/// Starts the generator anew from a stored seed of 40 bytes, and `next`, if any, receives the one
/// to store in its place. A null generator is the one that the whole process shares. False without
/// random bytes from the system, or when the generator's own tests refuse five starts in a row.
///
/// The stored seed starts other generators too, and containers show it or what it has yielded:
/// bytes from the system make this generator's output a stream of its own.
bool startFromSeed(random_t* generator, const std::uint8_t* stored, random_seed_t* next);

}  // namespace kvr::gost
