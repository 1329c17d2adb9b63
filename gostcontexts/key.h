// GOST 28147-89 keys and their cipher contexts as objects. The libraries for the older gateways
// share them and give them names of their own.
#pragma once

#include <twcrypt.h>

#include <cstdint>
#include <memory>

#include "common/wipe.h"

namespace kvr::gost {

/// Substitution table of a key or a GOST R 34.11-94 hash.
enum class Sbox : std::uint32_t {
    Hash94 = 0,      // id-GostR3411-94-CryptoProParamSet
    Test = 1,        // id-Gost28147-89-TestParamSet
    CryptoProA = 2,  // id-Gost28147-89-CryptoPro-A-ParamSet
    None = 3,        // a new key's: contexts refuse it
};

/// libtwcrypt's number for it. Anything but the three tables is a broken precondition.
twcSbox_t sboxId(Sbox sbox);

/// 32 bytes of key, which the destructor wipes.
///
/// With a mask (TWC_MASK_XOR or TWC_MASK_ADD) the bytes given are the masked value: contexts
/// compute with value XOR mask or value - mask, which is never in memory between calls.
class Key {
public:
    static constexpr std::size_t size = 32;

    explicit Key(const void* bytes) : Key(bytes, nullptr, TWC_MASK_NONE) {}
    Key(const void* bytes, const void* mask, int masking);
    Key(const Key&) = delete;
    Key& operator=(const Key&) = delete;
    ~Key();

    /// The bytes given, combined with the mask once more, and the mask. Either may be null.
    void dump_masked(void* key, void* mask) const;
    /// The bytes given.
    void dump_unmasked(void* out) const;
    void set_sbox(Sbox sbox) { sbox_ = sbox; }
    Sbox get_sbox() const { return sbox_; }
    int get_masking_alg() const { return static_cast<int>(key_.mode); }
    /// For libtwcrypt's calls.
    const genkey_t& get_twkey() const { return key_; }

private:
    genkey_t key_;
    Sbox sbox_ = Sbox::None;
};

/// What the contexts share: a message under a key, whose table is taken at the start and stays.
class BlockCipher {
public:
    static constexpr std::size_t blockLength = 8;

    /// `in` and `out` may be the same.
    void encrypt(const void* in, void* out, std::size_t length);
    void decrypt(const void* in, void* out, std::size_t length);

protected:
    BlockCipher(std::shared_ptr<const Key> key, std::uint32_t mode);
    /// Goes on with another key, under the mask of the one before.
    void replaceKey(const Key& key);

    std::shared_ptr<const Key> key_;
    Wiped<twcGost89Ctx_t> context_;
};

/// Whole blocks; nothing is written for any other length.
class EcbContext : public BlockCipher {
public:
    explicit EcbContext(std::shared_ptr<const Key> key);
    void update_key(const std::shared_ptr<const Key>& key) { replaceKey(*key); }
};

/// CFB (pieces of any length) or CBC (whole blocks). The chain goes on from call to call.
class ChainedContext : public BlockCipher {
public:
    ChainedContext(std::shared_ptr<const Key> key, std::uint32_t mode, const void* iv);
    /// Without an IV the chain goes on under the new key.
    void update_key_iv(const std::shared_ptr<const Key>& key, const void* iv, std::size_t length);
};

/// The MAC of GOST 28147-89 over whole blocks.
class MacContext : BlockCipher {
public:
    explicit MacContext(std::shared_ptr<const Key> key);
    void imit(const void* data, std::size_t length);
    /// The MAC of the data so far: its first 4 bytes, or all 8. More data may follow.
    std::uint32_t result();
    void result(void* out);
};

}  // namespace kvr::gost
