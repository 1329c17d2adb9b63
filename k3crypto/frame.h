// The cipher of the older gateways' data frames.
//
// A frame is its payload in GOST 28147-89 CFB, the frame counter (8 bytes, most significant first)
// and the MAC of both (8 bytes). Every frame has a key of its own, made from the connection's key
// and the counter.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <span>
#include <vector>

#include "common/wipe.h"
#include "gostcrypt/crypto/cipher/gost89_rounds.h"
#include "k3crypto/keytable.h"

namespace CRYPTO {

/// Bytes that a frame has more than its payload.
inline constexpr std::size_t frameOverhead = 16;

/// One direction of a connection, used by one thread at a time.
struct enc_info {
    std::uint64_t counter = 0;            // of the last frame sent, or the highest one received
    std::bitset<1024> received;           // bit n: the frame with counter - n has come
    std::array<std::uint8_t, 8> iv{};     // every frame starts with it
    twc::gost89::RoundKeys masked_key{};  // key + mask
    twc::gost89::RoundKeys mask{};
    twc::gost89::RoundKeys mix_key{};  // turns the counter into places of the table
    KeyTable table{};                  // the pieces of the frames' keys
    twcGost89Sbox_t sbox{};

    enc_info() = default;
    enc_info(const enc_info&) = delete;
    enc_info& operator=(const enc_info&) = delete;
    ~enc_info() { kvr::wipe(this, sizeof *this); }
};

/// Prepares a direction; its counter stays. Key and mask have 32 bytes, the IV 8, the substitution
/// table 64. False: no key can be made with this table.
bool InitEncryptKey(enc_info& info, const std::uint8_t* key, const std::uint8_t* mask,
                    const std::uint8_t* iv, const std::uint8_t* packed_sbox);

/// Encrypts in place. The last 16 bytes are room for counter and MAC.
void EncryptFrame(enc_info& info, std::span<std::uint8_t> frame);

/// The same for several, in their order. Most of the time a frame's blocks wait for each other,
/// which leaves room for others.
void EncryptFrames(enc_info& info, std::span<const std::span<std::uint8_t>> frames);

/// Decrypts in place. The length of the payload, or 0 for a refused frame, whose bytes are useless
/// then. Frames may arrive late, up to 1023 behind the newest, but each only once.
std::size_t DecryptFrame(enc_info& info, std::span<std::uint8_t> frame);

/// The same for several, in their order. Leaves the payloads of those that pass.
void DecryptFrames(enc_info& info, std::vector<std::span<std::uint8_t>>& frames);

}  // namespace CRYPTO
