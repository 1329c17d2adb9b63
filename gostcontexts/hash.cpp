/*
 * Puts libtwcrypt's two GOST hashes behind one interface and builds HMAC from two of them. Data
 * goes in through hash() in pieces, and result() closes the message and returns a pointer into the
 * object, valid only while that lives.
 */
#include "gostcontexts/hash.h"

#include "common/require.h"

namespace kvr::gost {
namespace {

std::unique_ptr<Hash> makeHash(HashType type, Sbox sbox) {
    if (type == HashType::Gost94) return std::make_unique<Hash94>(sbox);
    return std::make_unique<Hash2012>(type == HashType::Gost2012_512 ? 512 : 256);
}

}  // namespace

Hash94::Hash94(Sbox sbox) {
    twcGostHash94Init(&context_, sboxId(sbox), nullptr);
}

bool Hash94::hash(const void* data, std::size_t length) {
    twcGostHash94Update(&context_, data, length);
    return true;
}

const std::uint8_t* Hash94::result() {
    twcGostHash94Finalize(&context_, digest_.data());
    return digest_.data();
}

Hash2012::Hash2012(unsigned long bits) {
    twcGostHash2012Init(&context_, bits == 512 ? TWC_HASH_2012_512 : TWC_HASH_2012_256);
}

bool Hash2012::hash(const void* data, std::size_t length) {
    twcGostHash2012Update(&context_, data, length);
    return true;
}

const std::uint8_t* Hash2012::result() {
    twcGostHash2012Finalize(&context_, digest_.data());
    return digest_.data();
}

Hmac::Hmac(const void* key, std::size_t length, Sbox sbox, HashType type)
    : block_length_(type == HashType::Gost2012_512 ? 64 : 32) {
    KVR_REQUIRE(type <= HashType::Gost2012_512, "no such hash");
    inner_ = makeHash(type, sbox);
    outer_ = makeHash(type, sbox);

    Wiped<std::array<std::uint8_t, 64>> block;
    // A longer key is replaced by its digest, which is as long as the block: with Gost94, 33 bytes
    // become 32. A shorter one counts as padded with zeros.
    if (length > block_length_) {
        const auto digest = makeHash(type, sbox);
        digest->hash(key, length);
        std::memcpy(block.data(), digest->result(), block_length_);
    } else if (length) {
        std::memcpy(block.data(), key, length);
    }
    for (auto& byte : block) byte ^= 0x5C;
    outer_->hash(block.data(), block_length_);
    // 0x5C ^ 0x36 is 0x6A: this takes the outer pad off and puts the inner one on in one step.
    for (auto& byte : block) byte ^= 0x5C ^ 0x36;
    inner_->hash(block.data(), block_length_);
}

bool Hmac::hash(const void* data, std::size_t length) {
    return inner_->hash(data, length);
}

const std::uint8_t* Hmac::result() {
    // The inner digest must enter the outer hash just once, however often the result is asked for.
    if (!finished_) outer_->hash(inner_->result(), block_length_);
    finished_ = true;
    return outer_->result();
}

}  // namespace kvr::gost
