#include "k4proto/tls/crypto_utils.h"

#include <algorithm>

#include "k4proto/keys/keypair.h"
#include "k4proto/keys/pkey_container.h"
#include "k4proto/log.h"
#include "k4proto/tls/cred_provider.h"

using k4proto::log::fail;

namespace crypto {
namespace {

constexpr BundleTexts bundleTexts{.empty = "validateCustomP7B p7b is empty",
                                  .noSelfSigned = "validateCustomP7B, no self signed certificate",
                                  .notActive = "validateCustomP7B CaCertificateNotActive",
                                  .expired = "validateCustomP7B CaCertificateTimeExpired",
                                  .revoked = "validateCustomP7B RootCertificateRevoke"};
constexpr CertificateTexts certificateTexts{
    .notActive = "validateCustomX509 UserCertificateNotActive",
    .expired = "validateCustomX509 UserCertificateTimeExpired",
    .empty = "validateCustomX509 p7b is empty",
    .noRoot = "validateCustomX509 NoRootCert",
    .revoked = "validateCustomX509 UserCertificateRevoke"};

}  // namespace

cryptoError checkBundle(const Certificates& bundle, const crl_ossl* crl, const BundleTexts& texts) {
    if (bundle.empty()) return fail(cryptoError::NoRootCert, texts.empty);
    if (std::ranges::none_of(bundle, [](const auto& c) { return c->isSelfSigned(); }))
        return fail(cryptoError::InvalidData, texts.noSelfSigned);
    for (const auto& certificate : bundle) {
        if (!certificate->checkValidNotBefore())
            return fail(cryptoError::CaCertificateNotActive, texts.notActive);
        if (!certificate->checkValidNotAfter())
            return fail(cryptoError::CaCertificateTimeExpired, texts.expired);
        if (crl && !crl->check(certificate))
            return fail(cryptoError::RootCertificateRevoke, texts.revoked);
    }
    return cryptoError::NoError;
}

cryptoError checkCertificate(const std::shared_ptr<x509Cert>& certificate,
                             const Certificates& bundle, const crl_ossl* crl,
                             const CertificateTexts& texts) {
    if (!certificate->checkValidNotBefore())
        return fail(cryptoError::UserCertificateNotActive, texts.notActive);
    if (!certificate->checkValidNotAfter())
        return fail(cryptoError::UserCertificateTimeExpired, texts.expired);
    if (bundle.empty()) return fail(cryptoError::NoRootCert, texts.empty);
    if (!certificate->validateOn(*bundle.front()))
        return fail(cryptoError::NoRootCert, texts.noRoot);
    if (crl && !crl->check(certificate))
        return fail(cryptoError::UserCertificateRevoke, texts.revoked);
    return cryptoError::NoError;
}

cryptoError validateCustomP7B(const std::vector<char>& p7b, const std::vector<char>& crl,
                              bool needCrl) {
    crypto::p7b bundle;
    if (!bundle.load(p7b))
        return fail(cryptoError::InvalidData, "validateCustomP7B failed to load p7b");
    std::unique_ptr<crl_ossl> list;
    if (needCrl) {
        k4proto::log::debug("validateCustomP7B try load CRL {}", crl.size());
        list = std::make_unique<crl_ossl>(crl.data(), crl.size());
        if (!list->isValid())
            return fail(cryptoError::InvalidData, "validateCustomP7B failed to load CRL");
    }
    return checkBundle(bundle.getCerts(), list.get(), bundleTexts);
}

cryptoError validateCustomP7B(const Certificates& certificates) {
    return checkBundle(certificates, nullptr, bundleTexts);
}

cryptoError validateCustomX509(const std::vector<char>& cert, const std::vector<char>& p7b,
                               const std::vector<char>& crl, bool needCrl) {
    const auto certificate = std::make_shared<x509Cert>();
    if (!certificate->load(cert))
        return fail(cryptoError::InvalidData, "validateCustomX509 user certificate wrong format");
    crypto::p7b bundle;
    if (!bundle.load(p7b))
        return fail(cryptoError::NoRootCert, "validateCustomX509 failed to load p7b");
    std::unique_ptr<crl_ossl> list;
    if (needCrl) {
        k4proto::log::debug("validateCustomX509 try load CRL {}", crl.size());
        list = std::make_unique<crl_ossl>(crl.data(), crl.size());
        if (!list->isValid())
            return fail(cryptoError::InvalidData, "validateCustomX509 failed to load CRL");
    }
    return checkCertificate(certificate, bundle.getCerts(), list.get(), certificateTexts);
}

cryptoError validateCustomX509(const std::vector<char>& cert, const Certificates& issuers) {
    const auto certificate = std::make_shared<x509Cert>();
    if (!certificate->load(cert))
        return fail(cryptoError::InvalidData, "validateCustomX509 user certificate wrong format");
    return checkCertificate(certificate, issuers, nullptr, certificateTexts);
}

cryptoError checkPkeyPasswordNoMac(const std::vector<char>& cert,
                                   const std::vector<char>& container,
                                   const std::vector<char>& password) {
    const auto box = createPcks15Container();
    if (!box->load(container))
        return fail(cryptoError::InvalidData, "checkPkeyPassword: failed to load PKCS15");
    K4MaskedSecContainer<32> key;
    const K4SecContainer secret(std::string_view(password.data(), password.size()));
    if (const auto error = box->extractPkey(key, secret); error != cryptoError::NoError)
        return fail(error, "checkPkeyPassword: failed to extract Pkey");
    x509Cert certificate;
    if (!certificate.load(cert))
        return fail(cryptoError::InvalidData, "checkPkeyPassword user certificate wrong format");
    K4FixedSecContainer<64> expected, derived;
    if (!certificate.getPublicKey(expected))
        return fail(cryptoError::InvalidData,
                    "checkPkeyPassword user certificate !extractPublicKey");
    if (!generateKeyPair(key, derived))
        return fail(cryptoError::InvalidData, "checkPkeyPassword !generateKeyPair");
    if (derived != expected)
        return fail(cryptoError::WrongPassword, "checkPkeyPassword wrong password");
    return cryptoError::NoError;
}

}  // namespace crypto
