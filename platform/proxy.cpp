#include "platform/proxy.h"

#include <charconv>
#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <map>
#include <string_view>

#include "common/text.h"

namespace platform {
namespace {

using Variables = std::map<std::string, std::string, std::less<>>;

/// What PAM adds to the environment at login.
Variables loginEnvironment() {
    Variables variables;
    std::ifstream file("/etc/environment");
    for (std::string line; std::getline(file, line);) {
        std::string_view text = kvr::trim(std::string_view(line).substr(0, line.find('#')));
        if (text.starts_with("export ")) text.remove_prefix(7);
        if (const std::size_t equals = text.find('='); equals != text.npos)
            variables[std::string(text.substr(0, equals))] =
                kvr::trim(text.substr(equals + 1), "\"'");
    }
    return variables;
}

/// Takes "http://user:password@host:port/". All but the host may be missing.
std::optional<Proxy> parse(std::string_view url) {
    if (const std::size_t colon = url.find("://"); colon != url.npos) {
        if (!url.starts_with("http")) return {};  // SOCKS, for instance
        url.remove_prefix(colon + 3);
    }
    url = url.substr(0, url.find('/'));
    url.remove_prefix(url.rfind('@') + 1);

    const std::size_t colon = url.find(':', url.starts_with('[') ? url.find(']') : 0);
    Proxy proxy{std::string(kvr::trim(url.substr(0, colon), "[]"))};
    if (proxy.host.empty()) return {};
    if (colon != url.npos) {
        std::uint16_t port = 0;
        const char* end = url.data() + url.size();
        const auto [stopped, error] = std::from_chars(url.data() + colon + 1, end, port);
        if (error != std::errc() || stopped != end) return {};
        proxy.port = port;
    }
    return proxy;
}

}  // namespace

SystemProxies systemProxy() {
    Variables variables;
    for (const char* name : {"http_proxy", "HTTP_PROXY", "https_proxy", "HTTPS_PROXY"})
        if (const char* value = std::getenv(name)) variables[name] = value;
    if (variables.empty()) variables = loginEnvironment();

    const auto find = [&](const char* name, const char* upperCase) -> std::optional<Proxy> {
        auto found = variables.find(name);
        if (found == variables.end()) found = variables.find(upperCase);
        return found == variables.end() ? std::nullopt : parse(found->second);
    };
    return {find("http_proxy", "HTTP_PROXY"), find("https_proxy", "HTTPS_PROXY")};
}

}  // namespace platform
