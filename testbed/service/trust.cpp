#include "testbed/service/trust.h"

#include <openssl/x509v3.h>

#include <memory>

namespace service {

bool isServerAt(const std::string& certificate, const std::string& address) {
    const auto* bytes = reinterpret_cast<const unsigned char*>(certificate.data());
    const std::unique_ptr<X509, decltype(&X509_free)> parsed(
        d2i_X509(nullptr, &bytes, static_cast<long>(certificate.size())), X509_free);
    X509* const server = parsed.get();
    return server && X509_check_purpose(server, X509_PURPOSE_SSL_SERVER, 0) == 1 &&
           (X509_check_ip_asc(server, address.c_str(), 0) == 1 ||
            X509_check_host(server, address.c_str(), 0, 0, nullptr) == 1);
}

}  // namespace service
