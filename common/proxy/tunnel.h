// Opens a tunnel through an HTTP proxy.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "common/ntlm/messages.h"
#include "common/proxy/httpresponse.h"

namespace kvr {

/// Knows no sockets: its owner sends and reads for it. One object opens one tunnel.
class ProxyTunnel {
public:
    enum class Scheme { none, basic, ntlm };
    /// UTF-8. Only NTLM knows domains.
    struct Login {
        std::string domain, name, password;
    };

    /// The tunnel leads to `gateway`, "host:port".
    ProxyTunnel(std::string gateway, Scheme scheme, Login login);

    /// What to send first.
    std::string request() const;

    enum class Progress {
        unfinished,  // more of the answer is to come
        challenged,  // by NTLM: answerChallenge() is next
        open,        // what follows comes from the gateway
        refused,     // the response tells why
        malformed,   // that is no proxy
    };
    /// Takes off the front of `bytes` what belongs to the proxy's answer.
    Progress read(std::string_view& bytes);
    /// The answer that was read last, or is being read.
    const HttpResponse& response() const { return response_; }

    /// What to send then. The token is what follows "NTLM" in the header Proxy-Authenticate;
    /// nothing when it holds no challenge.
    std::optional<std::string> answerChallenge(std::string_view token);

private:
    std::string ntlmRequest(std::string_view message) const;

    const std::string gateway_;
    const Scheme scheme_;
    const Login login_;
    HttpResponse response_{true};
    bool challengeAnswered_ = false;
};

/// An HTTP request for the log, without what lets its sender in.
std::string withoutSecrets(std::string_view request);

}  // namespace kvr
