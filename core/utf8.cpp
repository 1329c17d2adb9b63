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
