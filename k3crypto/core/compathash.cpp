/*
 * Computes a 256-bit digest over data that may come in pieces. hash() gathers bytes in a 32-byte
 * block, and absorb() works each full one into the chaining value and the running sum. result()
 * pads what is left, mixes in the length and then the sum, and closes the context; swapping these
 * last two steps would change the digest.
 */
#include "k3crypto/core/compathash.h"

#include <algorithm>

#include "gostcrypt/crypto/hash/hash94_step.h"
#include "gostcrypt/lib/wide.h"
#include "k3crypto/log.h"

namespace {

using twc::hash94::Keys;
using twc::hash94::Words;

const twcGost89Sbox_t& table() {
    static const twcGost89Sbox_t sbox = [] {
        twcGost89Sbox_t fresh{};
        twcGost89SboxInit(reinterpret_cast<twcSbox_t>(&fresh), Crypto::Random::sbox_verba.data());
        return fresh;
    }();
    return sbox;
}

/// The standard's transform with keys and words read the other way round.
Words encrypt(Keys keys, Words words) {
    // Keys and words are copies, so the swaps do not reach the caller's: key word 0x01020304
    // enters the cipher as 0x04030201.
    for (auto& key : keys)
        for (auto& word : key) word = __builtin_bswap32(word);
    for (auto& word : words) word = __builtin_bswap64(word);
    const auto blocks = std::bit_cast<std::array<twc::gost89::Halves, 4>>(words);
    words = std::bit_cast<Words>(twc::gost89::encrypt(table(), keys, blocks));
    for (auto& word : words) word = __builtin_bswap64(word);
    return words;
}

}  // namespace

std::shared_ptr<Crypto::Hash_Context> Crypto::create_compat_hash_context() {
    return std::make_shared<CryptoGostImpl::GostHashCompatContext>();
}

namespace CryptoGostImpl {

void GostHashCompatContext::absorb() {
    twc::hash94::step(h_.data(), block_.data(), encrypt);
    twc::wide.add256(sigma_.data(), sigma_.data(), block_.data(), 0);
    // Clearing the block also provides the padding: a last part shorter than 32 bytes is followed
    // by zeros.
    block_ = {};
    fill_ = 0;
}

bool GostHashCompatContext::hash(const void* data, std::size_t length) {
    if (finished_) {
        Log::inf("GostHashCompatContext:hash: attempt to hash more data after retrieving result");
        return false;
    }
    count_ += static_cast<std::uint32_t>(length);
    for (auto* in = static_cast<const std::uint8_t*>(data); length;) {
        const auto part = std::min(length, block_.size() - fill_);
        std::copy_n(in, part, block_.data() + fill_);
        fill_ += static_cast<std::uint32_t>(part);
        in += part;
        length -= part;
        if (fill_ == block_.size()) absorb();
    }
    return true;
}

const std::uint8_t* GostHashCompatContext::result() {
    if (finished_) return h_.data();
    if (fill_) absorb();
    // Wraps at 2^32, so 2^29 bytes count as 0 bits. A message of 40 bytes gives 320, after one
    // full block and one of 8 bytes padded with 24 zeros.
    const std::uint32_t bits = count_ * 8;
    std::array<std::uint8_t, 32> length{};
    std::memcpy(length.data(), &bits, sizeof bits);
    twc::hash94::step(h_.data(), length.data(), encrypt);
    twc::hash94::step(h_.data(), sigma_.data(), encrypt);
    finished_ = true;
    return h_.data();
}

}  // namespace CryptoGostImpl
