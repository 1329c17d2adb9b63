// Texts are kept as UTF-8; here they change to single characters and back.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace kvr {

struct WideText {
    std::wstring text;  ///< one code point in each wchar_t
    bool whole;         ///< false when decoding stopped early, at a malformed or cut-off sequence
};

/// Takes sequences of one to six bytes, as stored texts may hold them. Overlong forms, surrogates
/// and values above U+10FFFF pass.
WideText decodeUtf8(std::string_view text);

std::string encodeUtf8(std::wstring_view text);

}  // namespace kvr

/// The characters before the first malformed or cut-off sequence.
std::wstring toWideChar(const char* text);

std::string fromWideChar(const wchar_t* text);

/// Counts characters by their first bytes, in malformed text too.
std::size_t utf8_strlen(const char* text);

/// Where the character with this number, counted from 0, begins; the end if there is none.
int utf8_string_offset(const std::string& text, int index);
