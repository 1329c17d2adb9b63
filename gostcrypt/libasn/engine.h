// The ASN.1 engine: decodes BER by type descriptors into a flat list of values, and encodes such a
// list.
//
// Parsers walk the values with an iterator; builders append values, and the encoder writes them.
#pragma once

#include "gostcrypt/include/twcrypt/x509.h"

// ---- objects

twcStatus_t twcASNObjectInit(twcASNObject_t* object);
void twcASNObjectFree(twcASNObject_t* object);  // harmless on a zeroed object

/// Copies `input` and decodes its first element; a null type stands for anything. What follows that
/// element is ignored, as is what follows the last member of a SEQUENCE. On failure the object is
/// freed and the status is
///   TWC_STATUS_FAILED           another tag than expected, or no end of an indefinite length
///   TWC_STATUS_SHORT_INPUT      the input ends within a header, or a header has an impossible
///   value TWC_STATUS_BAD_FORMAT       a BIT STRING in pieces TWC_STATUS_STACK_DEPTH      nested
///   too deeply TWC_STATUS_END              a member is missing TWC_STATUS_LENGTH_MISMATCH  an
///   element is longer than what it is in
twcStatus_t twcASNObjectDecodeBinary(twcASNObject_t* object, const twcASNType_t* type,
                                     const binstr_t* input);

const twcASNType_t* twcpASNTypeBase(const twcASNType_t* type);  // the root type
twcASNValue_t* twcpASNObjectValue(const twcASNObject_t* object,
                                  uint64_t index);  // null beyond the end
/// 1 when the value carries the tag.
int twcpASNValueMatchTag(const twcASNValue_t* value, const twcASNTag_t* tag);

// ---- reading
//
// A value has the type of the member it was read as ("issuer Name" is a Name), and a CHOICE that of
// the alternative found. An explicit tag is a value of its own around the member. A BIT STRING
// whose bits happen to be an encoding has that as its child, so step over it with NextSibling; the
// OCTET STRING of an extension has a child when the extension is known.

struct twcASNObjectIterator_t {
    const twcASNObject_t* object;
    uint64_t index;
    const twcASNValue_t* value;  // null past the end
    void* user;                  // what the parser fills
};

// Each answers TWC_STATUS_END when there is no such value.
twcStatus_t twcpASNObjectIteratorInit(twcASNObjectIterator_t* it, const twcASNObject_t* object,
                                      void* user);
twcStatus_t twcpASNObjectIteratorNext(twcASNObjectIterator_t* it);         // children come first
twcStatus_t twcpASNObjectIteratorNextSibling(twcASNObjectIterator_t* it);  // past all descendants
twcStatus_t twcpASNObjectIteratorSkip(twcASNObjectIterator_t* it, uint64_t count);
int twcpASNObjectIteratorValidate(const twcASNObjectIterator_t* it);  // 1: past the last value

// ---- building

struct twcASNEncodeIterator_t {
    twcASNObject_t* object;
    int64_t parent;  // index of the value that is open, -1 at the top
    void* user;
};

twcStatus_t twcpASNEncodeIteratorInit(twcASNEncodeIterator_t* it, twcASNObject_t* object,
                                      void* user);
/// Appends a value. `depth` 1 opens it for children, 0 stays on this level, -n closes n levels
/// afterwards. The blob's bytes must stay until the object is encoded.
///   type and blob: the blob is the content (for an OBJECT IDENTIFIER, its complete encoding)
///   type alone:    no content but the children
///   blob alone:    a complete encoding, copied as it is
///   neither:       only closes levels
/// An OBJECT IDENTIFIER without a blob is TWC_STATUS_BAD_FORMAT.
twcStatus_t twcpASNEncodeIteratorAdd(twcASNEncodeIterator_t* it, const twcASNType_t* type,
                                     const binstr_t* blob, int depth);
/// Serialises into `out`, which the caller releases with binstr_free.
twcStatus_t twcpASNObjectEncode(twcASNObject_t* object, binstr_t* out);

// ---- identifiers and times

/// The known identifier with these content octets, or null.
const twcASNOid_t* twcpASNOidTableLookup(const binstr_t* content);
/// A decoded UTCTime or GeneralizedTime as calendar fields. The date exists, but an offset from UTC
/// is added to hours and minutes as they stand, so these may leave their range.
twcStatus_t asnp_time2tm(struct tm* out, const twcASNValue_t* value);
