// What this processor can do besides x86-64's common ground.
#pragma once

namespace twc::processor {

/// Comparisons set it to false, to find out how laptops do, most of which have no AVX-512.
inline constinit bool mayUseAvx512 = true;

inline bool hasAvx2() {
    return __builtin_cpu_supports("avx2");
}
inline bool hasAvx512() {
    return mayUseAvx512 && __builtin_cpu_supports("avx512vbmi");
}
inline bool hasAvx512WithGfni() {
    return hasAvx512() && __builtin_cpu_supports("gfni");
}

}  // namespace twc::processor
