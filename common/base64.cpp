#include "common/base64.h"

#include <algorithm>
#include <cstdint>

namespace kvr {
namespace {
constexpr std::string_view alphabet =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
}

std::string encode64(std::span<const unsigned char> bytes) {
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (; !bytes.empty(); bytes = bytes.subspan(std::min<std::size_t>(3, bytes.size()))) {
        std::uint32_t group = bytes[0] << 16;
        if (bytes.size() > 1) group |= bytes[1] << 8;
        if (bytes.size() > 2) group |= bytes[2];
        text += alphabet[group >> 18];
        text += alphabet[group >> 12 & 63];
        text += bytes.size() > 1 ? alphabet[group >> 6 & 63] : '=';
        text += bytes.size() > 2 ? alphabet[group & 63] : '=';
    }
    return text;
}

std::string decode64(std::string_view text) {
    std::string bytes;
    bytes.reserve(text.size() / 4 * 3 + 2);
    std::uint32_t buffer = 0;
    int bits = 0;  // in the buffer and not yet written
    for (const char c : text) {
        const std::size_t value = alphabet.find(c);
        if (value == alphabet.npos) break;
        buffer = buffer << 6 | static_cast<std::uint32_t>(value);
        bits += 6;
        if (bits < 8) continue;
        bits -= 8;
        bytes += static_cast<char>(buffer >> bits);
    }
    return bytes;
}

std::vector<char> convertPEMtoDER(std::string text) {
    // What stands above the first line is for people.
    if (const auto first = text.find("-----BEGIN "); first != text.npos) text.erase(0, first);
    for (const std::string_view part :
         {"-----BEGIN CERTIFICATE-----", "-----END CERTIFICATE-----", "-----BEGIN PKCS7-----",
          "-----END PKCS7-----", "\r\n", "\n"}) {
        std::string rest;
        std::size_t begin = 0;
        for (std::size_t at; (at = text.find(part, begin)) != text.npos; begin = at + part.size())
            rest.append(text, begin, at - begin);
        text = rest.append(text, begin);
    }
    const std::string der = decode64(text);
    return {der.begin(), der.end()};
}

}  // namespace kvr
