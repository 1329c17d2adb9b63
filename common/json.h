// JSON that comes from outside: files that others hand out, and what gateways send.
#pragma once

#include <nlohmann/json.hpp>

#include <cmath>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <utility>

namespace kvr {

// Copying and writing a document go one call deeper with each level, and its values take up to
// fifty times the room of their text. Profiles have a few levels and some 10 KB, exported settings
// with many certificates a few MB.
inline constexpr std::size_t jsonLevels = 64, jsonSize = 16 << 20;

/// Throws nlohmann::json::exception for whatever is no JSON, or more of it than the above.
nlohmann::json parseJson(std::span<const char> text);
/// The same, but whatever follows the first value doesn't matter.
nlohmann::json parseFirstJson(std::span<const char> text);

inline nlohmann::json parseJson(std::span<const unsigned char> text) {
    return parseJson(std::span(reinterpret_cast<const char*>(text.data()), text.size()));
}

/// The number that a value is, without its fraction. Nothing when it is none, or when the type
/// cannot hold it: with the library's own conversion, port 65537 is 1.
template <std::integral Number>
std::optional<Number> numberIn(const nlohmann::json& value) {
    const auto fitting = [](auto number) {
        return std::in_range<Number>(number) ? std::optional(static_cast<Number>(number))
                                             : std::nullopt;
    };
    if (value.is_number_unsigned()) return fitting(value.get<std::uint64_t>());
    if (value.is_number_integer()) return fitting(value.get<std::int64_t>());
    const double number = value.is_number_float() ? value.get<double>() : NAN;
    constexpr double exact = 1LL << 53;
    if (!(std::abs(number) < exact)) return {};
    return fitting(static_cast<std::int64_t>(number));
}

}  // namespace kvr
