#define OPENSSL_SUPPRESS_DEPRECATED  // MD4 and DES without the legacy provider

#include "testbed/proxy/ntlm.h"

#include <iconv.h>
#include <openssl/des.h>
#include <openssl/md4.h>
#include <openssl/md5.h>

#include <cstdint>
#include <stdexcept>

namespace ntlm {
namespace {

using namespace std::string_literals;

std::string utf16(std::string text) {
    std::string result(text.size() * 2, '\0');
    char *from = text.data(), *to = result.data();
    std::size_t left = text.size(), room = result.size();
    const iconv_t converter = iconv_open("UTF-16LE", "UTF-8");
    const bool failed = iconv(converter, &from, &left, &to, &room) == static_cast<std::size_t>(-1);
    iconv_close(converter);
    if (failed) throw std::invalid_argument("login or password is not UTF-8");
    result.resize(result.size() - room);
    return result;
}

/// For comparisons: UTF-16 text loses more than its case.
std::string lower(std::string text) {
    for (char& c : text)
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    return text;
}

/// MD4 or MD5, with zeros behind it.
template <auto hash>
std::string digest(const std::string& text) {
    std::string result(21, '\0');
    hash(reinterpret_cast<const std::uint8_t*>(text.data()), text.size(),
         reinterpret_cast<std::uint8_t*>(result.data()));
    return result;
}

/// Encrypts 8 bytes under 7. DES wants the key as 8 bytes, the lowest bit of each being spare.
std::string encrypt(const std::string& block, const std::string& key) {
    std::uint64_t bits = 0;
    for (char c : key) bits = bits << 8 | static_cast<std::uint8_t>(c);
    DES_cblock spread, bytes;
    for (int i = 0; i < 8; ++i) spread[i] = static_cast<std::uint8_t>(bits >> (49 - 7 * i) << 1);
    DES_key_schedule schedule;
    DES_set_key_unchecked(&spread, &schedule);
    block.copy(reinterpret_cast<char*>(bytes), sizeof bytes);
    DES_ecb_encrypt(&bytes, &bytes, &schedule, DES_ENCRYPT);
    return {bytes, bytes + sizeof bytes};
}

/// What the field of the message's header at this place stands for: length, room, offset.
std::string field(std::string_view message, std::size_t at) {
    const auto number = [&](std::size_t i) {
        return static_cast<std::uint8_t>(message.at(i)) |
               static_cast<std::uint8_t>(message.at(i + 1)) << 8;
    };
    return std::string(message.substr(number(at + 4), number(at)));
}

}  // namespace

std::string challengeMessage(const std::string& challenge) {
    return "NTLMSSP\0\2\0\0\0"s + "\0\0\0\0\x30\0\0\0"s +  // no target name
           "\5\x82\x8\0"s +  // Unicode, target, NTLM, always sign, extended session security
           challenge + std::string(16, '\0');
}

std::string response(const std::string& password, const std::string& serverChallenge,
                     const std::string& clientChallenge) {
    const std::string key = digest<MD4>(utf16(password));
    const std::string block = digest<MD5>(serverChallenge + clientChallenge);
    return encrypt(block, key.substr(0, 7)) + encrypt(block, key.substr(7, 7)) +
           encrypt(block, key.substr(14));
}

bool isRequest(std::string_view message) {
    return message.starts_with("NTLMSSP\0\1\0\0\0"s);
}

bool isAnswer(std::string_view message) {
    return message.starts_with("NTLMSSP\0\3\0\0\0"s);
}

bool isAuthentic(std::string_view answer, const std::string& challenge, const std::string& login,
                 const std::string& password) {
    const std::string domain = field(answer, 28), name = field(answer, 36);
    return lower(domain.empty() ? name : domain + utf16("\\") + name) == lower(utf16(login)) &&
           field(answer, 20) == response(password, challenge, field(answer, 12).substr(0, 8));
}

}  // namespace ntlm
