// The attributes of distinguished names, as certificates and revocation lists have them.
#pragma once

#include <array>

#include "k4proto/certificates/cert.h"

namespace crypto {

struct Attribute {
    const char* label;  // in Description::toString
    int nid;
    std::string Description::*value;
};
/// In the order of toString. The last one, the description, has no label and is not shown.
const std::array<Attribute, 16>& attributes();

/// What a text or a number of ASN.1 holds, as it is stored.
template <typename Bytes>
Bytes content(const ASN1_STRING* string) {
    if (!string) return {};
    const unsigned char* data = ASN1_STRING_get0_data(string);
    return Bytes(data, data + ASN1_STRING_length(string));
}

}  // namespace crypto
