/*
 * Reads certificates, bundles and CRLs into plain texts and numbers, and computes the Base64 and
 * NTLM answers for proxies. Input bytes go into a SecContainer, a Cert, CertChain or CRL parses
 * them, and small helpers turn names, times and raw bytes into what the interface returns. Each
 * parsed object is asked whether it is valid before its properties are used.
 */
#include <algorithm>
#include <limits>

#include "common/base64.h"
#include "common/ntlm/ntlm.h"
#include "k3crypto/auth/certchain.h"
#include "k3crypto/core/crypto.h"
#include "k3crypto/core/record.h"
#include "k3crypto/log.h"
#include "k3crypto/system.h"
#include "k3crypto/utils.h"

namespace {

// The view carries the length, so zero bytes inside the DER data do not end it.
SecContainer container(const char* bytes, std::size_t length) {
    return SecContainer(std::string_view(bytes, length));
}

// Takes the bytes as they are, zeros included; nothing is converted.
std::string text(std::span<const unsigned char> bytes) {
    return {bytes.begin(), bytes.end()};
}

/// The nearest time that the interface can tell.
template <class Seconds>
Seconds told(std::int64_t seconds) {
    using Limits = std::numeric_limits<Seconds>;
    // For 32-bit types, 4102444800 (the start of 2100) becomes 2147483647 when signed but fits
    // when unsigned, and -1 becomes 0 when unsigned. A plain cast would wrap around to a wrong
    // date.
    return static_cast<Seconds>(std::clamp<std::int64_t>(seconds, Limits::min(), Limits::max()));
}

// Empty parts keep their slashes, so a name without country and organization reads "Name//".
std::string shortName(const DistinguishedName& name) {
    return name.commonName + "/" + name.countryName + "/" + name.organizationName;
}

std::string describe(const PkiProperties& cert) {
    return "Subject: " + shortName(cert.subject) + ", issuer:  " + shortName(cert.issuer);
}

}  // namespace

bool Utils::getCrlInfo(const std::string& crl, K3Proto::CrlInfo* info) {
    // The braces matter: with parentheses this line would declare a function with a parameter
    // called crl.
    const CRL list{SecContainer(crl)};
    // Leaves before `info` is written, so the caller's values survive a failure.
    if (!list.crlIsValid()) return false;
    *info = {.lastUpdate = told<std::int32_t>(list.getLastUpdate()),
             .nextUpdate = told<std::int32_t>(list.getNextUpdate()),
             .issuer = list.getIssuer()};
    return true;
}

std::string Utils::getX509CertDescription(const char* cert, std::size_t length) {
    const Cert parsed(container(cert, length));
    if (parsed.IsValid()) return describe(parsed.properties());
    Log::err("Utils::getX509CertDescription: cert not valid");
    return {};
}

std::vector<std::string> Utils::getPkcs7ChainDescription(const char* bundle, std::size_t length) {
    const CertChain chain(container(bundle, length));
    if (chain.getChainList().empty())
        Log::err("Utils::getPkcs7ChainDescription: could not parse pkcs7 chain");
    std::vector<std::string> descriptions;
    // An invalid certificate still gets an entry, so positions in the result match those in the
    // chain.
    for (const Cert& cert : chain.getChainList())
        descriptions.push_back(cert.IsValid() ? describe(cert.properties()) : "???");
    return descriptions;
}

void Utils::splitServerChain(const char* bundle, std::size_t length, std::string& rootCert,
                             std::string& rootHash, std::vector<std::string>& otherCerts) {
    const CertChain chain(container(bundle, length));
    for (const Cert& cert : chain.getChainList()) {
        if (!cert.IsValid()) continue;
        // Certificates that are not roots are appended in the chain's order.
        if (!cert.isRootCert()) {
            otherCerts.push_back(text(cert.der()));
            continue;
        }
        // Hash and certificate are set together and so belong to the same root. If a bundle had
        // several, the last would win.
        rootHash = cert.digest();
        rootCert = text(cert.der());
    }
}

bool Utils::getX509CertDescription(const unsigned char* cert, std::size_t length,
                                   std::string& commonName, std::string& country,
                                   std::string& locality, std::string& state,
                                   std::string& organization, std::string& unit,
                                   std::string& description, std::string& email,
                                   unsigned int* notAfter, unsigned int* notBefore,
                                   K3Proto::ProtoVersion* version) {
    if (!cert) {
        // This overload logs under the name twcryptParseDN, which is the word to search for in a
        // log.
        Log::err("twcryptParseDN: bad cert_data");
        return false;
    }
    const Cert parsed(SecContainer(cert, length));
    if (!parsed.IsValid()) {
        Log::err("twcryptParseDN: cert not valid");
        return false;
    }
    // Bound by position: a change to the order or number of fields in PkiProperties must be
    // repeated here, or the dates and names get mixed up.
    const auto& [issuer, subject, from, to, fromTime, toTime] = parsed.properties();
    // From here on the outputs are written, before the kind of key is known. A caller that gets
    // false because of the key still has names and dates.
    commonName = subject.commonName;
    country = subject.countryName;
    locality = subject.localityName;
    state = subject.stateOrProvinceName;
    organization = subject.organizationName;
    unit = subject.organizationalUnitName;
    description = subject.description;
    email = subject.emailAddress;
    *notAfter = told<unsigned>(K3CRYPTO::secondsSince1970(toTime));
    *notBefore = told<unsigned>(K3CRYPTO::secondsSince1970(fromTime));
    if (!version) return true;
    // The client version counts from one and ProtoVersion from zero: 1 becomes OwnGost2001, 2
    // Gost2012 and 3 Gost2001. A negative number means a kind of key without such a version, and
    // `version` stays untouched.
    const int algorithm = parsed.getClientVersion();
    if (algorithm < 0) return false;
    *version = static_cast<K3Proto::ProtoVersion>(algorithm - 1);
    return true;
}

std::string Utils::base64_encode(const unsigned char* data, std::size_t length) {
    return kvr::encode64({data, length});
}

std::string Utils::base64_decode(const std::string& text) {
    return kvr::decode64(text);
}

void Utils::getNTLM2SessionResponse(const std::string& password,
                                    const unsigned char* serverChallenge,
                                    std::size_t challengeLength, std::string& lmResponse,
                                    std::string& ntResponse) {
    kvr::ntlm::Block clientChallenge;
    // A fresh client challenge for each call makes the answers differ even for the same password
    // and server challenge.
    Crypto::fill_random_weak(clientChallenge.data(), clientChallenge.size());
    const auto [lm, nt] =
        kvr::ntlm::answer(password, {serverChallenge, challengeLength}, clientChallenge);
    // Appended, not assigned, so whatever the caller has already put there stays in front.
    lmResponse += text(lm);
    ntResponse += text(nt);
}

void Utils::calc_resp(unsigned char* key, unsigned char* data, unsigned char* out) {
    kvr::ntlm::Key password;
    kvr::ntlm::Block block;
    // The sizes of the fixed arrays decide how much is read from the bare pointers, so shorter
    // buffers would be read past their end.
    std::copy_n(key, password.size(), password.begin());
    std::copy_n(data, block.size(), block.begin());
    std::ranges::copy(kvr::ntlm::encrypt(password, block), out);
}
