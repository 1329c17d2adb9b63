// Hand-made ASN.1 encodings, and damaged ones.
#pragma once

#include "testbed/vectors.h"

namespace der {

using vectors::Bytes;

/// One element: its identifier octet, the length, and the parts one after the other.
template <typename... Parts>
Bytes element(std::uint8_t tag, const Parts&... parts) {
    Bytes content;
    (content.insert(content.end(), parts.begin(), parts.end()), ...);
    const std::size_t n = content.size();
    Bytes out{tag};
    if (n >= 0x80) {
        out.push_back(0x83);
        out.push_back(static_cast<std::uint8_t>(n >> 16));
        out.push_back(static_cast<std::uint8_t>(n >> 8));
    }
    out.push_back(static_cast<std::uint8_t>(n));
    out.insert(out.end(), content.begin(), content.end());
    return out;
}

template <typename... Parts>
Bytes sequence(const Parts&... parts) {
    return element(0x30, parts...);
}

inline Bytes join(std::initializer_list<Bytes> parts) {
    Bytes out;
    for (const auto& part : parts) out.insert(out.end(), part.begin(), part.end());
    return out;
}

inline Bytes name(const std::string& text) {
    const Bytes commonName = {6, 3, 0x55, 4, 3};
    return sequence(element(0x31, sequence(commonName, element(0x0C, text))));
}

/// What a small certificate is made of. Its key is not GOST.
struct CertificateFields {
    Bytes version = {0xA0, 3, 2, 1, 2};
    Bytes algorithm = sequence(vectors::bytes("06082a8648ce3d040302"));  // of the signature
    Bytes issuer = name("Issuer");
    Bytes notBefore = element(0x17, std::string("300101000000Z")), notAfter = notBefore;
    Bytes tail{};  // unique identifiers and extensions
};

inline Bytes certificate(const CertificateFields& fields) {
    const Bytes serial = {2, 2, 0, 0x80};
    const Bytes key = sequence(sequence(vectors::bytes("06072a8648ce3d0201")), Bytes{3, 2, 0, 4});
    return sequence(
        sequence(fields.version, serial, fields.algorithm, fields.issuer,
                 sequence(fields.notBefore, fields.notAfter), name("Subject"), key, fields.tail),
        fields.algorithm, Bytes{3, 3, 0, 0xAB, 0xCD});
}

/// Hands `read` every truncation of the sample and every copy with one changed byte. Each comes in
/// memory of exactly its size, so that the sanitizers see a read beyond it.
template <typename Read>
void damage(const Bytes& sample, Read read) {
    for (std::size_t length = 0; length < sample.size(); ++length)
        read(Bytes(sample.begin(), sample.begin() + static_cast<std::ptrdiff_t>(length)));
    for (std::size_t i = 0; i < sample.size(); ++i)
        for (const int change : {0x01, 0x20, 0x80, 0xFF}) {
            Bytes changed = sample;
            changed[i] = static_cast<std::uint8_t>(changed[i] ^ change);
            read(changed);
        }
}

}  // namespace der
