#include "k4proto/connection/ntlm_login.h"

#include <unistd.h>

#include <utility>

#include "common/base64.h"
#include "common/utf16.h"
#include "k4proto/connection/log.h"
#include "k4proto/crypto/platform.h"
#include "k4proto/crypto/tw_log.h"

namespace k4proto::connection::proxy {
namespace {

std::string encode(std::string_view message) {
    return kvr::encode64({reinterpret_cast<const unsigned char*>(message.data()), message.size()});
}

/// Proxies may do without a name that cannot be converted.
std::string convert(std::string_view name) {
    auto converted = kvr::toUtf16(name);
    if (!converted) tw_log::err("convert: invalid input sequence");
    return std::move(converted).value_or("");
}

std::string upper(std::string_view text) {
    std::string result(text);
    for (char& c : result)
        if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
    return result;
}

std::string hostName() {
    char name[1024] = {};
    gethostname(name, sizeof name - 1);
    return name;
}

}  // namespace

NtlmLogin::NtlmLogin(std::string_view login, std::string password)
    : password_(std::move(password)) {
    std::string domain;
    if (const auto separator = login.find('\\'); separator != login.npos) {
        domain = upper(login.substr(0, separator));
        login.remove_prefix(separator);
        login.remove_prefix(std::min(login.find_first_not_of('\\'), login.size()));
        if (login.find('\\') != login.npos) return;
    }
    log::info("NtlmAction use domain: {} login: {}", domain, login);
    names_ = {convert(domain), convert(login), convert(hostName())};
    valid_ = true;
}

std::string NtlmLogin::begin() const {
    return encode(kvr::ntlm::negotiateMessage());
}

std::optional<std::string> NtlmLogin::answer(std::string_view authenticate) const {
    const auto token = authenticate.find_first_not_of(' ', 4);
    if (!authenticate.starts_with("NTLM ") || token == authenticate.npos ||
        authenticate.find(' ', token) != authenticate.npos) {
        log::error("NtlmAction Proxy-Authenticate error format {} ", authenticate);
        return {};
    }
    const auto challenge = kvr::ntlm::takeChallenge(kvr::decode64(authenticate.substr(token)));
    if (!challenge) return {};
    kvr::ntlm::Block own;
    crypto::systemRandom(own.data(), own.size());
    return encode(
        kvr::ntlm::authenticateMessage(names_, kvr::ntlm::answer(password_, *challenge, own)));
}

}  // namespace k4proto::connection::proxy
