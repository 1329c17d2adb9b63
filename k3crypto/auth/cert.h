// One X.509 certificate: of the user, a gateway or an authority.
#pragma once

#include <ctime>
#include <memory>
#include <span>
#include <string>

#include "common/api.h"
#include "common/distinguishedname.h"
#include "k3crypto/auth/seccontainer.h"

struct twcX509Cert_st;

/// What a certificate says about itself.
struct PkiProperties {
    DistinguishedName issuer, subject;
    std::string validFrom, validTo;          // as the C library writes dates
    std::tm validFromTime{}, validToTime{};  // UTC
};

/// Copies share what was parsed.
class KVR_API Cert {
public:
    explicit Cert(const SecContainer& der);

    /// Whether the bytes are a certificate. If not, only this, IsExpired, Check, public_key, der
    /// and digest may be called.
    bool IsValid() const { return record_ != nullptr; }
    /// Also before its first day, and when it is no certificate.
    bool IsExpired(std::time_t now = std::time(nullptr)) const;

    const PkiProperties& properties() const;
    /// The bytes as they came when they are no certificate, to be shown or logged.
    std::span<const unsigned char> der() const;
    /// GOST R 34.11-2012 of the certificate, 64 bytes.
    std::string digest() const;
    /// 1: a GOST R 34.10-2001 key under the system's own identifier; 2: a 2012 key under the own
    /// identifier; 3: a 2001 key under the standard identifier; -1: any other.
    int getClientVersion() const;
    /// False, and zeros, for a key that has not 64 bytes.
    bool public_key(unsigned char* out) const;

    /// Whether it is signed with its own key, whatever the names say.
    bool isRootCert() const;
    /// Whether it is signed with the root's key.
    bool verifyOnRootCert(const Cert& root) const;
    /// 0: the 32-byte private key belongs to this certificate; else -1.
    int Check(const SecContainer& privateKey) const;

    /// For libtwcrypt's calls.
    const twcX509Cert_st& record() const;

private:
    std::shared_ptr<const twcX509Cert_st> record_;
    std::shared_ptr<const PkiProperties> properties_;
    std::shared_ptr<const SecContainer> refused_;  // what is no certificate
};
