#include "k3proto/connection/proxy.h"

#include <poll.h>
#include <sys/socket.h>

#include <cerrno>
#include <string_view>

#include "common/require.h"
#include "common/text.h"
#include "common/utf16.h"
#include "k3crypto/log.h"

namespace K3Proto {
namespace {

using kvr::ProxyTunnel;

/// DOMAIN\name; any other user has no name.
ProxyTunnel::Login ntlmLogin(const ProxyParams& proxy) {
    const std::string_view user = proxy.user;
    const auto separator = user.find('\\');
    if (separator == user.npos) return {};
    const auto domain = user.substr(0, separator), rest = user.substr(separator + 1);
    const auto name = rest.substr(0, rest.find('\\'));
    for (const auto text : {domain, name})
        if (!kvr::toUtf16(text)) Log::err("convert: invalid input sequence");
    return {std::string(domain), std::string(name), proxy.password};
}

/// What follows the four letters of the scheme.
std::string_view ntlmToken(std::string_view header) {
    const auto value = kvr::trim(header);
    return value.size() > 4 ? kvr::trim(value.substr(4)) : std::string_view();
}

}  // namespace

ProxyConnection::ProxyConnection(ConnectionObserver& observer, const ConnectionParams& params,
                                 Patience patience)
    : TcpConnection(observer, params, patience) {
    constexpr const char* texts[] = {
        "Connecting using proxy no auth", "Connecting using basic proxy auth",
        "Connecting using NTLM proxy auth", "Connecting using Negotiate proxy auth",
        "Connecting using Kerberos proxy auth"};
    const auto auth = static_cast<std::size_t>(params.proxyParams.auth);
    KVR_REQUIRE(auth < std::size(texts), "unsupported proxy authentication");
    Log::inf("Connecting using proxy");
    Log::inf("%s", texts[auth]);
}

bool ProxyConnection::connect() {
    return connectTo(params_.proxyParams.address, params_.proxyParams.port) && openTunnel();
}

bool ProxyConnection::openTunnel() {
    const ProxyParams& proxy = params_.proxyParams;
    ProxyTunnel::Scheme scheme;
    ProxyTunnel::Login login{"", proxy.user, proxy.password};
    Error refused = Error::LoginFailOnProxy;
    switch (proxy.auth) {
        case ProxyAuth::NoAuth:
            scheme = ProxyTunnel::Scheme::none;
            break;
        case ProxyAuth::Basic:
            scheme = ProxyTunnel::Scheme::basic;
            break;
        case ProxyAuth::NTLM:
            scheme = ProxyTunnel::Scheme::ntlm;
            login = ntlmLogin(proxy);
            if (login.name.empty()) refused = Error::InternalFatalError;  // asking again won't help
            break;
        default:
            return fail(Error::InternalFatalError);
    }

    ProxyTunnel tunnel(params_.serverAddress + ":" + std::to_string(params_.serverPort), scheme,
                       login);
    std::string request = tunnel.request();
    for (;;) {
        if (::send(socket_, request.data(), request.size(), MSG_NOSIGNAL) !=
            static_cast<long>(request.size())) {
            Log::failure("Could not ask the proxy");
            return fail(Error::InternalNonfatalError);
        }
        if (proxy.auth == ProxyAuth::NTLM)
            Log::inf("NtlmAction::AnswToProxy Send:\r\n%s ", kvr::withoutSecrets(request).c_str());
        switch (readAnswer(tunnel)) {
            case ProxyTunnel::Progress::open:
                return true;
            case ProxyTunnel::Progress::challenged: {
                const auto header = tunnel.response().header("Proxy-Authenticate");
                const auto answer = tunnel.answerChallenge(ntlmToken(header));
                if (!answer) return fail(Error::InternalFatalError);
                request = *answer;
                break;
            }
            case ProxyTunnel::Progress::refused:
            case ProxyTunnel::Progress::malformed:
                return fail(refused);
            case ProxyTunnel::Progress::unfinished:
                return false;
        }
    }
}

ProxyTunnel::Progress ProxyConnection::readAnswer(ProxyTunnel& tunnel) {
    using enum ProxyTunnel::Progress;
    const auto end = Clock::now() + patience_.proxy;
    for (;;) {
        const Wait wait = waitFor(POLLIN, end);
        if (wait == Wait::late) {
            Log::err("The proxy does not answer");
            // A time-out during NTLM may be tried again.
            fail(params_.proxyParams.auth == ProxyAuth::NTLM ? Error::InternalNonfatalError
                                                             : Error::TimeOutOnProxy);
        }
        if (wait != Wait::ready) return unfinished;

        // Only a look: what follows the answer comes from the gateway and stays for readData().
        char bytes[4096];
        const long length = recv(socket_, bytes, sizeof bytes, MSG_PEEK);
        if (length < 0) {
            Log::failure("Could not read the proxy's answer");
            fail(Error::InternalNonfatalError);
            return unfinished;
        }
        if (length == 0) return refused;
        std::string_view rest(bytes, length);
        const auto progress = tunnel.read(rest);
        recv(socket_, bytes, length - rest.size(), 0);
        if (progress == unfinished) continue;
        Log::inf("http_status: %d", tunnel.response().status());
        return progress;
    }
}

}  // namespace K3Proto
