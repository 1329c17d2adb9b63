#include "common/proxy/tunnel.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "common/base64.h"
#include "common/utf16.h"

namespace kvr {
namespace {

std::string encode(std::string_view bytes) {
    return encode64({reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size()});
}

std::string upper(std::string text) {
    for (char& c : text)
        if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
    return text;
}

std::string hostName() {
    char name[1024] = {};
    gethostname(name, sizeof name - 1);
    return name;
}

}  // namespace

std::string withoutSecrets(std::string_view request) {
    for (const std::string_view name : {"UserPassword: ", "Proxy-Authorization: "}) {
        const auto found = request.find(name);
        if (found == request.npos) continue;
        const auto value = found + name.size();
        return std::string(request.substr(0, value)) + "***" +
               std::string(request.substr(request.find("\r\n", value)));
    }
    return std::string(request);
}

ProxyTunnel::ProxyTunnel(std::string gateway, Scheme scheme, Login login)
    : gateway_(std::move(gateway)), scheme_(scheme), login_(std::move(login)) {}

std::string ProxyTunnel::request() const {
    if (scheme_ == Scheme::ntlm) return ntlmRequest(ntlm::negotiateMessage());
    std::string request = "CONNECT " + gateway_ + " HTTP/1.0\r\nHost: " + gateway_ + "\r\n";
    if (scheme_ == Scheme::basic)
        request +=
            "Proxy-Authorization: Basic " + encode(login_.name + ":" + login_.password) + "\r\n";
    return request + "\r\n";
}

std::string ProxyTunnel::ntlmRequest(std::string_view message) const {
    return "CONNECT " + gateway_ + " HTTP/1.1\r\nHost: " + gateway_ +
           "\r\nProxy-Connection: keep-alive \r\nProxy-Authorization: NTLM " + encode(message) +
           "\r\n\r\n";
}

ProxyTunnel::Progress ProxyTunnel::read(std::string_view& bytes) {
    if (response_.complete()) response_ = HttpResponse(true);
    if (!response_.feed(bytes)) return Progress::malformed;
    if (!response_.headersComplete()) return Progress::unfinished;
    const int status = response_.status();
    if (status == 200) return Progress::open;
    if (scheme_ != Scheme::ntlm) return Progress::refused;
    // The next answer begins where this one ends.
    if (!response_.complete() || status == 401) return Progress::unfinished;
    return status == 407 && !challengeAnswered_ ? Progress::challenged : Progress::refused;
}

std::optional<std::string> ProxyTunnel::answerChallenge(std::string_view token) {
    challengeAnswered_ = true;
    const auto challenge = ntlm::takeChallenge(decode64(token));
    if (!challenge) return {};
    ntlm::Block own;
    arc4random_buf(own.data(), own.size());
    // Proxies may do without a name that cannot be converted.
    const auto convert = [](std::string_view name) { return toUtf16(name).value_or(""); };
    return ntlmRequest(ntlm::authenticateMessage(
        {convert(upper(login_.domain)), convert(login_.name), convert(hostName())},
        ntlm::answer(login_.password, *challenge, own)));
}

}  // namespace kvr
