// Who a certificate is for.
#pragma once

#include <string>

#include "k4proto/certificates/cert.h"

namespace k4client {

/// Whether it is a server's at this address, which may be a name.
bool isServerAt(const crypto::x509Cert& certificate, const std::string& address);

}  // namespace k4client
