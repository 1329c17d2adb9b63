// HMAC of a value that is as long as a block, the one thing PBKDF2 does thousands of times: each of
// its two hashes has taken the padded key before and gets exactly one more block.
#pragma once

#include "gostcrypt/include/twcrypt/hash.h"

namespace twc {

/// The digest of the block that `first` has taken and of `block`, which may lie where the digest
/// goes.
void digestSecondBlock(const twcGostHash2012Ctx_t& first, const std::uint8_t* block,
                       std::uint8_t* digest);
void digestSecondBlock(const twcGostHash94Ctx_t& first, const std::uint8_t* block,
                       std::uint8_t* digest);

}  // namespace twc
