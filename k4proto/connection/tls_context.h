// What all connections of a session have in common: the user's credentials and whom they trust.
#pragma once

#include <boost/asio/ssl/context.hpp>

#include "k4proto/tls/cred_provider.h"

namespace k4proto::connection {

/// Throws when the credentials are of no use.
boost::asio::ssl::context makeTlsContext(const crypto::credProvider& provider);

/// Whether OpenSSL only minds that a certificate is signed with GOST R 34.10-2001, whose hash has
/// 105 bits of strength where it wants 112.
bool isOldHash(X509_STORE_CTX* context);

}  // namespace k4proto::connection
