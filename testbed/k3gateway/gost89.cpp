/*
 * Implements the GOST 28147-89 block cipher with its feedback mode, plain block mode and MAC. The
 * constructor merges substitution and rotation into four lookup tables, and all modes are built
 * from twoRounds() with different orders of the eight key words. Texts are cut into blocks of 8
 * bytes by load() and put together again by store(), both in the machine's own byte order.
 */
#include "testbed/k3gateway/gost89.h"

#include <bit>
#include <cstring>

namespace k3gateway {

// Fewer than 8 bytes leave the rest of the number zero, which is how the modes below fill a short
// last block.
std::uint64_t load(std::string_view bytes) {
    std::uint64_t number = 0;
    std::memcpy(&number, bytes.data(), std::min(bytes.size(), sizeof number));
    return number;
}

std::string store(std::uint64_t number) {
    return {reinterpret_cast<const char*>(&number), sizeof number};
}

Gost89::Gost89(std::string_view table, std::string_view key) {
    // The key must have at least as many bytes as `key_`; further ones are ignored.
    std::memcpy(key_.data(), key.substr(0, sizeof key_).data(), sizeof key_);
    for (unsigned place = 0; place < 4; ++place)
        for (unsigned byte = 0; byte < 256; ++byte) {
            // The table has 16 rows of 4 bytes, one column per place, and each half of a byte
            // chooses its own row. Byte 0xA3 at place 1 takes the high half of entry 41 and the
            // low half of entry 13.
            const unsigned high = table.at(4 * (byte >> 4) + place) & 0xF0;
            const unsigned low = table.at(4 * (byte & 0xF) + place) & 0x0F;
            table_[place][byte] = std::rotl((high | low) << 8 * place, 11);
        }
}

Gost89 Gost89::with(std::string_view key) const {
    // Copying keeps the lookup tables, so a new key costs no rebuilding.
    Gost89 other = *this;
    std::memcpy(other.key_.data(), key.substr(0, sizeof key_).data(), sizeof key_);
    return other;
}

std::uint32_t Gost89::substitute(std::uint32_t word) const {
    // The four entries occupy different bits, so XOR simply puts them together.
    return table_[0][word & 0xFF] ^ table_[1][word >> 8 & 0xFF] ^ table_[2][word >> 16 & 0xFF] ^
           table_[3][word >> 24];
}

// The halves take turns in being changed, which spares an exchange after each round.
void Gost89::twoRounds(Halves& block, int firstKey, int secondKey) const {
    block.high ^= substitute(block.low + key_[firstKey]);
    block.low ^= substitute(block.high + key_[secondKey]);
}

// The halves change places at the end of a cipher, but not of a MAC.

std::uint64_t Gost89::encrypt(std::uint64_t block) const {
    auto halves = std::bit_cast<Halves>(block);
    // The key words run upwards three times and then downwards once, 32 rounds in all.
    for (int i = 0; i < 24; i += 2) twoRounds(halves, i % 8, i % 8 + 1);
    for (int i = 7; i > 0; i -= 2) twoRounds(halves, i, i - 1);
    return std::rotl(std::bit_cast<std::uint64_t>(halves), 32);
}

std::uint64_t Gost89::decrypt(std::uint64_t block) const {
    auto halves = std::bit_cast<Halves>(block);
    // The reverse of encrypt(): upwards once, then downwards three times.
    for (int i = 0; i < 8; i += 2) twoRounds(halves, i, i + 1);
    for (int i = 23; i > 0; i -= 2) twoRounds(halves, i % 8, i % 8 - 1);
    return std::rotl(std::bit_cast<std::uint64_t>(halves), 32);
}

std::uint64_t Gost89::mac(std::uint64_t block) const {
    auto halves = std::bit_cast<Halves>(block);
    for (int i = 0; i < 16; i += 2) twoRounds(halves, i % 8, i % 8 + 1);
    return std::bit_cast<std::uint64_t>(halves);
}

std::string Gost89::encryptFeedback(std::uint64_t start, std::string_view plain) const {
    std::string out;
    // Each encrypted block is the start value of the next one, so the blocks cannot be computed
    // out of order.
    for (std::size_t at = 0; at < plain.size(); at += 8)
        out += store(start = encrypt(start) ^ load(plain.substr(at)));
    // Cuts off the filling: 13 bytes make two blocks, and 13 of their 16 bytes stay.
    out.resize(plain.size());
    return out;
}

std::string Gost89::decryptFeedback(std::uint64_t start, std::string_view encrypted) const {
    std::string out;
    for (std::size_t at = 0; at < encrypted.size(); at += 8) {
        const std::uint64_t block = load(encrypted.substr(at));
        // Feedback needs encrypt() in this direction too, as both sides XOR with the same stream.
        out += store(encrypt(start) ^ block);
        start = block;
    }
    out.resize(encrypted.size());
    return out;
}

// The result is not cut, so 13 bytes become 16.
std::string Gost89::encryptBlocks(std::string_view plain) const {
    std::string out;
    for (std::size_t at = 0; at < plain.size(); at += 8)
        out += store(encrypt(load(plain.substr(at))));
    return out;
}

std::string Gost89::decryptBlocks(std::string_view encrypted) const {
    std::string out;
    for (std::size_t at = 0; at < encrypted.size(); at += 8)
        out += store(decrypt(load(encrypted.substr(at))));
    return out;
}

std::uint64_t Gost89::mac(std::string_view data) const {
    std::uint64_t state = 0;
    // Each block is mixed into the state before the next 16 rounds. Empty data gives 0.
    for (std::size_t at = 0; at < data.size(); at += 8) state = mac(state ^ load(data.substr(at)));
    return state;
}

}  // namespace k3gateway
