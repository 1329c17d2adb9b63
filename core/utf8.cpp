#include "core/utf8.h"

// Boost's facet is meant to be compiled into the namespace of whoever uses it.
#define BOOST_UTF8_BEGIN_NAMESPACE namespace {
#define BOOST_UTF8_END_NAMESPACE }
#include <boost/detail/utf8_codecvt_facet.ipp>

namespace kvr {

WideText decodeUtf8(std::string_view text) {
    const utf8_codecvt_facet facet;
    std::mbstate_t state{};
    std::wstring wide(text.size(), L'\0');  // no character is shorter than a byte
    const char* stopped = nullptr;
    wchar_t* end = nullptr;
    const auto result = facet.in(state, text.data(), text.data() + text.size(), stopped,
                                 wide.data(), wide.data() + wide.size(), end);
    wide.resize(end - wide.data());
    return {std::move(wide), result == facet.ok};
}

std::string encodeUtf8(std::wstring_view text) {
    const utf8_codecvt_facet facet;
    std::mbstate_t state{};
    std::string bytes(text.size() * facet.max_length(), '\0');
    const wchar_t* stopped = nullptr;
    char* end = nullptr;
    facet.out(state, text.data(), text.data() + text.size(), stopped, bytes.data(),
              bytes.data() + bytes.size(), end);
    bytes.resize(end - bytes.data());
    return bytes;
}

}  // namespace kvr

namespace {

bool isContinuation(char byte) {
    return (byte & 0xC0) == 0x80;
}

}  // namespace

std::wstring toWideChar(const char* text) {
    return kvr::decodeUtf8(text).text;
}

std::string fromWideChar(const wchar_t* text) {
    return kvr::encodeUtf8(text);
}

std::size_t utf8_strlen(const char* text) {
    std::size_t count = 0;
    for (; *text; ++text) count += !isContinuation(*text);
    return count;
}

int utf8_string_offset(const std::string& text, int index) {
    if (index == 0) return 0;
    const char* at = text.c_str();
    for (int passed = 0; *at && passed != index; ++at) passed += !isContinuation(*at);
    while (isContinuation(*at)) ++at;
    return static_cast<int>(at - text.c_str());
}
