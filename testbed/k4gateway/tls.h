// TLS with GOST keys.
#pragma once

#include <openssl/ssl.h>

#include <memory>
#include <stdexcept>

#include "testbed/k4gateway/options.h"

namespace k4gateway {

template <auto free>
struct Free {
    void operator()(auto* object) const { free(object); }
};
using Context = std::unique_ptr<SSL_CTX, Free<SSL_CTX_free>>;
using Connection = std::unique_ptr<SSL, Free<SSL_free>>;

/// What OpenSSL last complained about, with what was being done.
std::runtime_error tlsError(const std::string& what);

/// The settings of every connection. Loads the GOST engine; the machine's OpenSSL configuration is
/// not read.
Context makeContext(const Options& options);

}  // namespace k4gateway
