#include "quelcrypt/encoding.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "twcrypt/base.h"

namespace {

constexpr std::string_view alphabet =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

}  // namespace

char Base64_code(uint32_t value) {
    return alphabet[value % 64];
}

uint8_t Base64_decode(char character) {
    const std::size_t value = alphabet.find(character);
    return value == alphabet.npos ? 255 : static_cast<uint8_t>(value);
}

void Base64_code_block(const uint8_t* in, char* out) {
    const uint32_t group = in[0] << 16 | in[1] << 8 | in[2];
    for (int i = 0; i < 4; ++i) out[i] = Base64_code(group >> (18 - 6 * i));
}

void Base64_decode_block(const char* in, uint8_t* out) {
    uint8_t value[4];
    std::transform(in, in + 4, value, Base64_decode);
    out[0] = static_cast<uint8_t>(value[0] << 2 | value[1] >> 4);
    out[1] = static_cast<uint8_t>(value[1] << 4 | value[2] >> 2);
    out[2] = static_cast<uint8_t>(value[2] << 6 | value[3]);
}

uint32_t Base64_code_msg(const uint8_t* in, uint32_t length, char* out) {
    char* end = out;
    for (; length >= 3; length -= 3, in += 3, end += 4) Base64_code_block(in, end);
    if (length) {
        uint8_t last[3] = {};
        std::copy_n(in, length, last);
        Base64_code_block(last, end);
        std::fill(end + length + 1, end + 4, '=');
        end += 4;
    }
    return static_cast<uint32_t>(end - out);
}

uint32_t Base64_decode_msg(const char* in, uint32_t length, uint8_t* out) {
    const uint32_t groups = length / 4;
    if (groups == 0) return 0;
    for (uint32_t i = 0; i < groups; ++i) Base64_decode_block(in + 4 * i, out + 3 * i);
    const char* last = in + 4 * groups - 2;
    return 3 * groups - (last[1] != '=' ? 0 : last[0] != '=' ? 1 : 2);
}

uint32_t CRC32_block(const uint8_t* data, uint32_t length) {
    return twcCRC32(data, length);
}

uint32_t CRC32_block_lookup(const uint8_t* data, uint32_t length) {
    return CRC32_block(data, length);
}

void CRC32_stream(uint32_t* state, const uint8_t* data, uint32_t length) {
    for (; length; --length) {
        *state ^= *data++;
        for (int bit = 0; bit < 8; ++bit) *state = *state >> 1 ^ (*state & 1 ? 0xEDB88320 : 0);
    }
}
