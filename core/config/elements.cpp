#include "core/config/elements.h"

#include <cstdlib>
#include <string_view>

#include "common/base64.h"
#include "common/ipaddress.h"
#include "core/crypto/twcrypt_wrapper/twcryptwrapper.h"
#include "core/messages/codes.h"
#include "core/messages/general.h"
#include "core/messages/result.h"

namespace kvr::store {
namespace {

int refusalCode(std::string_view element) {
    if (element == "PROXY_AUTH") return result::forbiddenInProxyAuth;
    if (element == "PROXY_LOGIN") return result::forbiddenInProxyLogin;
    if (element == "PROXY_PASSWORD") return result::forbiddenInProxyPassword;
    if (element == "SERVER_ADDRESS") return result::forbiddenInAddress;
    if (element == "PROXY_IP") return result::forbiddenInProxyAddress;
    return result::invalidParameters;
}

struct Printer {
    std::string operator()(const std::string* text) const { return *text; }
    std::string operator()(const std::uint16_t* number) const { return std::to_string(*number); }
    std::string operator()(const std::uint32_t* number) const { return std::to_string(*number); }
    std::string operator()(IpAddress address) const { return messages::ip_address(*address); }
    std::string operator()(const ServerAddress* address) const { return address->text(); }
    std::string operator()(const bool* isTcp) const { return *isTcp ? "TCP" : "UDP"; }
    std::string operator()(const KvrPasswd* password) const {
        KvrSecContainer plain;
        password->getPasswdContainer(plain);
        return plain.size() ? encrypted(plain) : "";
    }
};

struct Parser {
    const std::string& text;
    Range range;

    template <typename Number>
    bool operator()(Number* number) const {
        // As atoi does it: what stands behind the digits is of no account.
        const int value = static_cast<int>(std::strtol(text.c_str(), nullptr, 10));
        if (value < range.min || value > range.max) return false;
        *number = static_cast<Number>(value);
        return true;
    }
    bool operator()(std::string* out) const {
        *out = text;
        return true;
    }
    bool operator()(IpAddress address) const { return parseIpAddress(text, *address); }
    bool operator()(ServerAddress* address) const {
        *address = text;
        return true;
    }
    bool operator()(bool* isTcp) const {
        ConnectionConfigStruct connection;
        std::string name = text;
        connection.setConnTypeFromStr(name);
        *isTcp = connection.isTcp;
        return true;
    }
    bool operator()(KvrPasswd* password) const {
        KvrSecContainer plain;
        if (!decrypt(text, plain)) return false;
        if (plain.size() > 0) password->assign(plain);  // too long: no password can be this one
        return true;
    }
};

}  // namespace

Refusal::Refusal(int code) : std::runtime_error(messages::error_string(code)), code(code) {}

XMLTag leaf(const char* element, const std::string& text) {
    return leaf(element, text, refusalCode(element));
}

XMLTag leaf(const char* element, const std::string& text, int refusalCode) {
    if (text.find('<') != text.npos) throw Refusal(refusalCode);
    return {element, text};
}

XMLTag& section(XMLTag& root, const char* name) {
    const auto found = root.FindTag(name);
    return found.empty() ? root.Add(XMLTag(name)) : *found.front();
}

std::string encrypted(const KvrSecContainer& secret) {
    KvrSecContainer bytes;
    if (const int code = TWCryptWrapper::gost15_encrypt_cfb_simple(secret, bytes))
        throw Refusal(code);
    return encode64({bytes.data(), bytes.size()});
}

bool decrypt(const std::string& text, KvrSecContainer& secret) {
    const KvrSecContainer bytes(decode64(text));
    if (bytes.size() == 0) {
        secret.init(0);
        return true;
    }
    return TWCryptWrapper::gost15_decrypt_cfb_simple(bytes, secret) == 0;
}

std::string print(FieldRef value) {
    return std::visit(Printer(), value);
}

bool parse(const std::string& text, const Field& field) {
    return std::visit(Parser{text, field.range}, field.value);
}

void copy(FieldRef from, FieldRef to) {
    std::visit([to](auto source) { *std::get<decltype(source)>(to) = *source; }, from);
}

void read(const XMLTag& tag, std::span<const Field> fields) {
    for (const Field& field : fields)
        if (const std::string* text = tag.TextOf(field.element)) parse(*text, field);
}

void write(XMLTag& tag, std::span<const Field> fields) {
    for (const Field& field : fields) tag.Add(leaf(field.element, print(field.value)));
}

}  // namespace kvr::store
