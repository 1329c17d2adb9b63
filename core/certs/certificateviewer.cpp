#include "core/certs/certificateviewer.h"

#include <openssl/x509v3.h>

#include <algorithm>
#include <ctime>
#include <fstream>
#include <iterator>
#include <optional>

#include "common/text.h"
#include "core/misc.h"
#include "k4proto/certificates/p7b.h"

using osslwrap::extension;

namespace {

std::optional<std::int64_t> seconds(const ASN1_TIME* time) {
    std::tm utc;
    if (!time || !ASN1_TIME_to_tm(time, &utc)) return {};
    return utc_time_to_seconds(&utc);
}

}  // namespace

CertificateViewer::CertificateViewer(const void* data, unsigned int size) {
    load(data, size);
}

CertificateViewer::CertificateViewer(const std::string& path) {
    load(path);
}

CertificateViewer::CertificateViewer(const std::vector<char>& data)
    : CertificateViewer(data.data(), static_cast<unsigned>(data.size())) {}

bool CertificateViewer::load(const void* data, unsigned int size) {
    if (X509* const certificate = osslwrap::decode(data, size, d2i_X509, PEM_read_bio_X509))
        certificates_.push_back(std::make_shared<crypto::x509Cert>(certificate));
    else if (crypto::p7b bundle; bundle.load(static_cast<const unsigned char*>(data), size))
        certificates_.insert(certificates_.end(), bundle.getCerts().begin(),
                             bundle.getCerts().end());
    return !isEmpty();
}

bool CertificateViewer::load(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    return !bytes.empty() && load(bytes.data(), static_cast<unsigned>(bytes.size()));
}

std::set<std::string> CertificateViewer::extractCdps(const crypto::x509Cert& certificate) const {
    std::set<std::string> points;
    // Some authorities write the addresses in quotes.
    for (const auto& point : certificate.getCRLDistributionPoints())
        points.emplace(kvr::trim(point, " \t\n\v\f\r\"'"));
    return points;
}

std::set<std::string> CertificateViewer::getCrlDistributionPoints() const {
    constexpr int mostPoints = 100;  // nobody has as many, but for filling the memory
    std::set<std::string> points;
    for (const auto& certificate : certificates_) {
        auto own = extractCdps(*certificate);
        if (own.size() > mostPoints) own.erase(std::next(own.begin(), mostPoints), own.end());
        points.merge(own);
    }
    return points;
}

std::set<std::string> CertificateViewer::getSubjectAlternativeNames(
    const crypto::x509Cert& certificate, int kind) const {
    std::set<std::string> names;
    const auto found =
        extension<GENERAL_NAMES, GENERAL_NAMES_free>(certificate.record(), NID_subject_alt_name);
    for (int i = 0; i < sk_GENERAL_NAME_num(found.get()); ++i) {
        int type;
        const void* const name =
            GENERAL_NAME_get0_value(sk_GENERAL_NAME_value(found.get(), i), &type);
        // The other kinds are no texts.
        if (type == kind && (type == GEN_URI || type == GEN_DNS || type == GEN_EMAIL))
            names.insert(osslwrap::content<std::string>(static_cast<const ASN1_STRING*>(name)));
    }
    return names;
}

std::string CertificateViewer::getSubjectAlternativeUri(const std::string& scheme) const {
    const std::string start = scheme + "://";
    for (const auto& certificate : certificates_)
        for (const auto& name : getSubjectAlternativeNames(*certificate, GEN_URI))
            if (const auto at = name.find(start); at != name.npos)
                return name.substr(at + start.size());
    return {};
}

std::shared_ptr<PrivateKeyUsagePeriod> CertificateViewer::getPrivateKeyUsagePeriod() const {
    if (isEmpty()) return {};
    const auto found = extension<PKEY_USAGE_PERIOD, PKEY_USAGE_PERIOD_free>(
        certificates_.front()->record(), NID_private_key_usage_period);
    if (!found) return {};
    PrivateKeyUsagePeriod period;
    period.notBefore = seconds(found->notBefore).value_or(period.notBefore);
    period.notAfter = seconds(found->notAfter).value_or(period.notAfter);
    return std::make_shared<PrivateKeyUsagePeriod>(period);
}

std::shared_ptr<CertValidityPeriod> CertificateViewer::getCertValidityPeriod() const {
    if (isEmpty()) return {};
    const auto notBefore = seconds(X509_get0_notBefore(certificates_.front()->record()));
    const auto notAfter = seconds(X509_get0_notAfter(certificates_.front()->record()));
    if (!notBefore || !notAfter) return {};
    return std::make_shared<CertValidityPeriod>(CertValidityPeriod{*notBefore, *notAfter});
}

std::shared_ptr<PrivateKeyUsagePeriod>
CertificateViewer::generatePrivateKeyUsagePeriodFromCertValidityPeriod() const {
    const auto validity = getCertValidityPeriod();
    if (!validity) return {};
    PrivateKeyUsagePeriod period{validity->notBefore, validity->notBefore};
    const std::time_t start = validity->notBefore;
    if (std::tm local; localtime_r(&start, &local)) {
        local.tm_year += 1;
        local.tm_mon += 3;
        period.notAfter = std::mktime(&local);
    }
    return std::make_shared<PrivateKeyUsagePeriod>(period);
}

bool CertificateViewer::isCA() const {
    return std::ranges::all_of(certificates_, [](const auto& each) { return each->isCA(); });
}

bool CertificateViewer::hasPurpose(int purpose) const {
    return std::ranges::all_of(certificates_, [&](const auto& each) {
        return X509_check_purpose(each->record(), purpose, 0) == 1;
    });
}

bool CertificateViewer::hasClientPurpose() const {
    return hasPurpose(X509_PURPOSE_SSL_CLIENT) || hasPurpose(X509_PURPOSE_ANY);
}

bool CertificateViewer::hasServerPurpose() const {
    return hasPurpose(X509_PURPOSE_SSL_SERVER) || hasPurpose(X509_PURPOSE_ANY);
}
