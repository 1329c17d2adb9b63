// What all connections of a session have in common: the user's credentials and whom they trust.
#pragma once

#include <boost/asio/ssl/context.hpp>

#include "k4proto/tls/cred_provider.h"

namespace k4proto::connection {

/// Throws when the credentials are of no use.
boost::asio::ssl::context makeTlsContext(const crypto::credProvider& provider);

}  // namespace k4proto::connection
