#include "core/easy_net/message.h"

#include <boost/regex.hpp>
#include <charconv>
#include <stdexcept>

#include "common/base64.h"

namespace easy_net::http {

const char* const Message::LINE_BREAK = "\r\n";

Message::Message(const std::string& content) {
    if (!content.empty()) setContent(content);
}

std::string Message::getHeader(const std::string& name) const {
    const auto found = headers.find(name);
    return found == headers.end() ? "" : found->second;
}

void Message::setContentLength(unsigned int length) {
    setHeader("Content-Length", std::to_string(length));
}

unsigned int Message::getContentLength() const {
    try {
        return static_cast<unsigned int>(std::stoul(getHeader("Content-Length")));
    } catch (const std::logic_error&) {
        return static_cast<unsigned int>(content.size());
    }
}

void Message::setContent(const std::string& bytes) {
    content = bytes;
    setContentLength(static_cast<unsigned int>(content.size()));
}

void Message::addContent(const std::string& bytes) {
    content += bytes;
    setContentLength(static_cast<unsigned int>(content.size()));
}

std::string Message::stringify() const {
    std::string text = getHeadline() + LINE_BREAK;
    for (const auto& [name, value] : headers) text += name + ": " + value + LINE_BREAK;
    return text + LINE_BREAK + content;
}

std::string Message::encodeBase64(const std::string& data) {
    return kvr::encode64({reinterpret_cast<const unsigned char*>(data.data()), data.size()});
}

Request::Request(const std::string& verb, const Url& url, const std::string& content)
    : Message(content), method(verb) {
    setUrl(url);
}

void Request::setUrl(const Url& url) {
    setHost(url.host);
    scheme = url.scheme;
    resource = url.resource;
    if (!url.credentials.empty()) setAuthorization("Basic", url.credentials);
}

void Request::setAuthorization(const std::string& type, const std::string& credentials) {
    setHeader("Authorization", type + " " + encodeBase64(credentials));
}

void Request::setProxyAuthorization(const std::string& type, const std::string& credentials) {
    setHeader("Proxy-Authorization", type + " " + encodeBase64(credentials));
}

std::string Request::getHost() const {
    const std::string host = getHeader("Host");
    if (host.starts_with('[')) return host.substr(1, host.find(']') - 1);
    return host.substr(0, host.find(':'));
}

unsigned short Request::getPort() const {
    const std::string host = getHeader("Host");
    const auto colon = host.find(':', host.find(']') + 1);  // IPv6 has others, in brackets
    if (colon == host.npos) return scheme == "https" ? 443 : 80;
    unsigned short port = 0;
    const char* const end = host.data() + host.size();
    const auto [stopped, error] = std::from_chars(host.data() + colon + 1, end, port);
    if (error != std::errc() || stopped != end) throw std::runtime_error("invalid url format");
    return port;
}

std::string Request::getHeadline() const {
    return method + " " + resource + " " + protocol;
}

bool Request::setHeadline(const std::string& line) {
    static const boost::regex form(R"((\w+)\s+(\S+)\s+(HTTP/[\d\.]+))");
    boost::smatch parts;
    if (!boost::regex_match(line, parts, form)) return false;
    method = parts[1];
    resource = parts[2];
    protocol = parts[3];
    return true;
}

Response::Response(unsigned int code, const std::string& content)
    : Message(content), status_code(code) {}

std::string Response::getHeadline() const {
    return protocol + " " + std::to_string(status_code) + " " + status_message;
}

bool Response::setHeadline(const std::string& line) {
    static const boost::regex form(R"((HTTP/[\d\.]+)\s+(\d+)\s*(.*))");
    boost::smatch parts;
    if (!boost::regex_match(line, parts, form)) return false;
    status_code = static_cast<std::uint32_t>(std::stoul(parts[2]));
    status_message = parts[3];
    protocol = parts[1];
    return true;
}

}  // namespace easy_net::http
