// The parts of an HTTP address.
#pragma once

#include <string>

#include "common/api.h"

namespace easy_net::http {

/// Nothing in it is decoded.
struct KVR_API Url {
    /// Throws std::runtime_error when the text is no address.
    explicit Url(const std::string& url);

    std::string scheme;       // "http", "https" or empty
    std::string credentials;  // "login:password"
    std::string host;         // with its port, if one is given
    std::string resource;     // path and query, at least "/"
};

/// An address as it may be shown: without credentials. Takes any text.
KVR_API std::string withoutCredentials(std::string url);

}  // namespace easy_net::http
