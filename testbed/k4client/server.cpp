#include "testbed/k4client/server.h"

#include <openssl/x509v3.h>

namespace k4client {

bool isServerAt(const crypto::x509Cert& certificate, const std::string& address) {
    X509* const server = certificate.record();
    return server && X509_check_purpose(server, X509_PURPOSE_SSL_SERVER, 0) == 1 &&
           (X509_check_ip_asc(server, address.c_str(), 0) == 1 ||
            X509_check_host(server, address.c_str(), 0, 0, nullptr) == 1);
}

}  // namespace k4client
