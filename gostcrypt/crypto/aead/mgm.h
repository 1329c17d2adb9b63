// MGM of R 1323565.1.026-2019 over whole blocks: encryption by one counter, authentication by
// another.
#pragma once

#include "gostcrypt/crypto/cipher/block_cipher.h"

namespace twc {

/// What a message keeps between calls; blocks of Magma use the first half of each array.
struct MgmState {
    using Block = std::array<std::uint8_t, 16>;
    Block encryption;      // the next counter for the text, called Y
    Block authentication;  // the next counter for the tag, called Z
    Block sum;
};

/// A message under the key of one call.
class Mgm {
public:
    Mgm(MgmState& state, std::size_t blockLength, const genkey_t& key);

    /// Turn the nonce, with its first bit 0 or 1, into the counter.
    void startEncryption(const std::uint8_t* nonce) {
        cipher.encrypt(nonce, state.encryption.data(), 1);
    }
    void startAuthentication(const std::uint8_t* nonce) {
        cipher.encrypt(nonce, state.authentication.data(), 1);
    }

    void authenticate(const std::uint8_t* data, std::size_t blocks);
    /// Encrypts and decrypts. `in` and `out` may be the same.
    void crypt(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks);
    /// Adds the lengths in bytes and leaves the tag in the state's sum.
    void finish(std::uint64_t associated, std::uint64_t text);

private:
    MgmState& state;
    BlockCipher cipher;
};

}  // namespace twc
