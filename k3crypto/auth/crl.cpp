#include "k3crypto/auth/crl.h"

#include <algorithm>

#include "k3crypto/core/record.h"
#include "k3crypto/log.h"

using namespace K3CRYPTO;

CRL::CRL(const SecContainer& der)
    : record_(parseRecord(der, twcX509CRLParseBinary, twcX509CRLFree)) {
    if (!record_) Log::err("LoadCRL twcX509CRLParseBinary error");
}

std::int64_t CRL::getLastUpdate() const {
    return record_ ? secondsSince1970(record_->thisUpdate) : 0;
}

std::int64_t CRL::getNextUpdate() const {
    return record_ && record_->nextUpdate.tm_mday ? secondsSince1970(record_->nextUpdate) : 0;
}

std::string CRL::getIssuer() const {
    const auto* name =
        record_ ? findAttribute(record_->issuer, twcASNOidid_at_commonName) : nullptr;
    return name ? std::string(text(name->value)) : std::string();
}

bool CRL::revokes(const Cert& cert, std::time_t now) const {
    if (!record_ || !cert.IsValid()) return false;
    const std::span entries(static_cast<const twcX509CRLEntry_t*>(record_->entries.data),
                            record_->entries.count);
    return std::ranges::any_of(entries, [&](const twcX509CRLEntry_t& entry) {
        return binstr_equals(&entry.serialNumber, &cert.record().serialNumber) &&
               secondsSince1970(entry.revocationDate) < now;
    });
}
