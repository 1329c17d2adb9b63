#include "k4proto/connection/proxy_auth.h"

#include <string_view>

#include "common/base64.h"
#include "k4proto/connection/error_category.h"
#include "k4proto/connection/http_response.h"
#include "k4proto/connection/log.h"
#include "k4proto/connection/ntlm_login.h"

namespace k4proto::connection::proxy {
namespace {

Errors refusal(int status) {
    const bool unreachable = status == 500 || (status >= 502 && status <= 504);
    return unreachable ? Errors::ServerUnreach : Errors::LoginFailOnProxy;
}

}  // namespace

proxyAuthenticator::proxyAuthenticator(const ConnectionParams& params)
    : params_(params),
      gateway_(params.serverIp + ":" + std::to_string(params.serverPort)),
      answer_(std::make_unique<httpxx_response>()) {
    const bool ntlm = params.authType == NTLMAuth, basic = params.authType == BasicAuth;
    log::debug("{} proxy create", ntlm ? "ntlmAuth" : basic ? "basicAuth" : "noAuth");
    if (ntlm) ntlm_ = std::make_unique<NtlmLogin>(params.proxyLogin, params.proxyPassword);
}

proxyAuthenticator::~proxyAuthenticator() = default;

void proxyAuthenticator::startAuthentication(boost::system::error_code&) {
    if (ntlm_) {
        if (ntlm_->valid())
            sendNtlm(ntlm_->begin());
        else
            finish(Errors::InternalFatalError);
        return;
    }
    // Proxies know these gateways' clients by a HOST without a colon.
    std::string request = "CONNECT " + gateway_ + " HTTP/1.0\r\nHOST " + gateway_ + "\r\n";
    if (params_.authType == BasicAuth) {
        const std::string user = params_.proxyLogin + ":" + params_.proxyPassword;
        request +=
            "Proxy-Authorization: Basic " +
            kvr::encode64({reinterpret_cast<const unsigned char*>(user.data()), user.size()}) +
            "\r\n";
    }
    send(request + "\r\n");
}

void proxyAuthenticator::feedData(const char* data, std::size_t length) {
    const std::string_view text(data, length);
    std::string_view rest = text;
    const bool valid = answer_->feed(rest);
    log::debug("Proxy storeAnsw headerReady {} bodyReady {} return\n{}",
               answer_->headers_complete(), answer_->complete(), text);
    if (!valid) {
        log::error("Proxy no_auth | basic , bad answear");
        return finish(Errors::InternalFatalError);
    }
    if (!answer_->headers_complete()) return onNeedMoreData();

    const int status = answer_->status();
    log::info("{}\tproxy return http status {}",
              ntlm_ ? "feedData ntlmAuth" : "storeAnsw NoAuth - Basic", status);
    if (status == 200) return finish(Errors::NoError);
    if (!ntlm_) return finish(refusal(status));

    // The next answer begins where this one ends.
    if (!answer_->complete()) return onNeedMoreData();
    if (status == 407 && !challengeAnswered_) {
        challengeAnswered_ = true;
        const auto token = ntlm_->answer(answer_->header("Proxy-Authenticate"));
        if (!token) return finish(Errors::InternalFatalError);
        if (!sendNtlm(*token)) return;
    } else if (status != 401) {
        return finish(refusal(status));
    }
    answer_ = std::make_unique<httpxx_response>();
    onNeedMoreData();
}

bool proxyAuthenticator::send(const std::string& request) {
    if (onSendText(request) >= 0) return true;
    finish(Errors::InternalFatalError);
    return false;
}

bool proxyAuthenticator::sendNtlm(const std::string& token) {
    return send("CONNECT " + gateway_ + " HTTP/1.1\r\nHost: " + gateway_ +
                "\r\nProxy-Connection: keep-alive \r\nProxy-Authorization: NTLM " + token +
                "\r\n\r\n");
}

void proxyAuthenticator::finish(Errors error) {
    boost::system::error_code code;
    if (error != Errors::NoError) code = category.code(error);
    onAuthenticationComplete(code);
}

}  // namespace k4proto::connection::proxy
