#include "containers/xcont/generator.h"

#include "containers/shared/seed.h"

namespace xcont {
Generator::Generator(const std::uint8_t* seed) {
    // The generator's own tests refuse a good seed now and then.
    for (int attempt = 0; attempt < 5; ++attempt) {
        const auto own_seed = gost::uniqueSeed(seed);
        if (!own_seed) break;
        random_init(&generator_);
        if (random_set_custom_seed(&generator_, &*own_seed, &next_seed_) == TWC_STATUS_OK) return;
        random_cleanup(&generator_);
    }
    throw pkcs15::Failure::NoRandom;
}

}  // namespace xcont
