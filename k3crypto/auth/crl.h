// A certificate revocation list. Its signature, issuer and dates are not checked anywhere.
#pragma once

#include <cstdint>
#include <ctime>
#include <memory>
#include <string>

#include "common/api.h"
#include "k3crypto/auth/cert.h"

struct twcX509CRL_t;

class KVR_API CRL {
public:
    explicit CRL(const SecContainer& der);

    bool crlIsValid() const { return record_ != nullptr; }

    // Seconds since 1970, 0 when there is no such date.
    std::int64_t getLastUpdate() const;
    std::int64_t getNextUpdate() const;
    /// The issuer's common name in the list's own bytes.
    std::string getIssuer() const;

    /// By serial number alone, whoever issued the certificate. An entry counts once its date is
    /// over.
    bool revokes(const Cert& cert, std::time_t now = std::time(nullptr)) const;

private:
    std::shared_ptr<const twcX509CRL_t> record_;
};
