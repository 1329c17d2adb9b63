#include "core/easy_net/httpclient.h"

#include <fnmatch.h>
#include <strings.h>

#include <algorithm>
#include <optional>
#include <sstream>
#include <stdexcept>
#include <utility>
#include <vector>

#include "common/proxy/httpresponse.h"
#include "common/text.h"
#include "core/easy_net/client.h"
#include "core/log/log.h"
#include "core/messages/download.h"
#include "k4proto/connection/proxy_auth.h"

namespace {

using easy_net::http::Request;
using easy_net::http::Response;
using easy_net::http::Url;
using easy_net::ssl::Address;
using easy_net::ssl::Connection;
namespace messages = kvr::messages;

/// Addresses may leave it out.
std::uint16_t portOf(const ProxySettingsData& proxy) {
    return proxy.port ? proxy.port : 80;
}

bool isSameProxy(const ProxySettingsData& one, const ProxySettingsData& other) {
    return strcasecmp(one.address.c_str(), other.address.c_str()) == 0 &&
           portOf(one) == portOf(other);
}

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

/// Whether a host is among those that are reached without the proxy.
bool isAmong(const std::string& exceptions, const std::string& host) {
    std::istringstream entries(exceptions);
    for (std::string entry; std::getline(entries, entry, ';');)
        if (fnmatch(std::string(kvr::trim(entry)).c_str(), host.c_str(), FNM_CASEFOLD) == 0)
            return true;
    return false;
}

std::string relayedUrl(const Request& request) {
    return "http://" + request.getHeader("Host") + request.resource;
}

/// The server as CONNECT names it: IPv6 stands in brackets.
std::string destinationHost(const Request& request) {
    const std::string host = request.getHost();
    return host.find(':') == host.npos ? host : "[" + host + "]";
}

/// How the proxy wants to have the login, which it tells whoever comes without. Basic goes first:
/// only tunnels know NTLM, and many proxies open none for plain HTTP.
const char* askForMethod(const Connection& proxy, const Request& request) {
    const bool isTunnel = request.scheme == "https";
    const std::string host = destinationHost(request) + ":" + std::to_string(request.getPort());
    proxy.transmit((isTunnel ? "CONNECT " + host : "HEAD " + relayedUrl(request)) +
                   " HTTP/1.1\r\nHost: " + host + "\r\n\r\n");
    kvr::HttpResponse answer(isTunnel);
    std::vector<char> piece;
    piece.reserve(2048);
    while (!answer.headersComplete()) {
        proxy.receive(piece);
        std::string_view bytes(piece.data(), piece.size());
        if (piece.empty() || !answer.feed(bytes)) return "";
    }
    const char* method = "";
    for (const auto& [name, value] : answer.headers()) {
        if (strcasecmp(name.c_str(), "Proxy-Authenticate") != 0) continue;
        std::istringstream offers(value);
        for (std::string offer; std::getline(offers, offer, ',');) {
            const std::string_view text = kvr::trim(offer);
            const auto type = authType(std::string(text.substr(0, text.find(' '))));
            if (type == k4proto::BasicAuth) return "Basic";
            if (type == k4proto::NTLMAuth) method = "NTLM";
        }
    }
    return method;
}

/// Whether the proxy takes the request as it is. It opens tunnels for everything but plain HTTP,
/// and for NTLM, which authenticates a connection.
bool relays(const k4proto::ConnectionParams& way, const Request& request) {
    return way.useProxy && request.scheme != "https" && way.authType != k4proto::NTLMAuth;
}

/// Has the proxy open a tunnel to the request's server.
void openTunnel(const Connection& connection, k4proto::ConnectionParams params,
                const Request& request) {
    params.serverIp = destinationHost(request);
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
    proxy_ = settings.getData();
    if (!proxy_.get_proxy_from_system) return;
    const ProxySettingsData system = ProxySettings::fromSystem();
    // The exceptions belong to the other one, and so does the login, unless both are the same or
    // there is no other.
    proxy_.exceptions.clear();
    if (!proxy_.address.empty() && !isSameProxy(proxy_, system)) proxy_.auth_type.clear();
    proxy_.enabled = system.enabled;
    proxy_.address = system.address;
    proxy_.port = system.port;
}

k4proto::ConnectionParams HttpClient::findWay(const Request& request) const {
    k4proto::ConnectionParams way;
    way.useProxy = proxy_.enabled && !isAmong(proxy_.exceptions, request.getHost());
    if (!way.useProxy) return way;
    way.proxyIp = proxy_.address;
    way.proxyPort = portOf(proxy_);
    ProxySettingsData login = proxy_;
    if (strcasecmp(login.auth_type.c_str(), "Automatic") == 0 && !login.auth_login.empty())
        login.auth_type =
            askForMethod(connect(way.proxyIp, way.proxyPort, Connection::Plain), request);
    way.authType = authType(login.auth_type);
    way.proxyLogin = login.getFullLogin();
    way.proxyPassword = login.auth_password;
    return way;
}

bool HttpClient::leadsBack(const Request& request) const try {
    return Address(request.getHost(), request.getPort(), stop_).isLocal();
} catch (const std::runtime_error&) {
    return false;  // only the proxy knows that name
}

Connection HttpClient::connect(const std::string& host, unsigned short port,
                               Connection::Mode mode) const {
    using namespace std::chrono;
    const Address address(host, port, stop_);
    return Connection(address, mode, ceil<milliseconds>(end_ - steady_clock::now()), stop_);
}

Connection HttpClient::makeConnection(const Request& request) const {
    return makeConnection(request, findWay(request));
}

Connection HttpClient::makeConnection(const Request& request,
                                      const k4proto::ConnectionParams& way) const {
    if (!way.useProxy) return connect(request.getHost(), request.getPort(), mode(request));
    Connection connection = connect(way.proxyIp, way.proxyPort, Connection::Plain);
    if (relays(way, request)) return connection;
    openTunnel(connection, way, request);
    if (request.scheme == "https") connection.secure(request.getHost());
    return connection;
}

Response HttpClient::perform(const Request& request) const {
    const auto way = findWay(request);
    return perform(request, way, makeConnection(request, way));
}

Response HttpClient::get(Url url) const {
    constexpr int mostRedirects = 5;  // there are circles
    bool isLocal = true;              // whoever named the address may mean this machine
    Response response(0, "");
    for (int i = 0; i <= mostRedirects; ++i) {
        const Request request("GET", url, "");
        const auto way = findWay(request);
        const Connection connection = makeConnection(request, way);
        if (!isLocal && connection.isLocal() && (!way.useProxy || leadsBack(request))) break;
        isLocal = connection.isLocal() && !way.useProxy;  // the proxy may be here
        response = perform(request, way, connection);
        const auto next = findNext(url, response);
        if (!next) break;
        url = *next;
    }
    return response;
}

Response HttpClient::perform(const Request& request, const k4proto::ConnectionParams& way,
                             const Connection& connection) const {
    Request sent = request;
    if (request.scheme != "http" && !connection.isTrusted() && sent.headers.erase("Authorization"))
        kvr::log::warning("The certificate of %s is not trusted: it gets no credentials") %
            request.getHost();
    if (!relays(way, request)) return easy_net::http::Client(connection).perform(sent);

    sent.setResource(relayedUrl(request));
    if (way.authType == k4proto::BasicAuth)
        sent.setProxyAuthorization("Basic", way.proxyLogin + ":" + way.proxyPassword);
    Response response = easy_net::http::Client(connection).perform(sent);
    if (response.status_code == 407) throw std::runtime_error(messages::proxy_login_failed());
    return response;
}
