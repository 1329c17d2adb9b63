// Which gateways are who they should be.
#pragma once

#include <string>

namespace service {

/// Whether a certificate, in DER, is a server's at this address, which may be a name.
bool isServerAt(const std::string& certificate, const std::string& address);

}  // namespace service
