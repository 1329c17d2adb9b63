// Up to 16 frames side by side, on processors with AVX2.
#pragma once

#include <bitset>
#include <span>

#include "k3crypto/frame.h"

namespace CRYPTO {

constexpr std::size_t sideBySide = 16;

/// The frames have their counters already.
void encryptSideBySide(const enc_info& info, std::span<const std::span<std::uint8_t>> frames,
                       const twc::gost89::RoundKeys* keys);

/// Which of the frames have the right MAC. Their payloads are decrypted already.
std::bitset<sideBySide> checkSideBySide(const enc_info& info,
                                        std::span<const std::span<std::uint8_t>> frames,
                                        const twc::gost89::RoundKeys* keys);

}  // namespace CRYPTO
