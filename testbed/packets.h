// IP packets for gateways.
#pragma once

#include <cstdint>
#include <string>

using namespace std::string_literals;

// The highest byte comes first: 300 in 2 bytes is 01 2c. Bits beyond the given width are dropped.
inline std::string bigEndian(std::size_t value, int bytes) {
    std::string result;
    while (bytes-- > 0) result += static_cast<char>(value >> 8 * bytes);
    return result;
}

/// The Internet checksum, which is 0 over whatever contains its own.
inline std::size_t checksum(const std::string& bytes) {
    std::size_t sum = 0;
    // Even positions are the high halves of 16-bit words, so an odd last byte counts as if a zero
    // followed.
    for (std::size_t i = 0; i < bytes.size(); ++i)
        sum += static_cast<std::uint8_t>(bytes[i]) << (i % 2 ? 0 : 8);
    while (sum >> 16) sum = (sum & 0xffff) + (sum >> 16);
    return ~sum & 0xffff;
}

/// The ends of the tunnel.
inline const std::string client = "\x0a\x08\0\x02"s, server = "\x0a\x08\0\x01"s;

inline std::string packet(char protocol, const std::string& from, const std::string& to,
                          const std::string& content) {
    // 0x45 means IPv4 with a header of five 32-bit words, the 20 bytes added to the length. The s
    // suffix keeps the zeros inside the literals.
    const std::string start = "\x45\0"s + bigEndian(20 + content.size(), 2) + "\0\0\0\0\x40"s;
    const std::string rest = from + to;
    // The sum is taken with zeros in its own place, then put there.
    const std::string sum = bigEndian(checksum(start + protocol + "\0\0"s + rest), 2);
    return start + protocol + sum + rest + content;
}

inline std::string icmp(char type, const std::string& content) {
    const std::string sum = bigEndian(checksum(type + "\0\0\0"s + content), 2);
    return type + "\0"s + sum + content;
}
