#include "core/easy_net/httpclient.h"

#include <strings.h>

#include <algorithm>
#include <optional>
#include <stdexcept>
#include <utility>
#include <vector>

#include "common/text.h"
#include "core/easy_net/client.h"
#include "core/log/log.h"
#include "core/messages/download.h"
#include "core/settings/proxysettings.h"
#include "k4proto/connection/proxy_auth.h"

namespace {

using easy_net::http::Request;
using easy_net::http::Response;
using easy_net::http::Url;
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

/// Where an answer sends its client on to; nothing when it doesn't, or not to a web server.
std::optional<Url> findNext(Url url, const Response& answer) {
    const auto location = std::ranges::find_if(answer.headers, [](const auto& header) {
        return strcasecmp(header.first.c_str(), "Location") == 0;
    });
    if (answer.status_code / 100 != 3 || location == answer.headers.end()) return {};
    const std::string place(kvr::trim(location->second));
    if (place.starts_with("http://") || place.starts_with("https://")) return Url(place);
    const std::size_t mark = place.find_first_of(":/?#");
    if (place.empty() || (mark != place.npos && place[mark] == ':')) return {};
    if (place.starts_with("//")) return Url(url.scheme + ":" + place);
    const std::string& path = url.resource;
    const std::string folder =
        place.starts_with('/') ? "" : path.substr(0, path.rfind('/', path.find('?')) + 1);
    url.resource = Url(url.host + folder + place).resource;
    return url;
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

HttpClient::HttpClient(std::chrono::milliseconds limit, std::stop_token stop)
    : end_(std::chrono::steady_clock::now() + limit), stop_(std::move(stop)) {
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
    const auto connect = [this](const std::string& host, auto port, Connection::Mode mode) {
        using namespace std::chrono;
        const Address address(host, static_cast<unsigned short>(port), stop_);
        return Connection(address, mode, ceil<milliseconds>(end_ - steady_clock::now()), stop_);
    };
    if (!proxy_.useProxy) return connect(request.getHost(), request.getPort(), mode(request));
    Connection connection = connect(proxy_.proxyIp, proxy_.proxyPort, Connection::Plain);
    if (relays(request)) return connection;
    openTunnel(connection, proxy_, request);
    if (request.scheme == "https") connection.secure(request.getHost());
    return connection;
}

Response HttpClient::perform(const Request& request) const {
    return perform(request, makeConnection(request));
}

Response HttpClient::get(Url url) const {
    constexpr int mostRedirects = 5;  // there are circles
    bool isLocal = true;              // whoever named the address may mean this machine
    Response response(0, "");
    for (int i = 0; i <= mostRedirects; ++i) {
        const Request request("GET", url, "");
        const Connection connection = makeConnection(request);
        if (connection.isLocal() && !isLocal) break;
        isLocal = connection.isLocal();
        response = perform(request, connection);
        const auto next = findNext(url, response);
        if (!next) break;
        url = *next;
    }
    return response;
}

Response HttpClient::perform(const Request& request, const Connection& connection) const {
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
