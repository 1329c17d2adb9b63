// What the rest of the library does with OpenSSL.
#pragma once

#include <string>
#include <vector>

#include "common/api.h"
#include "k4proto/keys/openssl.h"
#include "k4proto/keys/scontainer.h"

namespace osslwrap {

/// Starts OpenSSL with the GOST engine and this library's random generator.
KVR_API void initOpenssl();

/// The key in OpenSSL's form, of the kind that the certificate has; null when there is none. The
/// caller owns it.
KVR_API EVP_PKEY* makeOpenSSLKey(const K4MaskedSecContainer<32>& key,
                                 const std::vector<char>& certificateDer);
/// The same from the big-endian number, a kind of key and its parameter set.
KVR_API EVP_PKEY* convertToEVP_PKEY(const unsigned char* key, int length, int pkeyNid,
                                    int paramsetNid);

/// Null when the bytes are no DER certificate. The caller owns it.
KVR_API X509* getX509(const std::vector<char>& der);
KVR_API bool exportToPem(X509* certificate, std::string& pem);
KVR_API bool exportToPem(const unsigned char* der, std::size_t length, std::string& pem);
KVR_API bool exportToDer(X509* certificate, std::vector<unsigned char>& der);
KVR_API bool exportToDer(X509* certificate, std::vector<char>& der);

/// Whether the certificate is signed as for the older gateways, which speak TLS 1.0.
KVR_API bool useTlsV_1_0(const std::vector<char>& certificateDer);

/// Append an entry to a name, an empty value none. 0, or -1 when OpenSSL refuses it; that is
/// logged.
KVR_API int x509NameAddEntryByNID(X509_NAME* name, int nid, int type, const std::string& value);
KVR_API int x509NameAddEntryByTxt(X509_NAME* name, const std::string& field, int type,
                                  const std::string& value);
/// Append an extension, its value in the syntax of OpenSSL's configuration. Results as above.
KVR_API int add_ext(STACK_OF(X509_EXTENSION) * extensions, int nid, const char* value);
KVR_API int add_ext_by_name(STACK_OF(X509_EXTENSION) * extensions, const char* name,
                            const char* value);

}  // namespace osslwrap
