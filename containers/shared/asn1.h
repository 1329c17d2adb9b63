// ASN.1 DER in the caller's buffers, where an element is given by the address of its tag.
//
// Tags of one byte and definite lengths of at most four octets. No function checks the size of a
// buffer: elements lie inside theirs, and outputs have room.
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

typedef struct asn1_t {
    uint8_t* element;
    uint16_t length;  // of the content, modulo 2^16
    uint8_t* content;
    uint8_t* end;
} asn1_t;

// Both answer 0 for an indefinite length and for more than four length octets.
uint32_t ASN1_header_legth(const uint8_t* element);
uint32_t ASN1_get_block_length(const uint8_t* element);

// Both answer the header's length. The first leaves the tag alone.
uint32_t ASN1_set_block_length(uint8_t* element, uint32_t length);
uint32_t ASN1_set_header(uint8_t* element, uint8_t tag, uint32_t length);
// The header's length for that content; 0 without content.
uint32_t ASN1_calculate_len_of_hdr(uint32_t length);

int ASN1_get_sruct(asn1_t* record, uint8_t* element);  // 0
// Writes a header and describes it, without its end. `source` is not used. Answers 1.
int ASN1_set_sruct(asn1_t* record, const uint8_t* source, uint16_t length, uint8_t tag,
                   uint8_t* out);

// Byte by byte where the ranges overlap: copy from the first one on, move from the last one down.
void ASN1_mem_copy(const uint8_t* source, uint8_t* destination, uint32_t count);
void ASN1_mem_move(const uint8_t* source, uint8_t* destination, uint32_t count);
int ASN1_mem_compare(const uint8_t* a, const uint8_t* b, uint32_t count);  // 0: equal, 1: not

uint8_t ASN1_rotate_rigth_BIT_STRING_byte(uint8_t byte);  // its bits in reverse order

// The decimal number that the text begins with, modulo 2^32. Reads up to the character behind it.
uint32_t ASN1_code_ASCII_number_to_HEX(const char* text);
// Both answer the number of octets written: at most five, and those of a whole object identifier
// without its header. That is never more than the text has characters, and 0 for fewer than two
// arcs or one that is no number below 2^32.
uint32_t ASN1_code_base128(uint32_t value, uint8_t* out);
uint8_t ASN1_code_ASCII_OID_to_DER(const char* text, uint8_t length, uint8_t* out);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
