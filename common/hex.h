// Bytes written in hexadecimal: as literals in the source and in text read at run time.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

namespace kvr {

/// Value of one hexadecimal digit, or -1.
constexpr int hexDigit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return -1;
}

/// Decodes exactly 2 * out.size() digits; false when the text is anything else.
constexpr bool decodeHex(std::string_view text, std::span<std::uint8_t> out) {
    if (text.size() != 2 * out.size()) return false;
    for (std::size_t i = 0; i < out.size(); ++i) {
        const int high = hexDigit(text[2 * i]), low = hexDigit(text[2 * i + 1]);
        if (high < 0 || low < 0) return false;
        out[i] = static_cast<std::uint8_t>(high << 4 | low);
    }
    return true;
}

namespace detail {
template <std::size_t N>
struct HexLiteral {
    std::array<std::uint8_t, N / 2> bytes{};
    consteval HexLiteral(const char (&text)[N]) {
        if (!decodeHex({text, N - 1}, bytes)) throw "not a hexadecimal literal";
    }
};
}  // namespace detail

inline namespace literals {
/// "0a1b"_hex is std::array<std::uint8_t, 2>{0x0a, 0x1b}, checked by the compiler.
template <detail::HexLiteral Literal>
consteval auto operator""_hex() {
    return Literal.bytes;
}
}  // namespace literals

}  // namespace kvr
