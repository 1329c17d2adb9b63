#include "core/easy_net/url.h"

#include <algorithm>
#include <stdexcept>
#include <string_view>

namespace easy_net::http {
namespace {

/// Blanks and control characters would end up in the lines of a request.
bool isClean(const std::string& text) {
    return std::ranges::none_of(text, [](unsigned char c) { return c <= ' ' || c == 0x7F; });
}

}  // namespace

Url::Url(const std::string& url) {
    std::string_view text = url;
    for (const std::string_view start : {"http://", "https://", "//", "/"}) {
        if (!text.starts_with(start)) continue;
        text.remove_prefix(start.size());
        scheme = start.substr(0, start.find_first_of(":/"));
        break;
    }
    const std::size_t path = std::min(text.find('/'), text.size());
    host = text.substr(0, path);
    resource = path < text.size() ? text.substr(path) : "/";
    if (const std::size_t at = host.rfind('@'); at != host.npos) {
        credentials = host.substr(0, at);
        host.erase(0, at + 1);
    }
    if (host.empty() || !isClean(host) || !isClean(resource))
        throw std::runtime_error("invalid url format");
}

std::string withoutCredentials(std::string url) {
    const std::size_t slashes = url.find("//");
    const std::size_t host = slashes == url.npos ? 0 : slashes + 2;
    const std::size_t at = url.substr(0, url.find('/', host)).rfind('@');
    if (at != url.npos && at >= host) url.erase(host, at + 1 - host);
    return url;
}

}  // namespace easy_net::http
