// Texts are kept as UTF-8; here they change to single characters and back.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "common/api.h"

namespace kvr {

struct WideText {
    std::wstring text;  ///< one code point in each wchar_t
    bool whole;         ///< false when decoding stopped early, at a malformed or cut-off sequence
};

/// Takes sequences of one to six bytes, as stored texts may hold them. Overlong forms, surrogates
/// and values above U+10FFFF pass.
KVR_API WideText decodeUtf8(std::string_view text);

KVR_API std::string encodeUtf8(std::wstring_view text);

}  // namespace kvr

/// The characters before the first malformed or cut-off sequence.
KVR_API std::wstring toWideChar(const char* text);

KVR_API std::string fromWideChar(const wchar_t* text);

/// Counts characters by their first bytes, in malformed text too.
KVR_API std::size_t utf8_strlen(const char* text);

/// Where the character with this number, counted from 0, begins; the end if there is none.
KVR_API int utf8_string_offset(const std::string& text, int index);
