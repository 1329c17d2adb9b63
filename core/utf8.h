#pragma once

#include <string>
#include <string_view>

namespace kvr {

/// Text by characters: each wchar_t holds one code point.
struct WideText {
    std::wstring text;
    bool whole;  ///< false when decoding stopped early, at a malformed or cut-off sequence
};

/// Takes sequences of one to six bytes, as stored texts may hold them. Overlong forms, surrogates
/// and values above U+10FFFF pass.
WideText decodeUtf8(std::string_view text);

std::string encodeUtf8(std::wstring_view text);

}  // namespace kvr
