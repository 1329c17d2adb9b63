#include "containers/xcont/generator.h"

#include <unistd.h>

#include <algorithm>

#include "containers/gost.h"

namespace xcont {
namespace {

kvr::Wiped<random_seed_t> mixed(const std::uint8_t* seed) {
    kvr::Wiped<std::array<std::uint8_t, 2 * sizeof(random_seed_t)>> material;
    std::copy_n(seed, sizeof(random_seed_t), material.begin());
    if (getentropy(material.data() + sizeof(random_seed_t), sizeof(random_seed_t)))
        throw pkcs15::Failure::NoRandom;
    kvr::Wiped<std::array<std::uint8_t, 64>> digest;
    gost::hash2012(material, 512, digest.data());
    kvr::Wiped<random_seed_t> out;
    std::copy_n(digest.begin(), sizeof out.key, out.key);
    std::copy_n(digest.begin() + sizeof out.key, sizeof out.iv, out.iv);
    return out;
}

}  // namespace

Generator::Generator(const std::uint8_t* seed) {
    // The generator's own tests refuse a good seed now and then.
    for (int attempt = 0; attempt < 5; ++attempt) {
        const auto own_seed = mixed(seed);
        random_init(&generator_);
        if (random_set_custom_seed(&generator_, &own_seed, &next_seed_) == TWC_STATUS_OK) return;
        random_cleanup(&generator_);
    }
    throw pkcs15::Failure::NoRandom;
}

}  // namespace xcont
