// Certificate requests made by libtwcrypt.
#pragma once

#include <twcrypt.h>

#include <cstdint>
#include <span>
#include <vector>

#include "common/hex.h"

namespace kvr::gost {

/// The extensions that clients ask for.
inline constexpr auto clientExtensions =
    "302f"
    // keyUsage: digitalSignature, nonRepudiation, keyEncipherment, keyAgreement
    "300e0603551d0f0101ff0404030203e8"
    // extKeyUsage: clientAuth, emailProtection
    "301d0603551d250416301406082b0601050507030206082b06010505070304"_hex;

/// Keys are on the curve CryptoPro-XchA. The fields are libtwcrypt's: once signed, `body` and
/// `signature` say what was.
struct CertRequest : twcPKCS10_t {
    CertRequest(const twcASNOid_t& key, const twcASNOid_t& digest);
    CertRequest(const CertRequest&) = delete;
    CertRequest& operator=(const CertRequest&) = delete;
    ~CertRequest();

    void addName(const twcASNOid_t& attribute, const twcASNType_t& type, const char* text);
    void addExtensions(std::span<const std::uint8_t> extensions);
    /// `der` receives the request. The public key has 64 bytes, the private one 32; neither is
    /// copied.
    twcStatus_t sign(const std::uint8_t* public_key, const std::uint8_t* private_key,
                     std::vector<std::uint8_t>& der);
};

}  // namespace kvr::gost
