#include "containers/shared/seed.h"

#include <unistd.h>

#include <algorithm>
#include <array>

#include "containers/shared/gost.h"

namespace gost {

std::optional<kvr::Wiped<random_seed_t>> uniqueSeed(const std::uint8_t* stored) {
    kvr::Wiped<std::array<std::uint8_t, 2 * sizeof(random_seed_t)>> material;
    std::copy_n(stored, sizeof(random_seed_t), material.begin());
    if (getentropy(material.data() + sizeof(random_seed_t), sizeof(random_seed_t))) return {};
    kvr::Wiped<std::array<std::uint8_t, 64>> digest;
    hash2012(material, 512, digest.data());
    kvr::Wiped<random_seed_t> out;
    std::copy_n(digest.begin(), sizeof out.key, out.key);
    std::copy_n(digest.begin() + sizeof out.key, sizeof out.iv, out.iv);
    return out;
}

}  // namespace gost
