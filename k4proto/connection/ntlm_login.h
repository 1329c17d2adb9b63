// A user's login at a proxy that wants NTLM. Both messages of the user go out over one connection.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "common/ntlm/messages.h"

namespace k4proto::connection::proxy {

/// The texts are what follows "NTLM " in the headers of HTTP.
class NtlmLogin {
public:
    /// The login is `DOMAIN\name` or `name`, in UTF-8 like the password.
    NtlmLogin(std::string_view login, std::string password);

    /// Whether the login is such a one.
    bool valid() const { return valid_; }

    std::string begin() const;
    /// The answer to the proxy's header Proxy-Authenticate, nothing when that holds no challenge.
    std::optional<std::string> answer(std::string_view authenticate) const;

private:
    const std::string password_;
    kvr::ntlm::Names names_;
    bool valid_ = false;
};

}  // namespace k4proto::connection::proxy
