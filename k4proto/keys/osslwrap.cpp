/*
 * Converts private keys and certificates between raw bytes and OpenSSL's objects, and adds names
 * and extensions to requests. A private key gets its algorithm and curve from the certificate it
 * belongs to, is wrapped as PKCS #8 and then turned into an OpenSSL key. Parsing goes through one
 * helper that starts OpenSSL first, and both export formats share one writer. Functions that
 * return a raw pointer pass ownership to the caller, with null for failure.
 */
#include "k4proto/keys/osslwrap.h"

#include <openssl/conf.h>
#include <openssl/ec.h>
#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/provider.h>
#include <openssl/x509v3.h>

#include <algorithm>

#include "k4proto/keys/rand_adapter.h"
#include "k4proto/log.h"

namespace osslwrap {
namespace {

Certificate parse(const void* der, std::size_t length) {
    ensureOpenssl();
    auto at = static_cast<const unsigned char*>(der);
    return Certificate(d2i_X509(nullptr, &at, static_cast<long>(length)));
}

using Encoded = Owned<ASN1_STRING, ASN1_STRING_free>;

/// The parameters of a key's algorithm: a sequence that names the parameter set. Null when there is
/// none of that number.
Encoded parameters(int paramsetNid) {
    const ASN1_OBJECT* name = OBJ_nid2obj(paramsetNid);
    const int length = name ? i2d_ASN1_OBJECT(name, nullptr) : 0;
    // Up to 127, DER writes a length in one byte, which is all that the header below has room for.
    if (length <= 0 || length > 127) return nullptr;
    // A tag and a length go in front of the identifier: CryptoPro-A takes 9 bytes, so the sequence
    // is 30 09 and those, 11 in all.
    std::vector<unsigned char> der(2 + static_cast<std::size_t>(length));
    der[0] = 0x30;
    der[1] = static_cast<unsigned char>(length);
    unsigned char* at = der.data() + 2;
    i2d_ASN1_OBJECT(name, &at);
    Encoded sequence(ASN1_STRING_type_new(V_ASN1_SEQUENCE));
    if (sequence) ASN1_STRING_set(sequence.get(), der.data(), static_cast<int>(der.size()));
    return sequence;
}

/// For private keys. OpenSSL's own decoders know none of GOST, but each that tries leaves copies of
/// the key in memory.
OSSL_LIB_CTX* withoutDecoders() {
    // A library context of its own, so that loading the "null" provider leaves the default context
    // as it is. It is made once and kept until the process ends.
    static OSSL_LIB_CTX* const context = [] {
        OSSL_LIB_CTX* const made = OSSL_LIB_CTX_new();
        OSSL_PROVIDER_load(made, "null");
        return made;
    }();
    return context;
}

template <typename Bytes>
bool write(int (*writer)(BIO*, const X509*), const X509* certificate, Bytes& out) {
    // Lets callers pass on the result of a failed parse unchecked.
    if (!certificate) return false;
    const Bio memory(BIO_new(BIO_s_mem()));
    if (!memory || writer(memory.get(), certificate) != 1) return false;
    char* bytes;
    // The bytes still belong to `memory`, so they are copied before it goes out of scope.
    const long length = BIO_get_mem_data(memory.get(), &bytes);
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
    // There is no certificate or request to refer to, and the test flag tells the extension's
    // builder so.
    X509V3_set_ctx(&context, nullptr, nullptr, nullptr, nullptr, X509V3_CTX_TEST);
    X509V3_set_nconf(&context, configuration.get());
    Owned<X509_EXTENSION, X509_EXTENSION_free> extension(make(configuration.get(), &context));
    if (!extension || !sk_X509_EXTENSION_push(extensions, extension.get())) return false;
    // The stack owns the extension only after a successful push; until then the local pointer
    // frees it on failure.
    extension.release();
    return true;
}

}  // namespace

void initOpenssl() {
    ensureOpenssl();
    RANDAdapter::getInstance();
}

EVP_PKEY* convertToEVP_PKEY(const unsigned char* key, int length, int pkeyNid, int paramsetNid) {
    ensureOpenssl();
    // The older gateways' keys are of the same algorithm, and the standard number is the one that
    // the GOST engine handles.
    if (pkeyNid == oldKeyNid()) pkeyNid = NID_id_GostR3410_2012_256;
    const Owned<PKCS8_PRIV_KEY_INFO, PKCS8_PRIV_KEY_INFO_free> info(PKCS8_PRIV_KEY_INFO_new());
    Encoded paramset = parameters(paramsetNid);
    const auto size = static_cast<std::size_t>(length);
    const auto reversed = static_cast<unsigned char*>(OPENSSL_malloc(size));
    // OpenSSL's own allocator is needed here, because `info` frees this buffer later.
    if (reversed) std::reverse_copy(key, key + size, reversed);
    if (!info || !paramset || !reversed ||
        !PKCS8_pkey_set0(info.get(), OBJ_nid2obj(pkeyNid), 0, V_ASN1_SEQUENCE, paramset.get(),
                         reversed, length)) {
        // A failed `PKCS8_pkey_set0` takes over nothing, so the copy of the key is wiped here,
        // while `paramset` and `info` free themselves.
        OPENSSL_clear_free(reversed, size);
        return nullptr;
    }
    paramset.release();  // `info` owns both now, and wipes the key
    EVP_PKEY* converted = EVP_PKCS82PKEY_ex(info.get(), withoutDecoders(), nullptr);
    if (converted)
        ERR_clear_error();  // it leaves errors even then
    else
        k4proto::log::debug("osslwrap::convertToEVP_PKEY failed, pkeyNid = {}", pkeyNid);
    return converted;
}

EVP_PKEY* makeOpenSSLKey(const K4MaskedSecContainer<32>& key,
                         const std::vector<char>& certificateDer) {
    const Certificate certificate(getX509(certificateDer));
    if (!certificate) {
        k4proto::log::error("osslwrap::makeOpenSSLKey,   getX509");
        return nullptr;
    }
    const EVP_PKEY* subject = X509_get0_pubkey(certificate.get());
    const int pkeyNid = subject ? EVP_PKEY_get_id(subject) : NID_undef;
    // A certificate with an older gateway's key passes too, since its key is decoded under the
    // standard 2012 number. Without the GOST engine there is no decoded key, and the call ends
    // here.
    if (pkeyNid != NID_id_GostR3410_2001 && pkeyNid != NID_id_GostR3410_2012_256) {
        k4proto::log::error("osslwrap::makeOpenSSLKey,  wrong pkey_nid == -1");
        return nullptr;
    }
    const auto point = static_cast<const EC_KEY*>(EVP_PKEY_get0(subject));
    // The curve is taken from the certificate's public key, so that both halves of the pair share
    // one parameter set.
    const int paramsetNid = EC_GROUP_get_curve_name(EC_KEY_get0_group(point));
    k4proto::log::debug("osslwrap::makeOpenSSLKey pkey_nid: {} paramset_nid: {}",
                        OBJ_nid2sn(pkeyNid), OBJ_nid2sn(paramsetNid));

    K4SecContainer number = key.body();
    // `convertToEVP_PKEY` reverses its input, so this first reversal restores the order of `key`:
    // 01 02 03 goes in as 03 02 01 and is stored as 01 02 03.
    std::reverse(number.data(), number.data() + number.size());
    return convertToEVP_PKEY(number.data(), static_cast<int>(number.size()), pkeyNid, paramsetNid);
}

X509* getX509(const std::vector<char>& der) {
    return parse(der.data(), der.size()).release();
}

bool exportToPem(X509* certificate, std::string& pem) {
    return write(PEM_write_bio_X509, certificate, pem);
}
bool exportToPem(const unsigned char* der, std::size_t length, std::string& pem) {
    // The parsed certificate is a temporary that lives until the call returns, so the borrowed
    // pointer stays valid throughout.
    return exportToPem(parse(der, length).get(), pem);
}
bool exportToDer(X509* certificate, std::vector<unsigned char>& der) {
    return write(i2d_X509_bio, certificate, der);
}
bool exportToDer(X509* certificate, std::vector<char>& der) {
    return write(i2d_X509_bio, certificate, der);
}

bool useTlsV_1_0(const std::vector<char>& certificateDer) {
    const auto certificate = parse(certificateDer.data(), certificateDer.size());
    // Decided by the algorithm of the certificate's signature, not by its key. Bytes that do not
    // parse give false.
    return certificate && X509_get_signature_nid(certificate.get()) == oldSignatureNid();
}

int x509NameAddEntryByNID(X509_NAME* name, int nid, int type, const std::string& value) {
    // An empty field counts as success and is left out of the name, so callers can pass optional
    // fields as they are.
    if (value.empty()) return 0;
    const auto text = reinterpret_cast<const unsigned char*>(value.data());
    // The -1 and 0 append the entry at the end, as a component of its own.
    if (X509_NAME_add_entry_by_NID(name, nid, type, text, static_cast<int>(value.size()), -1, 0))
        return 0;
    k4proto::log::error(
        "osslwrap::x509NameAddEntryByNID, X509_NAME_add_entry_by_NID error: nid {}, {}", nid,
        lastError());
    return -1;
}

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

// `value` is in the syntax of OpenSSL's configuration files, such as "critical,digitalSignature".
// Returns 0 on success and -1 on failure, when the stack stays as it was.
int add_ext(STACK_OF(X509_EXTENSION) * extensions, int nid, const char* value) {
    if (append(extensions, [&](CONF* configuration, X509V3_CTX* context) {
            return X509V3_EXT_nconf_nid(configuration, context, nid, value);
        }))
        return 0;
    // Reading the error also empties OpenSSL's queue, so a failed extension leaves nothing for
    // later calls to find.
    k4proto::log::error("osslwrap::add_ext, failed to add ext with nid {}, {}", nid, lastError());
    return -1;
}

// Takes a name instead of a number. With a value that starts with "DER:" or "ASN1:", a dotted
// identifier serves as the name, even one that OpenSSL has no number for.
int add_ext_by_name(STACK_OF(X509_EXTENSION) * extensions, const char* name, const char* value) {
    if (append(extensions, [&](CONF* configuration, X509V3_CTX* context) {
            return X509V3_EXT_nconf(configuration, context, name, value);
        }))
        return 0;
    k4proto::log::error("osslwrap::add_ext_by_name, failed to add ext {}: {}", name, lastError());
    return -1;
}

}  // namespace osslwrap
