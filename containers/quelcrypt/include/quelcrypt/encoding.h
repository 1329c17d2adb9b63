// Base64 without line breaks, and CRC-32. Texts are not terminated.
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

char Base64_code(uint32_t value);                        // modulo 64
uint8_t Base64_decode(char character);                   // 255 outside the alphabet, "=" included
void Base64_code_block(const uint8_t* in, char* out);    // 3 bytes, 4 characters
void Base64_decode_block(const char* in, uint8_t* out);  // the reverse
uint32_t Base64_code_msg(const uint8_t* in, uint32_t length, char* out);
// Takes whole groups of four. `out` needs room for three bytes each, though the answer may be less.
uint32_t Base64_decode_msg(const char* in, uint32_t length, uint8_t* out);

// The CRC-32 of zlib and IEEE 802.3. Both functions answer the same.
uint32_t CRC32_block(const uint8_t* data, uint32_t length);
uint32_t CRC32_block_lookup(const uint8_t* data, uint32_t length);
// For data in pieces: start with all ones, and complement the state in the end.
void CRC32_stream(uint32_t* state, const uint8_t* data, uint32_t length);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
