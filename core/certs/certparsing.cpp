// What the processor reads out of certificates, bundles, revocation lists and descriptions.

#include <sstream>

#include "core/certs/certprocessor.h"
#include "core/certs/encoding.h"
#include "core/certs/revocationlists.h"
#include "core/log/log.h"
#include "k3crypto/auth/certchain.h"

using namespace kvr;

namespace UserInterface {

CertProps CertProcessor::parseCrl(const SecContainer& crl) {
    return RevocationList(crl).properties;
}

CertProps CertProcessor::parseRootCert(const SecContainer& certificate) {
    const auto bundle = ::CertChain(certificate).createCertChain();
    const Cert first = bundle.empty() ? Cert(certificate) : bundle.front();
    return first.IsValid() ? CertProps(first.properties()) : CertProps();
}

CertProps CertProcessor::parseRootCert4(const KvrSecContainer& certificate) {
    const auto certificates = readCertificates(toVector(certificate));
    if (!certificates.empty()) return CertProps(*certificates.front());
    log::debug("CA Cert not parsed");
    return {};
}

std::vector<CertProps> CertProcessor::parseRootP7b(const KvrSecContainer& bundle) {
    crypto::p7b parsed;
    if (!parsed.load(bundle.data(), bundle.size())) return {};
    std::vector<CertProps> properties;
    for (const auto& certificate : parsed.getCerts()) properties.emplace_back(*certificate);
    return properties;
}

CertProps CertProcessor::ParseCertInfoStr(const std::string& description) {
    constexpr std::string_view start = "Subject: ", middle = ", issuer:  ";
    const std::size_t subject = description.find(start);
    const std::size_t issuer =
        subject == description.npos ? subject : description.find(middle, subject + start.size());
    if (issuer == description.npos) return {};

    const auto parse = [](const std::string& text) {
        KvrDn name;
        const auto parts = split(text, '/');
        if (!parts.empty()) name.commonName = parts[0];
        if (parts.size() >= 3) {
            name.country = parts[1];
            name.organization = parts[2];
        }
        return name;
    };
    CertProps properties;
    const std::size_t begin = subject + start.size();
    properties.subject = parse(description.substr(begin, issuer - begin));
    properties.issuer = parse(description.substr(issuer + middle.size()));
    return properties;
}

std::vector<std::string> CertProcessor::split(const std::string& text, char delimiter) {
    std::vector<std::string> parts;
    std::istringstream rest(text);
    for (std::string part; std::getline(rest, part, delimiter);) parts.push_back(part);
    return parts;
}

bool CertProcessor::checkIfCertPresent(const SecContainer& certificate) {
    return checkIfCertPresent(certificate, "");
}

bool CertProcessor::checkIfCertPresent(const SecContainer& certificate, const std::string& user) {
    const std::unique_ptr<CertStorage> store(CertStorage::Open(user, CertStorage::ServerCerts));
    return store && store->getCertIndex(certificate) != -2;
}

}  // namespace UserInterface
