#include "k4proto/connection/proxy_auth.h"

#include <algorithm>
#include <optional>
#include <string_view>

#include "common/proxy/tunnel.h"
#include "common/utf16.h"
#include "k4proto/connection/error_category.h"
#include "k4proto/log.h"

namespace k4proto::connection::proxy {
namespace {

using kvr::ProxyTunnel;

Errors refusal(int status) {
    const bool unreachable = status == 500 || (status >= 502 && status <= 504);
    return unreachable ? Errors::ServerUnreach : Errors::LoginFailOnProxy;
}

/// The login is `DOMAIN\name` or `name`; nothing for any other.
std::optional<ProxyTunnel::Login> ntlmLogin(const ConnectionParams& params) {
    std::string_view domain, name = params.proxyLogin;
    if (const auto separator = name.find('\\'); separator != name.npos) {
        domain = name.substr(0, separator);
        name.remove_prefix(std::min(name.find_first_not_of('\\', separator), name.size()));
        if (name.find('\\') != name.npos) return {};
    }
    log::info("NtlmAction use domain: {} login: {}", domain, name);
    for (const auto text : {domain, name})
        if (!kvr::toUtf16(text)) log::error("convert: invalid input sequence");
    return ProxyTunnel::Login{std::string(domain), std::string(name), params.proxyPassword};
}

/// What follows "NTLM" in a header Proxy-Authenticate.
std::optional<std::string_view> ntlmToken(std::string_view header) {
    const auto token = header.find_first_not_of(' ', 4);
    if (header.starts_with("NTLM ") && token != header.npos &&
        header.find(' ', token) == header.npos)
        return header.substr(token);
    log::error("NtlmAction Proxy-Authenticate error format {} ", header);
    return {};
}

}  // namespace

proxyAuthenticator::proxyAuthenticator(const ConnectionParams& params)
    : ntlm_(params.authType == NTLMAuth) {
    const bool basic = params.authType == BasicAuth;
    log::debug("{} proxy create", ntlm_ ? "ntlmAuth" : basic ? "basicAuth" : "noAuth");
    const auto login =
        ntlm_ ? ntlmLogin(params) : ProxyTunnel::Login{"", params.proxyLogin, params.proxyPassword};
    if (!login) return;
    using Scheme = ProxyTunnel::Scheme;
    tunnel_ =
        std::make_unique<ProxyTunnel>(params.serverIp + ":" + std::to_string(params.serverPort),
                                      ntlm_   ? Scheme::ntlm
                                      : basic ? Scheme::basic
                                              : Scheme::none,
                                      *login);
}

proxyAuthenticator::~proxyAuthenticator() = default;

void proxyAuthenticator::startAuthentication(boost::system::error_code&) {
    if (tunnel_)
        send(tunnel_->request());
    else
        finish(Errors::InternalFatalError);
}

void proxyAuthenticator::feedData(const char* data, std::size_t length) {
    const std::string_view text(data, length);
    std::string_view rest = text;
    const auto progress = tunnel_->read(rest);
    const auto& answer = tunnel_->response();
    log::debug("Proxy storeAnsw headerReady {} bodyReady {} return\n{}", answer.headersComplete(),
               answer.complete(), text);
    if (answer.headersComplete())
        log::info("{}\tproxy return http status {}",
                  ntlm_ ? "feedData ntlmAuth" : "storeAnsw NoAuth - Basic", answer.status());
    switch (progress) {
        case ProxyTunnel::Progress::unfinished:
            return onNeedMoreData();
        case ProxyTunnel::Progress::challenged: {
            const auto token = ntlmToken(answer.header("Proxy-Authenticate"));
            const auto request = token ? tunnel_->answerChallenge(*token) : std::nullopt;
            if (!request) return finish(Errors::InternalFatalError);
            if (send(*request)) onNeedMoreData();
            return;
        }
        case ProxyTunnel::Progress::open:
            return finish(Errors::NoError);
        case ProxyTunnel::Progress::refused:
            return finish(refusal(answer.status()));
        case ProxyTunnel::Progress::malformed:
            if (!ntlm_) log::error("Proxy no_auth | basic , bad answear");
            return finish(Errors::InternalFatalError);
    }
}

bool proxyAuthenticator::send(const std::string& request) {
    if (onSendText(request) >= 0) return true;
    finish(Errors::InternalFatalError);
    return false;
}

void proxyAuthenticator::finish(Errors error) {
    if (ntlm_ && error == Errors::InternalFatalError)
        log::error("ntlmAuth startAuthentication error");
    boost::system::error_code code;
    if (error != Errors::NoError) code = category.code(error);
    onAuthenticationComplete(code);
}

}  // namespace k4proto::connection::proxy
