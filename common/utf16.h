// Texts in UTF-16: from certificates and older files, and for NTLM.
#pragma once

#include <utf8.h>

#include <iterator>
#include <optional>
#include <string>
#include <string_view>

namespace kvr {

/// UTF-16 with the most significant byte first, as ASN.1's BMPString has it, in UTF-8. Nothing for
/// a malformed text.
inline std::optional<std::string> fromUtf16(std::string_view bytes) {
    if (bytes.size() % 2) return {};
    std::u16string units;
    for (std::size_t i = 0; i < bytes.size(); i += 2)
        units += static_cast<char16_t>(static_cast<unsigned char>(bytes[i]) << 8 |
                                       static_cast<unsigned char>(bytes[i + 1]));
    try {
        std::string text;
        utf8::utf16to8(units.begin(), units.end(), std::back_inserter(text));
        return text;
    } catch (const utf8::exception&) {
        return {};
    }
}

/// UTF-8 in UTF-16 with the least significant byte first. Nothing for a malformed text.
inline std::optional<std::string> toUtf16(std::string_view text) {
    std::u16string units;
    try {
        utf8::utf8to16(text.begin(), text.end(), std::back_inserter(units));
    } catch (const utf8::exception&) {
        return {};
    }
    std::string bytes;
    for (const char16_t unit : units) {
        bytes += static_cast<char>(unit);
        bytes += static_cast<char>(unit >> 8);
    }
    return bytes;
}

}  // namespace kvr
