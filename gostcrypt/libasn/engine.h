// The ASN.1 engine: decodes BER by type descriptors into a flat list of values, which Members reads
// and where an identifier or a time gets its meaning. Encodings are made by element().
#pragma once

#include "gostcrypt/include/twcrypt/x509.h"

twcStatus_t twcASNObjectInit(twcASNObject_t* object);
void twcASNObjectFree(twcASNObject_t* object);  // harmless on a zeroed object

/// Copies `input` and decodes its first element; a null type stands for anything. What follows that
/// element is ignored, as is what follows the last member of a SEQUENCE. On failure the object is
/// freed, and the status is one of these:
///
/// - TWC_STATUS_FAILED: another tag than expected, or no end of an indefinite length
/// - TWC_STATUS_SHORT_INPUT: the input ends within a header, or the header is impossible
/// - TWC_STATUS_BAD_FORMAT: a BIT STRING in pieces
/// - TWC_STATUS_STACK_DEPTH: nested too deeply
/// - TWC_STATUS_END: a member is missing
/// - TWC_STATUS_LENGTH_MISMATCH: an element is longer than what it is in
///
/// A value has the type of the member that it was read as ("issuer Name" is a Name), and a CHOICE
/// that of the alternative found. An explicit tag is a value of its own around the member. The
/// OCTET STRING of an extension has a child when the extension is known, and a BIT STRING has one
/// when its bits happen to be an encoding.
twcStatus_t twcASNObjectDecodeBinary(twcASNObject_t* object, const twcASNType_t* type,
                                     const binstr_t* input);

/// The value, or null beyond the last one.
twcASNValue_t* twcpASNObjectValue(const twcASNObject_t* object, uint64_t index);
/// 1 when the value carries the tag.
int twcpASNValueMatchTag(const twcASNValue_t* value, const twcASNTag_t* tag);
/// The root type.
const twcASNType_t* twcpASNTypeBase(const twcASNType_t* type);

/// The known identifier with these content octets, or null.
const twcASNOid_t* twcpASNOidTableLookup(const binstr_t* content);
/// A decoded UTCTime or GeneralizedTime as calendar fields. The date exists, but an offset from UTC
/// is added to hours and minutes as they stand, so these may leave their range.
twcStatus_t asnp_time2tm(struct tm* out, const twcASNValue_t* value);
