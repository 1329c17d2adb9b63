// CMS SignedData with GOST signatures: one signer, the content inside or apart.
//
// To sign, make a signer block (CMS_create_SignedAttr), sign it in place (CMS_sig_SignedAttr), and
// build the message around it (CMS_SignedData_create). To verify, take a message apart with
// CMS_SignedData_parse and hand its parts to CMS_SignedData_check. Functions without a number in
// their names use GOST R 34.11-94 and 34.10-2001; CMS_get_version tells which ones a message needs.
//
// What builds something answers its length, or 0 when it fails. Without `out` it answers how much
// room there must be.
#pragma once

#include "containers/values.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Attributes are written as text: "1.2.840.113549.1.9.5:FwsxMjM...&1.2...". Each has an identifier
// of fewer than 256 characters and, in Base64, the DER of its values.
uint32_t CMS_create_Attribute(const char* text, uint32_t length, uint8_t* out);
uint32_t CMS_create_Attr(const char* text, uint32_t length, uint8_t* out);
// Whether a text names attributes that every signer block has already. 1: contentType, 2:
// messageDigest, 3: both.
uint8_t CMS_check_SignedAttr(const char* text, uint32_t length);
// Sorts elements by length, as a SET OF has them.
void CMS_DER_SetOf_sort(uint8_t* elements, uint32_t length);

// A signer block has signed attributes, room for the signature, and unsigned attributes. A block
// without a text for the first has none at all: then the data itself is signed.
//
// `size` is 1 for GOST R 34.10-2012 with 256 bits, 2 for 512 bits.
uint32_t CMS_create_SignedAttr(const char* signed_text, uint32_t signed_length,
                               const char* unsigned_text, uint32_t unsigned_length,
                               const void* unused, uint8_t unused_flag, uint8_t* out);
uint32_t CMS_create_SignedAttr_2012(const char* signed_text, uint32_t signed_length,
                                    const char* unsigned_text, uint32_t unsigned_length,
                                    uint8_t* out, uint8_t size);
// Room for a block without unsigned attributes. Identifiers that are shorter than usual can need a
// few bytes more, which the functions above know.
uint32_t CMS_SignedAttr_buffer_len(uint32_t signed_length);

// These answer
//      0  signed
//      2  this is no signer block, or one for another size
//      4  something is missing, or there is no such size
//      another status of twcrypt/base.h: there are no random bytes to be had
// and change the block only when they succeed.
uint8_t CMS_sig_SignedAttr(uint8_t* block, const void* data, uint32_t length, const type_u256* key);
uint8_t CMS_sig_SignedAttr_hash(uint8_t* block, const type_u256* digest, const type_u256* key);
uint8_t CMS_sig_SignedAttr_2012(uint8_t* block, const void* data, uint32_t length,
                                const TSecretKey* key, uint8_t size);
uint8_t CMS_sig_SignedAttr_hash_2012(uint8_t* block, const THash* digest, const TSecretKey* key,
                                     uint8_t size);

// `certificate` is the signer's. Without content, the signature stands apart from it.
uint32_t CMS_SignedData_create(const void* content, uint32_t content_length, const uint8_t* block,
                               uint32_t block_length, const uint8_t* certificate,
                               uint8_t include_certificate, uint8_t* out);
uint32_t CMS_SignedData_create_2012(const void* content, uint32_t content_length,
                                    const uint8_t* block, uint32_t block_length,
                                    const uint8_t* certificate, uint8_t include_certificate,
                                    uint8_t* out, uint8_t size);

// A message is a buffer of the length that its header announces: compare that with what came in
// before any call. The parts point into it; those that are absent are null.
typedef struct cms_signed_data_t {
    uint8_t error;  // 1: this is no such message
    uint8_t* cert;
    uint32_t certLen;
    uint8_t* content;
    uint32_t contentLen;
    uint8_t* signedAttrs;
    uint32_t signedAttrsLen;
    uint8_t* sid;  // the signer certificate's issuer and serial number
    uint32_t sidLen;
    uint8_t* signature;
    uint32_t signatureLen;
} cms_signed_data_t;
cms_signed_data_t CMS_SignedData_parse(const uint8_t* message);
// 1: GOST R 34.11-94, 2: 2012 with 256 bits, 3: 2012 with 512 bits, 0: no such message.
uint8_t CMS_get_version(const uint8_t* message);

// These answer
//      3  the certificate has no key that could have signed
//      4  there is nothing to verify, or the certificate is of the other generation
//      5  the signature is valid
//      6  it is not, or it belongs to other data
//
// With signed attributes, the data or its digest may be null: then only the attributes are
// verified. The signature has 64 bytes, or 128 when the certificate's key has 512 bits. A message
// can name one size and bring a certificate of the other: CMS_get_version and
// x_509_get_gost_version must agree before its parts come here.
uint8_t CMS_SignedData_check(const uint8_t* signed_attributes, const void* unused, const void* data,
                             uint32_t length, const uint8_t* certificate,
                             const type_u512* signature);
uint8_t CMS_SignedData_check_hash(const uint8_t* signed_attributes, const void* unused,
                                  const void* digest, uint32_t digest_length,
                                  const uint8_t* certificate, const type_u512* signature);
uint8_t CMS_SignedData_check_2012(const uint8_t* signed_attributes, const void* unused,
                                  const void* data, uint32_t length, const uint8_t* certificate,
                                  const uint8_t* signature);
uint8_t CMS_SignedData_check_hash_2012(const uint8_t* signed_attributes, const void* unused,
                                       const THash* digest, const uint8_t* certificate,
                                       const uint8_t* signature);

// The digest inside signed attributes, or null.
uint8_t* CMS_SignedAttr_find_msg_digest_value_field(const uint8_t* signed_attributes);
// The text that a contentType attribute holds beside an identifier; null when there is none.
typedef struct cms_text_t {
    uint8_t* text;
    uint32_t length;
} cms_text_t;
cms_text_t CMS_SignedAttr_MIME_type(const uint8_t* signed_attributes);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
