// Containers of 428 bytes for a private key of 32 bytes and a seed of 40, sealed under a password
// of up to 255 bytes. Their outline is that of PKCS #12; lengths are base-128 numbers.
//
// What answers a code answers
//      0  done
//      2  wrong password, or an altered container
//      3  there is no key or seed where it belongs
//      4  an unexpected algorithm
//      5  this is no such container
// and otherwise writes nothing.
#pragma once

#include "containers/values.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// `salt` (32 bytes) and `iv` (8 bytes) are random, and new for every container.
uint8_t pkcs12_create_conteiner(uint8_t* out, uint16_t unused, const type_u256* key,
                                const uint8_t* seed, const void* password, uint8_t password_length,
                                const uint8_t* salt, const uint8_t* iv);
// A null `key` or `seed` is not wanted.
uint8_t pkcs12_open_conteiner(type_u256* key, uint8_t* seed, const void* password,
                              uint8_t password_length, const uint8_t* container);
// Puts another seed in the place of the stored one.
uint8_t pkcs12_close_conteiner(const uint8_t* seed, const void* password, uint8_t password_length,
                               uint8_t* container);
uint8_t pkcs12_conteiner_change_pass(const void* old_password, uint8_t old_length,
                                     const void* new_password, uint8_t new_length,
                                     uint8_t* container);
uint8_t pkcs12_conteiner_check_MAC(const void* password, uint8_t password_length,
                                   const uint8_t* container);

// Salt and iterations of the encryption key.
uint8_t pkcs12_get_pbkdf2_par(uint8_t* salt, uint16_t* iterations, const uint8_t* container);
// Copy the first bytes of an element's content, out of the container or into it. `offset` is where
// the element begins.
uint8_t pkcs12_get_block(const uint8_t* container, uint16_t offset, uint16_t length, uint8_t* out);
uint8_t pkcs12_set_block(uint8_t* container, uint16_t offset, uint16_t length, const uint8_t* in);
void pkcs12_copy_data(uint8_t* destination, const uint8_t* source, uint16_t length);

// Base-128 numbers of up to 3 bytes at an address that moves behind them. Writing answers their
// count; a null `out` only asks for it.
uint16_t pkcs12_ber_decode(const uint8_t** in);
uint8_t pkcs12_ber_code(uint8_t** out, uint16_t value);

// Checks a container up to its algorithm, and moves the address there.
uint8_t pkcs12_check_header(const uint8_t** container);
uint8_t pkcs12_check_algorithm(const uint8_t* algorithm);

// The parts of a new container, written to an address that moves behind them: 158 and 152 bytes.
void pkcs12_create_auth_safe_hdr(uint8_t** out, const uint8_t* iv, const uint8_t* salt);
void pkcs12_create_safe_contents(uint8_t** out, const type_u256* key, const uint8_t* seed);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
