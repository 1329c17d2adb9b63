#include "k3crypto/auth/cert.h"

#include <algorithm>
#include <array>
#include <optional>

#include "common/require.h"
#include "common/utf16.h"
#include "k3crypto/core/record.h"
#include "k3crypto/core/signature.h"
#include "k3crypto/log.h"

using namespace K3CRYPTO;

namespace {

// In the order of their identifiers. Of those that share the field `other`, the last one stays.
constexpr struct {
    const twcASNOid_t& attribute;
    std::string DistinguishedName::*field;
} attributes[] = {
    {twcASNOidid_at_commonName, &DistinguishedName::commonName},
    {twcASNOidid_at_surname, &DistinguishedName::surname},
    {twcASNOidid_at_serialNumber, &DistinguishedName::other},
    {twcASNOidid_at_countryName, &DistinguishedName::countryName},
    {twcASNOidid_at_localityName, &DistinguishedName::localityName},
    {twcASNOidid_at_stateOrProvinceName, &DistinguishedName::stateOrProvinceName},
    {twcASNOidid_at_streetAddress, &DistinguishedName::streetAddress},
    {twcASNOidid_at_organizationName, &DistinguishedName::organizationName},
    {twcASNOidid_at_organizationalUnitName, &DistinguishedName::organizationalUnitName},
    {twcASNOidid_at_title, &DistinguishedName::other},
    {twcASNOidid_at_description, &DistinguishedName::description},
    {twcASNOidid_at_name, &DistinguishedName::other},
    {twcASNOidid_at_givenName, &DistinguishedName::other},
    {twcASNOidid_at_initials, &DistinguishedName::other},
    {twcASNOidid_at_generationQualifier, &DistinguishedName::other},
    {twcASNOidid_at_dnQualifier, &DistinguishedName::other},
    {twcASNOidid_at_pseudonym, &DistinguishedName::other},
    {twcASNOidpkcs9_emailAddress, &DistinguishedName::emailAddress},
};

/// False: a text is malformed.
bool readName(const twcX509Name_t& name, DistinguishedName& out) {
    for (const auto& [attribute, field] : attributes) {
        const auto* value = findAttribute(name, attribute);
        if (!value) continue;
        const std::string_view bytes = text(value->value);
        const auto converted = value->type == &twcASNTypeBMPString
                                   ? kvr::fromUtf16(bytes)
                                   : std::optional<std::string>(bytes);
        if (!converted) return false;
        out.*field = *converted;
    }
    return true;
}

/// Also brings hours and minutes into their range.
std::string dateText(std::tm& date) {
    timegm(&date);
    char text[256];
    return {text, std::strftime(text, sizeof text, "%c", &date)};
}

std::shared_ptr<const PkiProperties> readProperties(const twcX509Cert_st& record) {
    PkiProperties out;
    if (!readName(record.subject, out.subject) || !readName(record.issuer, out.issuer)) return {};
    out.validFromTime = record.notBefore;
    out.validToTime = record.notAfter;
    out.validFrom = dateText(out.validFromTime);
    out.validTo = dateText(out.validToTime);
    return std::make_shared<PkiProperties>(std::move(out));
}

using PublicKey = std::array<unsigned char, Crypto::public_key_size>;

}  // namespace

Cert::Cert(const SecContainer& der)
    : record_(parseRecord(der, twcX509CertParseBinary, twcX509CertFree)) {
    if (record_) properties_ = readProperties(*record_);
    if (properties_) return;
    record_.reset();
    refused_ = std::make_shared<SecContainer>(der);
    Log::err("Cert::Parse: could not create parser");
}

const twcX509Cert_st& Cert::record() const {
    KVR_REQUIRE(IsValid());
    return *record_;
}

const PkiProperties& Cert::properties() const {
    KVR_REQUIRE(IsValid(), "PKI properties are not parsed (1)");
    return *properties_;
}

std::span<const unsigned char> Cert::der() const {
    if (!IsValid()) return {refused_->data(), refused_->size()};
    return {record_->asn.input.data, record_->asn.input.length};
}

std::string Cert::digest() const {
    const auto hash = Crypto::create_hash_12_context(512);
    hash->hash(der().data(), der().size());
    return {reinterpret_cast<const char*>(hash->result()), 64};
}

bool Cert::IsExpired(std::time_t now) const {
    if (!IsValid()) {
        Log::err("Cert::IsExpired: could not create x509 instance");
        return true;
    }
    if (now < secondsSince1970(record_->notBefore)) {
        Log::inf("X509Impl:check_validity: invalid notBefore field");
        return true;
    }
    if (now > secondsSince1970(record_->notAfter)) {
        Log::inf("X509Impl:check_validity: invalid notAfter field");
        return true;
    }
    return false;
}

int Cert::getClientVersion() const {
    const auto* algorithm = record().keyInfo.algorithm;
    if (algorithm == &twcASNOidid_twcsp_gost3410_2001_key) return 1;
    if (algorithm == &twcASNOidid_twcsp_gost3410_2012_key) return 2;
    if (algorithm == &twcASNOidid_GostR3410_2001) return 3;
    return -1;
}

bool Cert::public_key(unsigned char* out) const {
    std::fill_n(out, Crypto::public_key_size, 0);
    if (!IsValid() || record_->keyInfo.publicKey.length != Crypto::public_key_size) return false;
    std::copy_n(record_->keyInfo.publicKey.data, Crypto::public_key_size, out);
    return true;
}

bool Cert::isRootCert() const {
    return twcX509CertVerify(&record(), &record()) == TWC_STATUS_OK;
}

bool Cert::verifyOnRootCert(const Cert& root) const {
    const bool verified = twcX509CertVerify(&root.record(), &record()) == TWC_STATUS_OK;
    Log::err("verifyOnRootCert = %s;", verified ? "true" : "false");
    return verified;
}

int Cert::Check(const SecContainer& privateKey) const {
    KVR_REQUIRE(privateKey.size() == Crypto::private_key_size, "Cert::Check: incorrect key size");
    PublicKey ours, theirs;
    if (!public_key(ours.data())) {
        Log::err("Cert::Check: could not get public key");
        return -1;
    }
    if (!Crypto::create_sig_context()->generate_key_pair(theirs.data(), privateKey.data())) {
        Log::err("Cert::Check: generate_key_pair, from pkey");
        return -1;
    }
    if (ours == theirs) return 0;
    Log::err("Cert::Check: public key from cert different  public  key from private key");
    return -1;
}
