// Finds things inside an X.509 certificate in DER.
//
// A certificate is a buffer of the length that its header announces. Whoever has one from outside
// compares x_509_get_certificate_length with what it got, before any other call. Results point into
// the certificate; what is not found is null, 0 or 255.
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

uint32_t x_509_get_certificate_length(const uint8_t* certificate);
// The content's length of any element; 0 from 65536 on.
uint16_t x_509_get_block_length(const uint8_t* element);

// The key: 64 bytes, or 128 for generation 3.
uint8_t* x_509_get_open_key(const uint8_t* certificate);
uint8_t* x_509_find_public_key_info_block(const uint8_t* certificate);
// 1: GOST R 34.10-2001, 2: 2012 with 256 bits, 3: 2012 with 512 bits, 0: another.
uint8_t x_509_get_gost_version(const uint8_t* certificate);
// The curve's number as quelcrypt/signature.h takes it, for keys of 256 and of 512 bits. 255:
// another curve.
uint8_t x_509_get_open_key_parametrs_ds(const uint8_t* certificate);
uint8_t x_509_get_open_key_parametrs_ds_512bit(const uint8_t* certificate);

// 1: the issuer signed it, with GOST R 34.11-94 and a key of 256 bits. Without an issuer, the
// certificate's own key counts.
uint8_t x_509_check_certificate(const uint8_t* certificate, const uint8_t* issuer);

// Bit k is the key usage k of X.509: 1 stands for digitalSignature, 0x100 for decipherOnly.
uint32_t x_509_get_key_usage(const uint8_t* certificate);

typedef struct x_509_value_t {
    uint8_t tag;
    uint8_t length;
    uint8_t* value;
} x_509_value_t;
// The first attribute of each kind, but the last e-mail address. Of several in one set, only the
// first is looked at.
typedef struct x_509_name_t {
    x_509_value_t country, org_name, org_unit_name, DNQ, state, name, SN, e_mail;
} x_509_name_t;
x_509_name_t x_509_parse_Name_field(const uint8_t* name);

typedef struct x_509_ref_t {
    uint8_t* element;
    uint16_t length;
} x_509_ref_t;
// Whole elements.
typedef struct x_509_fields_t {
    x_509_ref_t subject, serial, validity, issuer;
} x_509_fields_t;
x_509_fields_t x_509_get_field_pointers(const uint8_t* certificate);
// Contents. Only times of the form UTCTime are found.
typedef struct x_509_textbox_t {
    x_509_ref_t serial, not_before, not_after;
} x_509_textbox_t;
x_509_textbox_t x_509_get_textbox_of_cer(const uint8_t* certificate);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
