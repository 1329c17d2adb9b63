#include "core/easy_net/httpclient.h"

#include <strings.h>

#include <optional>
#include <stdexcept>
#include <vector>

#include "core/easy_net/client.h"
#include "core/log/log.h"
#include "core/messages/download.h"
#include "core/settings/proxysettings.h"
#include "k4proto/connection/proxy_auth.h"

namespace {

using easy_net::http::Request;
using easy_net::http::Response;
using easy_net::ssl::Address;
using easy_net::ssl::Connection;
namespace messages = kvr::messages;

k4proto::AuthType authType(const std::string& name) {
    if (strcasecmp(name.c_str(), "ntlm") == 0) return k4proto::NTLMAuth;
    if (strcasecmp(name.c_str(), "basic") == 0) return k4proto::BasicAuth;
    return k4proto::NoAuth;
}

Connection::Mode mode(const Request& request) {
    if (request.scheme.empty()) return Connection::Auto;
    return request.scheme == "https" ? Connection::Secure : Connection::Plain;
}

/// Has the proxy open a tunnel to the request's server.
void openTunnel(const Connection& connection, k4proto::ConnectionParams params,
                const Request& request) {
    params.serverIp = request.getHost();
    params.serverPort = request.getPort();
    std::optional<int> result;
    k4proto::connection::proxy::proxyAuthenticator authenticator(params);
    authenticator.onSendText = [&](const std::string& text) {
        connection.transmit(text);
        return static_cast<int>(text.size());
    };
    authenticator.onNeedMoreData = [] {};  // the loop below has it
    authenticator.onAuthenticationComplete = [&](auto& error) { result = error.value(); };

    boost::system::error_code ignored;
    authenticator.startAuthentication(ignored);
    std::vector<char> piece;
    piece.reserve(2048);
    while (!result) {
        connection.receive(piece);
        if (piece.empty()) break;
        authenticator.feedData(piece.data(), piece.size());
    }
    if (result == 0) return;
    const bool refused = result == static_cast<int>(k4proto::Errors::LoginFailOnProxy);
    throw std::runtime_error(refused ? messages::proxy_login_failed()
                                     : messages::proxy_connecting_failed());
}

}  // namespace

HttpClient::HttpClient(std::chrono::milliseconds limit) : limit_(limit) {
    ProxySettings settings;
    settings.loadConfig();
    ProxySettingsData data = settings.getData();
    if (data.get_proxy_from_system) {
        const ProxySettingsData system = ProxySettings::fromSystem();
        data.enabled = system.enabled;
        data.address = system.address;
        data.port = system.port;
    }
    if (!data.enabled) return;
    proxy_.useProxy = true;
    proxy_.authType = authType(data.auth_type);
    proxy_.proxyIp = data.address;
    proxy_.proxyPort = data.port ? data.port : 80;  // addresses may leave it out
    proxy_.proxyLogin = data.getFullLogin();
    proxy_.proxyPassword = data.auth_password;
}

bool HttpClient::relays(const Request& request) const {
    // NTLM authenticates a connection, and only tunnels know how to ask for it.
    return proxy_.useProxy && request.scheme != "https" && proxy_.authType != k4proto::NTLMAuth;
}

Connection HttpClient::makeConnection(const Request& request) const {
    if (!proxy_.useProxy)
        return {Address(request.getHost(), request.getPort()), mode(request), limit_};
    Connection connection(Address(proxy_.proxyIp, static_cast<unsigned short>(proxy_.proxyPort)),
                          Connection::Plain, limit_);
    if (relays(request)) return connection;
    openTunnel(connection, proxy_, request);
    if (request.scheme == "https") connection.secure(request.getHost());
    return connection;
}

Response HttpClient::perform(const Request& request) const {
    const Connection connection = makeConnection(request);
    Request sent = request;
    if (request.scheme != "http" && !connection.isTrusted() && sent.headers.erase("Authorization"))
        kvr::log::warning("The certificate of %s is not trusted: it gets no credentials") %
            request.getHost();
    if (!relays(request)) return easy_net::http::Client(connection).perform(sent);

    sent.setResource("http://" + request.getHeader("Host") + request.resource);
    if (proxy_.authType == k4proto::BasicAuth)
        sent.setProxyAuthorization("Basic", proxy_.proxyLogin + ":" + proxy_.proxyPassword);
    Response response = easy_net::http::Client(connection).perform(sent);
    if (response.status_code == 407) throw std::runtime_error(messages::proxy_login_failed());
    return response;
}
