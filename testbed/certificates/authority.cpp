#include "testbed/certificates/authority.h"

#include <openssl/ec.h>
#include <openssl/err.h>
#include <openssl/pkcs7.h>
#include <openssl/x509v3.h>

#include <stdexcept>

namespace testbed {
namespace {

template <typename T>
T* need(T* object) {
    if (!object) throw std::runtime_error(ERR_error_string(ERR_get_error(), nullptr));
    return object;
}

std::shared_ptr<EVP_PKEY> newKey() {
    return {need(EVP_EC_gen("P-256")), EVP_PKEY_free};
}

std::shared_ptr<ASN1_TIME> fromNow(std::time_t seconds) {
    return {need(ASN1_TIME_set(nullptr, std::time(nullptr) + seconds)), ASN1_TIME_free};
}

template <typename Writer, typename T>
std::string encode(Writer writer, T* object) {
    unsigned char* der = nullptr;
    const int length = writer(object, &der);
    const std::string bytes(der, der + length);
    OPENSSL_free(der);
    return bytes;
}

/// `add` is OpenSSL's function for the type.
template <typename T>
void extend(T* object, X509V3_CTX& context, const Extensions& extensions,
            int (*add)(T*, X509_EXTENSION*, int)) {
    for (const auto& [nid, value] : extensions) {
        const std::shared_ptr<X509_EXTENSION> extension(
            need(X509V3_EXT_conf_nid(nullptr, &context, nid, value.c_str())), X509_EXTENSION_free);
        add(object, extension.get(), -1);
    }
}

}  // namespace

std::string bundle(const std::vector<std::string>& certificates) {
    const std::shared_ptr<PKCS7> made(need(PKCS7_new()), PKCS7_free);
    PKCS7_set_type(made.get(), NID_pkcs7_signed);
    PKCS7_content_new(made.get(), NID_pkcs7_data);
    PKCS7_set_detached(made.get(), 1);
    for (const auto& der : certificates) {
        auto at = reinterpret_cast<const unsigned char*>(der.data());
        const std::shared_ptr<X509> certificate(
            need(d2i_X509(nullptr, &at, static_cast<long>(der.size()))), X509_free);
        PKCS7_add_certificate(made.get(), certificate.get());
    }
    return encode(i2d_PKCS7, made.get());
}

Authority::Authority(const std::string& name, const Authority* issuer, Period period,
                     const Extensions& extensions)
    : Authority(name, newKey()) {
    static long serial = 1'000'000;
    Extensions all{{NID_basic_constraints, "critical,CA:TRUE"},
                   {NID_subject_key_identifier, "hash"}};
    all.insert(all.end(), extensions.begin(), extensions.end());
    certificate_ = (issuer ? *issuer : *this).sign(name, ++serial, key_.get(), period, all);
}

Authority Authority::renewed(Period period, const Authority* issuer) const {
    Authority twin(name_, key_);
    const Authority& signer = issuer ? *issuer : twin;
    twin.certificate_ = signer.sign(
        name_, 1, key_.get(), period,
        {{NID_basic_constraints, "critical,CA:TRUE"}, {NID_subject_key_identifier, "hash"}});
    return twin;
}

std::string Authority::certificate() const {
    return encode(i2d_X509, certificate_.get());
}

long Authority::serial() const {
    return ASN1_INTEGER_get(X509_get0_serialNumber(certificate_.get()));
}

std::string Authority::issue(const std::string& name, long serial, Period period,
                             const Extensions& extensions) const {
    return encode(i2d_X509, sign(name, serial, newKey().get(), period, extensions).get());
}

std::string Authority::revocationList(const std::vector<long>& revoked, Period period,
                                      const Extensions& extensions) const {
    const std::shared_ptr<X509_CRL> list(need(X509_CRL_new()), X509_CRL_free);
    X509_CRL_set_version(list.get(), 1);
    X509_CRL_set_issuer_name(list.get(), X509_get_subject_name(certificate_.get()));
    X509_CRL_set1_lastUpdate(list.get(), fromNow(period.from).get());
    X509_CRL_set1_nextUpdate(list.get(), fromNow(period.to).get());
    const auto date = fromNow(-60);
    const std::shared_ptr<ASN1_INTEGER> number(need(ASN1_INTEGER_new()), ASN1_INTEGER_free);
    for (const long serial : revoked) {
        X509_REVOKED* const entry = need(X509_REVOKED_new());
        ASN1_INTEGER_set(number.get(), serial);
        X509_REVOKED_set_serialNumber(entry, number.get());
        X509_REVOKED_set_revocationDate(entry, date.get());
        X509_CRL_add0_revoked(list.get(), entry);
    }
    X509V3_CTX context;
    X509V3_set_ctx(&context, certificate_.get(), nullptr, nullptr, list.get(), 0);
    extend(list.get(), context, {{NID_authority_key_identifier, "keyid"}}, X509_CRL_add_ext);
    extend(list.get(), context, extensions, X509_CRL_add_ext);
    X509_CRL_sign(list.get(), key_.get(), EVP_sha256());
    return encode(i2d_X509_CRL, list.get());
}

/// Without a certificate of its own yet, the authority signs that.
std::shared_ptr<X509> Authority::sign(const std::string& name, long serial, EVP_PKEY* key,
                                      Period period, const Extensions& extensions) const {
    const std::shared_ptr<X509> made(need(X509_new()), X509_free);
    X509_set_version(made.get(), 2);
    ASN1_INTEGER_set(X509_get_serialNumber(made.get()), serial);
    X509_set1_notBefore(made.get(), fromNow(period.from).get());
    X509_set1_notAfter(made.get(), fromNow(period.to).get());
    X509_set_pubkey(made.get(), key);
    X509_NAME_add_entry_by_txt(X509_get_subject_name(made.get()), "CN", MBSTRING_UTF8,
                               reinterpret_cast<const unsigned char*>(name.c_str()), -1, -1, 0);
    X509* const issuer = certificate_ ? certificate_.get() : made.get();
    X509_set_issuer_name(made.get(), X509_get_subject_name(issuer));
    X509V3_CTX context;
    X509V3_set_ctx(&context, issuer, made.get(), nullptr, nullptr, 0);
    extend(made.get(), context, extensions, X509_add_ext);
    X509_sign(made.get(), key_.get(), EVP_sha256());
    return made;
}

}  // namespace testbed
