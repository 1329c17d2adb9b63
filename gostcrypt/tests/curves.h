// The parameter sets by the names that the vectors give them, and numbers for comparisons with
// OpenSSL.
#pragma once

#include <openssl/bn.h>

#include <map>
#include <memory>

#include "testbed/vectors.h"

namespace vectors {

// The keys must match the vectors letter for letter, since they write the year both as 12 and as
// 2012. An unknown name throws std::out_of_range from at().
inline const gost3410_param_t& parameterSet(const std::string& name) {
    // Built once, at the first call. It holds only pointers to the library's own constants, so the
    // returned reference stays valid after the call.
    static const std::map<std::string, const gost3410_param_t*> sets{
        {"id-GostR3410-2001-TestParamSet", &gost3410_param_GostR3410_2001_CryptoPro_TestParamSet},
        {"id-GostR3410-2001-CryptoPro-A-ParamSet",
         &gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet},
        {"id-GostR3410-2001-CryptoPro-B-ParamSet",
         &gost3410_param_GostR3410_2001_CryptoPro_B_ParamSet},
        {"id-GostR3410-2001-CryptoPro-C-ParamSet",
         &gost3410_param_GostR3410_2001_CryptoPro_C_ParamSet},
        {"id-tc26-gost-3410-2012-256-paramSetA", &gost3410_param_tc26_gost_3410_12_256_paramSetA},
        {"id-tc26-gost-3410-2012-512-paramSetTest",
         &gost3410_param_tc26_gost_3410_12_512_paramSetTest},
        {"id-tc26-gost-3410-12-512-paramSetA", &gost3410_param_tc26_gost_3410_12_512_paramSetA},
        {"id-tc26-gost-3410-12-512-paramSetB", &gost3410_param_tc26_gost_3410_12_512_paramSetB},
        {"id-tc26-gost-3410-2012-512-paramSetC", &gost3410_param_tc26_gost_3410_12_512_paramSetC},
    };
    return *sets.at(name);
}

/// All sets with a curve of their own, as the vectors describe them.
inline std::vector<Vector> curves() {
    std::vector<Vector> out;
    for (const auto& entry : load("parameters"))
        if (entry["kind"] == "curve") out.push_back(entry);
    return out;
}

using BigNumber = std::unique_ptr<BIGNUM, decltype([](BIGNUM* number) { BN_free(number); })>;

// The null last argument makes OpenSSL allocate the number, and the returned owner frees it. The
// owner is empty if that allocation fails.
inline BigNumber number(std::span<const std::uint8_t> little_endian) {
    return BigNumber(
        BN_lebin2bn(little_endian.data(), static_cast<int>(little_endian.size()), nullptr));
}

// Short values are filled up with zeros at the end, and a value that does not fit throws: 256
// becomes 00 01 for a size of 2 and is refused for a size of 1.
inline Bytes littleEndian(const BIGNUM* number, std::size_t size) {
    Bytes out(size);
    if (BN_bn2lebinpad(number, out.data(), static_cast<int>(size)) < 0)
        throw std::runtime_error("too long");
    return out;
}

}  // namespace vectors
