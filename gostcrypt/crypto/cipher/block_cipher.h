// What the modes of operation work with: a block cipher under the key of one call.
#pragma once

#include "common/wipe.h"
#include "gostcrypt/crypto/cipher/gost89.h"
#include "gostcrypt/crypto/cipher/kuznyechik.h"

namespace twc {

/// 32 key bytes without their mask, for as long as a call needs them.
using PlainKey256 = kvr::Wiped<std::array<std::uint8_t, 32>>;

inline bool isKey256(const genkey_t* key) {
    return key && key->key.data && key->key.length == sizeof(PlainKey256);
}

inline void unmask(const genkey_t& key, PlainKey256& plain) {
    binstr_t target{plain.size(), plain.data()};
    genkey_unmask_to(&key, &target);
}

/// Whether one of the ciphers of GOST R 34.12-2015 has blocks of this length.
constexpr bool isBlockLength(std::uint64_t length) {
    return length == TWC_BLOCK_MAGMA || length == TWC_BLOCK_KUZNYECHIK;
}

/// One of the ciphers, chosen by the block length. It forgets its key in the end.
struct BlockCipher {
    BlockCipher() {}
    BlockCipher(const BlockCipher&) = delete;
    BlockCipher& operator=(const BlockCipher&) = delete;
    ~BlockCipher() { kvr::wipe(this, sizeof *this); }

    std::size_t blockLength;
    union {
        Kuznyechik kuznyechik;  // for blocks of 16 bytes
        Gost89 gost89;          // for blocks of 8 bytes
    };

    /// Prepares a cipher of GOST R 34.12-2015, for one direction only.
    void setKey(std::size_t length, const std::uint8_t* key, bool forDecryption = false) {
        blockLength = length;
        if (length == Kuznyechik::blockLength)
            kuznyechik.setKey(key, forDecryption);
        else
            gost89.setMagmaKey(key);
    }

    void encrypt(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks) const {
        if (blockLength == Kuznyechik::blockLength)
            kuznyechik.encrypt(in, out, blocks);
        else
            gost89.encrypt(in, out, blocks);
    }
    void decrypt(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks) const {
        if (blockLength == Kuznyechik::blockLength)
            kuznyechik.decrypt(in, out, blocks);
        else
            gost89.decrypt(in, out, blocks);
    }
};

}  // namespace twc
