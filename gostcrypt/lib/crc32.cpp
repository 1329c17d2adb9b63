/*
 * Computes the reflected CRC-32 of a buffer, one byte at a time, through a table built at compile
 * time.
 */
#include <array>

#include "gostcrypt/include/twcrypt/base.h"

namespace {

constexpr std::array<uint32_t, 256> crc32_tab = [] {
    std::array<uint32_t, 256> table{};
    for (uint32_t i = 0; i < table.size(); ++i) {
        uint32_t c = i;
        for (int bit = 0; bit < 8; ++bit) c = c & 1 ? c >> 1 ^ 0xEDB88320 : c >> 1;
        table[i] = c;
    }
    return table;
}();

}  // namespace

uint32_t twcCRC32(const void* data, size_t length) {
    const auto* bytes = static_cast<const uint8_t*>(data);
    // Starting from all ones makes leading zero bytes count; empty input gives 0.
    uint32_t crc = 0xFFFFFFFF;
    for (size_t i = 0; i < length; ++i) crc = crc32_tab[(crc ^ bytes[i]) & 0xFF] ^ crc >> 8;
    return ~crc;
}
