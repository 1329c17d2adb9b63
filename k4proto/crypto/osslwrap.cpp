/*
 * Reads certificates, writes them as PEM or DER, and adds name entries and extensions to those
 * being built. Reading goes through parse and writing through a memory buffer in write. Both
 * functions for extensions share append and differ only in how they look the extension up.
 * Functions that return int give 0 for success and -1 after logging an error.
 */
#include "k4proto/crypto/osslwrap.h"

#include <openssl/conf.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include "k4proto/connection/log.h"
#include "k4proto/crypto/rand_adapter.h"

namespace osslwrap {
namespace {

// Null when the bytes do not start with a certificate. Bytes that follow it are ignored.
Certificate parse(const void* der, std::size_t length) {
    ensureOpenssl();
    auto at = static_cast<const unsigned char*>(der);
    return Certificate(d2i_X509(nullptr, &at, static_cast<long>(length)));
}

template <typename Bytes>
bool write(int (*writer)(BIO*, const X509*), const X509* certificate, Bytes& out) {
    // Lets callers pass the result of a failed parse straight on: it ends as false, with `out`
    // unchanged.
    if (!certificate) return false;
    const Bio memory(BIO_new(BIO_s_mem()));
    if (!memory || writer(memory.get(), certificate) != 1) return false;
    char* bytes;
    const long length = BIO_get_mem_data(memory.get(), &bytes);
    // The bytes belong to `memory` and vanish with it, so they are copied.
    out.assign(bytes, bytes + length);
    return true;
}

/// `make` builds an extension in the context it is given.
template <typename Make>
bool append(STACK_OF(X509_EXTENSION) * extensions, Make make) {
    ensureOpenssl();
    // Policies are refused without a configuration, be it an empty one.
    const Owned<CONF, NCONF_free> configuration(NCONF_new(nullptr));
    X509V3_CTX context;
    // There is no issuer, subject or request to consult, and the flag tells OpenSSL to do without
    // them.
    X509V3_set_ctx(&context, nullptr, nullptr, nullptr, nullptr, X509V3_CTX_TEST);
    X509V3_set_nconf(&context, configuration.get());
    Owned<X509_EXTENSION, X509_EXTENSION_free> extension(make(configuration.get(), &context));
    if (!extension || !sk_X509_EXTENSION_push(extensions, extension.get())) return false;
    // The stack keeps the pointer itself, so ownership is given up only after the push worked. On
    // failure the destructor frees the extension.
    extension.release();
    return true;
}

}  // namespace

// The first call of getInstance puts our random generator into OpenSSL, so this belongs before
// anything that draws random numbers.
void initOpenssl() {
    ensureOpenssl();
    RANDAdapter::getInstance();
}

// The caller frees the result with X509_free; it is null for unreadable data.
X509* getX509(const std::vector<char>& der) {
    return parse(der.data(), der.size()).release();
}

bool exportToPem(X509* certificate, std::string& pem) {
    return write(PEM_write_bio_X509, certificate, pem);
}
bool exportToPem(const unsigned char* der, std::size_t length, std::string& pem) {
    return exportToPem(parse(der, length).get(), pem);
}
bool exportToDer(X509* certificate, std::vector<unsigned char>& der) {
    return write(i2d_X509_bio, certificate, der);
}
bool exportToDer(X509* certificate, std::vector<char>& der) {
    return write(i2d_X509_bio, certificate, der);
}

// True for a certificate signed with the older gateways' algorithm. One that cannot be read gives
// false, just like one with another signature.
bool useTlsV_1_0(const std::vector<char>& certificateDer) {
    const auto certificate = parse(certificateDer.data(), certificateDer.size());
    return certificate && X509_get_signature_nid(certificate.get()) == oldSignatureNid();
}

// An empty value adds nothing and counts as success, so optional fields need no check by the
// caller. The -1 and 0 passed to OpenSSL append the entry at the end, as a component of its own.
int x509NameAddEntryByNID(X509_NAME* name, int nid, int type, const std::string& value) {
    if (value.empty()) return 0;
    const auto text = reinterpret_cast<const unsigned char*>(value.data());
    if (X509_NAME_add_entry_by_NID(name, nid, type, text, static_cast<int>(value.size()), -1, 0))
        return 0;
    k4proto::log::error(
        "osslwrap::x509NameAddEntryByNID, X509_NAME_add_entry_by_NID error: nid {}, {}", nid,
        lastError());
    return -1;
}

// Like the function above, but the field is text, such as "CN" or an identifier in dotted form.
int x509NameAddEntryByTxt(X509_NAME* name, const std::string& field, int type,
                          const std::string& value) {
    if (value.empty()) return 0;
    const auto text = reinterpret_cast<const unsigned char*>(value.data());
    if (X509_NAME_add_entry_by_txt(name, field.c_str(), type, text, static_cast<int>(value.size()),
                                   -1, 0))
        return 0;
    k4proto::log::error("osslwrap::x509NameAddEntryByTxt, X509_NAME_add_entry_by_txt error: {}",
                        lastError());
    return -1;
}

// `value` has the syntax of OpenSSL's configuration files, for example "critical,CA:TRUE" for the
// basic constraints.
int add_ext(STACK_OF(X509_EXTENSION) * extensions, int nid, const char* value) {
    if (append(extensions, [&](CONF* configuration, X509V3_CTX* context) {
            return X509V3_EXT_nconf_nid(configuration, context, nid, value);
        }))
        return 0;
    k4proto::log::error("osslwrap::add_ext, failed to add ext with nid {}, {}", nid, lastError());
    return -1;
}

// `name` is OpenSSL's short name of the extension, such as "keyUsage".
int add_ext_by_name(STACK_OF(X509_EXTENSION) * extensions, const char* name, const char* value) {
    if (append(extensions, [&](CONF* configuration, X509V3_CTX* context) {
            return X509V3_EXT_nconf(configuration, context, name, value);
        }))
        return 0;
    k4proto::log::error("osslwrap::add_ext_by_name, failed to add ext {}: {}", name, lastError());
    return -1;
}

}  // namespace osslwrap
