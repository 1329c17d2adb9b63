// Kuznyechik, the 128-bit block cipher of GOST R 34.12-2015, over runs of blocks.
#pragma once

#include <cstddef>
#include <cstdint>

namespace twc {

/// Holds a secret: keep it in a kvr::Wiped.
struct Kuznyechik {
    static constexpr std::size_t blockLength = 16;

    alignas(16) std::uint8_t keys[10][16];

    /// `key` has 32 bytes. The keys serve one direction only.
    void setKey(const std::uint8_t* key, bool forDecryption = false);

    /// Any number of blocks; `in` and `out` may be the same.
    void encrypt(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks) const;
    void decrypt(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks) const;
};

namespace kuznyechik {

// Two forms of the same function. The one with vectors needs AVX-512 with GFNI.
void runWithTables(const Kuznyechik& cipher, bool encrypt, const std::uint8_t* in,
                   std::uint8_t* out, std::size_t blocks);
void runWithVectors(const Kuznyechik& cipher, bool encrypt, const std::uint8_t* in,
                    std::uint8_t* out, std::size_t blocks);

}  // namespace kuznyechik

}  // namespace twc
