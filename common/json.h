// JSON that comes from outside: files that others hand out, and what gateways send.
#pragma once

#include <nlohmann/json.hpp>

#include <cstddef>
#include <span>

namespace kvr {

// Copying and writing a document go one call deeper with each level, and its values take up to
// fifty times the room of their text. Profiles have a few levels and some 10 KB, exported settings
// with many certificates a few MB.
inline constexpr std::size_t jsonLevels = 64, jsonSize = 16 << 20;

/// Throws nlohmann::json::exception for whatever is no JSON, or more of it than the above.
nlohmann::json parseJson(std::span<const char> text);
inline nlohmann::json parseJson(std::span<const unsigned char> text) {
    return parseJson(std::span(reinterpret_cast<const char*>(text.data()), text.size()));
}

}  // namespace kvr
