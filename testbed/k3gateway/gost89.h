// GOST 28147-89 with any substitution table, which OpenSSL's engine does not take.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace k3gateway {

/// The blocks are numbers whose lowest byte comes first.
class Gost89 {
public:
    /// The table has 64 bytes: for each value of a nibble its eight substitutes, the one for the
    /// lowest nibble of a word first, in the low half of its byte. The key has 32 bytes.
    Gost89(std::string_view table, std::string_view key);
    /// The same table with another key.
    Gost89 with(std::string_view key) const;

    std::uint64_t encrypt(std::uint64_t block) const;
    std::uint64_t decrypt(std::uint64_t block) const;
    /// 16 rounds.
    std::uint64_t mac(std::uint64_t block) const;

    /// Cipher feedback from a start value on.
    std::string encryptFeedback(std::uint64_t start, std::string_view plain) const;
    std::string decryptFeedback(std::uint64_t start, std::string_view encrypted) const;
    /// Block by block, the last one filled up with zeros.
    std::string encryptBlocks(std::string_view plain) const;
    std::string decryptBlocks(std::string_view encrypted) const;
    std::uint64_t mac(std::string_view data) const;

private:
    struct Halves {
        std::uint32_t low, high;
    };
    void twoRounds(Halves& block, int firstKey, int secondKey) const;
    std::uint32_t substitute(std::uint32_t word) const;

    std::array<std::array<std::uint32_t, 256>, 4> table_;  // two nibbles at once, already rotated
    std::array<std::uint32_t, 8> key_;
};

/// A number of up to 8 bytes, the lowest first, and back.
std::uint64_t load(std::string_view bytes);
std::string store(std::uint64_t number);

}  // namespace k3gateway
