#include "containers/xcont/generator.h"

#include "gostcontexts/seed.h"

namespace xcont {
Generator::Generator(const std::uint8_t* seed) {
    random_init(&generator_);
    if (kvr::gost::startFromSeed(&generator_, seed, &next_seed_)) return;
    random_cleanup(&generator_);
    throw pkcs15::Failure::NoRandom;
}

}  // namespace xcont
