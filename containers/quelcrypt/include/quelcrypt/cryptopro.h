// Private keys of GOST R 34.10-2001 in the key containers of CryptoPro CSP.
//
// Three records of a container are wanted, as they stand in its files: the keys ("primary"), the
// masks, and the header, which holds the certificate. Each is a buffer of the length that its first
// element announces.
//
// What answers a code answers
//      0  done
//      2  a key is not what it should be
//      3  the masks are not what they should be
//      4  the lengths in the record of keys do not add up
//      5  the lengths in the masks do not add up
//      6  the masks were altered
//      7  the certificate has a key of another kind
//      8  the certificate belongs to another key
//      9  there are no random bytes to be had
//     10  the text that starts the key derivation cannot be read (keys.conf)
//     11  wrong password, or an altered key
// and otherwise writes nothing, except that `second_key` is cleared at the start.
#pragma once

#include "containers/values.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// `seed` receives 40 bytes that can start the random generator.
int CryptoPro_conteiner_get(const uint8_t* primary, const uint8_t* masks,
                            const uint8_t* certificate, uint8_t* seed, type_u256* key,
                            const void* password, uint8_t password_length);
// Both keys of the container, without a certificate to compare them with. The second may be null.
int CryptoPro_conteiner_get_no_pass_chek(const uint8_t* primary, const uint8_t* masks,
                                         uint8_t* seed, type_u256* key, type_u256* second_key,
                                         const void* password, uint8_t password_length);
uint8_t* CryptoPro_conteiner_get_certificate(const uint8_t* header);  // null: there is none
// Writes both records anew, with other masks and another salt around the same keys.
int CryptoPro_conteiner_update(uint8_t* primary, uint8_t* masks, const void* password,
                               uint8_t password_length);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
