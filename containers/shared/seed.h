// What random generators start from in place of a stored seed.
#pragma once

#include <cstdint>
#include <optional>

#include "common/wipe.h"
#include "twcrypt/random.h"

namespace gost {

/// `stored` has 40 bytes. It starts other generators too, and containers show it or what it has
/// yielded; bytes from the system make a generator's output a stream of its own. Nothing without
/// such bytes.
std::optional<kvr::Wiped<random_seed_t>> uniqueSeed(const std::uint8_t* stored);

}  // namespace gost
