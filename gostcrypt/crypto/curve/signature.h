// The operations of GOST R 34.10 for one size of curve: 4 words are 256 bits, 8 words 512. The
// public functions of twcrypt/sign.h choose by the context's parameter set.
#pragma once

#include <cstddef>

#include "gostcrypt/include/twcrypt/sign.h"

namespace twc {
namespace curve {

/// TWC_STATUS_BAD_ARGUMENT for a zero input, TWC_STATUS_FAILED for a multiple of the order: draw
/// again.
template <std::size_t Words>
twcStatus_t generateKeyPair(const sign2012_ctx_t& context, const uint8_t* random);
template <std::size_t Words>
twcStatus_t derivePublicKey(const sign2012_ctx_t& context);
template <std::size_t Words>
twcStatus_t createSignature(const sign2012_ctx_t& context, const uint8_t* digest,
                            uint8_t* signature);
template <std::size_t Words>
twcStatus_t checkSignature(const sign2012_ctx_t& context, const uint8_t* digest,
                           const uint8_t* signature);
template <std::size_t Words>
twcStatus_t agreeKey(const sign2012_ctx_t& context, uint8_t* point, const uint8_t* peer);
/// Turns a signature with little-endian halves into one with big-endian halves, and back.
template <std::size_t Words>
void reverseHalves(uint8_t* signature);

}  // namespace curve

inline constexpr auto& sign2001_gen_key_pair = curve::generateKeyPair<4>;
inline constexpr auto& sign2012_gen_key_pair = curve::generateKeyPair<8>;
inline constexpr auto& sign2001_gen_pub_key = curve::derivePublicKey<4>;
inline constexpr auto& sign2012_gen_pub_key = curve::derivePublicKey<8>;
inline constexpr auto& sign2001_create_DS = curve::createSignature<4>;
inline constexpr auto& sign2012_create_DS = curve::createSignature<8>;
inline constexpr auto& sign2001_check_DS = curve::checkSignature<4>;
inline constexpr auto& sign2012_check_DS_512_bit = curve::checkSignature<8>;
inline constexpr auto& sign2001_VKO_256 = curve::agreeKey<4>;
inline constexpr auto& sign2012_VKO_512 = curve::agreeKey<8>;
inline constexpr auto& sign2001_rotate_DS_RFC4490 = curve::reverseHalves<4>;
inline constexpr auto& sign2012_rotate_DS_TC26 = curve::reverseHalves<8>;

}  // namespace twc
