// Making ASN.1 encodings, from the inside out.
#pragma once

#include <initializer_list>
#include <span>
#include <vector>

#include "gostcrypt/include/twcrypt/x509.h"

namespace twc {

using Encoding = std::vector<uint8_t>;

/// One element of the type, with the parts one behind the other as its content. Throws
/// std::length_error where that has 16 MB or more.
Encoding element(const twcASNType_t& type, std::initializer_list<std::span<const uint8_t>> parts);

inline void append(Encoding& out, std::span<const uint8_t> more) {
    out.insert(out.end(), more.begin(), more.end());
}

/// A string of the library as a part.
inline std::span<const uint8_t> part(const binstr_t& string) {
    return {string.data, string.length};
}
inline std::span<const uint8_t> part(const twcASNOid_t& oid) {
    return part(*oid.der);
}

}  // namespace twc
