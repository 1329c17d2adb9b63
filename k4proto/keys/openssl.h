// OpenSSL's start, its objects in owning pointers, and what it says of its errors.
#pragma once

#include <openssl/asn1.h>
#include <openssl/bio.h>
#include <openssl/bn.h>
#include <openssl/crypto.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/pkcs7.h>
#include <openssl/x509.h>

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "common/api.h"

namespace osslwrap {

template <auto free>
struct Free {
    template <typename T>
    void operator()(T* object) const {
        free(object);
    }
};
template <typename T, auto free>
using Owned = std::unique_ptr<T, Free<free>>;

using Bio = Owned<BIO, BIO_free_all>;
using Certificate = Owned<X509, X509_free>;
using Crl = Owned<X509_CRL, X509_CRL_free>;
using Key = Owned<EVP_PKEY, EVP_PKEY_free>;
using Pkcs7 = Owned<PKCS7, PKCS7_free>;
using Request = Owned<X509_REQ, X509_REQ_free>;

/// What one of OpenSSL's i2d functions writes; empty when it fails.
template <typename Writer, typename T>
std::vector<unsigned char> encode(Writer writer, T* object) {
    const int length = writer(object, nullptr);
    if (length <= 0) return {};
    std::vector<unsigned char> der(static_cast<std::size_t>(length));
    unsigned char* end = der.data();
    writer(object, &end);
    return der;
}

/// What a text or a number of ASN.1 holds, as it is stored.
template <typename Bytes>
Bytes content(const ASN1_STRING* string) {
    if (!string) return {};
    const unsigned char* data = ASN1_STRING_get0_data(string);
    return Bytes(data, data + ASN1_STRING_length(string));
}

/// Null when the certificate lacks the extension or it is malformed.
template <typename T, auto free>
Owned<T, free> extension(const X509* certificate, int nid) {
    return Owned<T, free>(static_cast<T*>(X509_get_ext_d2i(certificate, nid, nullptr, nullptr)));
}

/// The text of the latest error. Empties OpenSSL's queue, so that no later call finds an old one.
std::string lastError();

/// Loads the GOST engine and registers the identifiers that OpenSSL lacks, once in the process.
/// A certificate that was parsed before never yields its public key: whoever parses, calls this
/// first.
KVR_API void ensureOpenssl();
/// Whether that engine is installed. Without it, no certificate has a key that OpenSSL knows, and
/// no newer gateway can be reached.
KVR_API bool hasGostEngine();

/// Reads DER, or else PEM, with OpenSSL's functions for the type. Null for anything else, which
/// leaves no errors in OpenSSL's queue.
template <typename T>
T* decode(const void* bytes, std::size_t length, T* (*fromDer)(T**, const unsigned char**, long),
          T* (*fromPem)(BIO*, T**, pem_password_cb*, void*)) {
    if (!std::in_range<int>(length)) return nullptr;
    ensureOpenssl();
    ERR_set_mark();
    auto at = static_cast<const unsigned char*>(bytes);
    T* object = fromDer(nullptr, &at, static_cast<long>(length));
    if (!object) {
        const Bio memory(BIO_new_mem_buf(bytes, static_cast<int>(length)));
        // Without this, OpenSSL asks the terminal for the password of an encrypted file.
        const auto noPassword = [](char*, int, int, void*) { return -1; };
        if (memory) object = fromPem(memory.get(), nullptr, noPassword, nullptr);
    }
    ERR_pop_to_mark();
    return object;
}

/// OpenSSL's numbers of objects that only the older gateways use; OpenSSL itself does not know
/// them.
KVR_API int oldKeyNid();            // 1.2.643.2.1.3.1.2, a key of GOST R 34.10-2012
KVR_API int oldSignatureNid();      // 1.2.643.2.1.3.1.2.1, its signature
KVR_API int old2001SignatureNid();  // 1.2.643.2.1.3.1.1.1, a signature of GOST R 34.10-2001
/// The tax number of a sole trader, 1.2.643.100.5.
KVR_API int ogrnipNid();

}  // namespace osslwrap
