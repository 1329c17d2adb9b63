// What many places do with texts.
#pragma once

#include <ctime>
#include <string>
#include <string_view>

namespace kvr {

/// Without the characters of the set at its start and end.
constexpr std::string_view trim(std::string_view text, std::string_view set = " \t\n\v\f\r") {
    const std::size_t begin = text.find_first_not_of(set);
    if (begin == text.npos) return {};
    return text.substr(begin, text.find_last_not_of(set) + 1 - begin);
}

/// At most so many bytes of a text in UTF-8, and no half characters.
constexpr std::string_view cut(std::string_view text, std::size_t size) {
    if (text.size() <= size) return text;
    while (size > 0 && (text[size] & 0xC0) == 0x80) --size;
    return text.substr(0, size);
}

/// A text from outside, for a screen: control characters, which can do more to a terminal than show
/// something, become question marks. So do marks that end lines or turn the order of letters.
inline std::string printable(std::string text) {
    for (std::size_t i = 0; i < text.size(); ++i) {
        const unsigned char c = text[i];
        // In UTF-8, those from 0x80 on have a byte 0xC2 before them.
        const bool isPair = c == 0xC2 && i + 1 < text.size() && (text[i + 1] & 0xE0) == 0x80;
        const std::string_view mark = std::string_view(text).substr(i, 3);
        const bool isMark =
            (mark >= "\u2028" && mark <= "\u202E") || (mark >= "\u2066" && mark <= "\u2069");
        if (c < 0x20 || c == 0x7F || isPair || isMark)
            text.replace(i, isMark ? 3 : isPair ? 2 : 1, 1, '?');
    }
    return text;
}

/// A name from outside, for a sentence of ours, which it must not push out of sight: on one line,
/// and no longer than names are, such as 128 Cyrillic letters.
inline std::string shownName(std::string_view name) {
    const std::string_view start = cut(name, 256);
    return printable(std::string(start)) + (start.size() < name.size() ? "…" : "");
}

/// A time in local terms, in a format of strftime. Empty when it cannot be told, or not in 63
/// characters.
inline std::string localTime(std::time_t time, const char* format) {
    std::tm local;
    char text[64];
    if (!localtime_r(&time, &local)) return {};
    return {text, std::strftime(text, sizeof text, format, &local)};
}

}  // namespace kvr
