// The table from which the gateways put together derived keys.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

/// Noise made with a cipher; one value of each row goes into a key.
using KeyTable = std::array<std::array<std::uint16_t, 16>, 16>;

/// Both ends make their noise anew until every row has 16 different values. A cipher with a
/// degenerate substitution table never gets there.
inline constexpr int keyTableTries = 100;

inline bool isUsable(KeyTable table) {
    return std::ranges::all_of(table, [](auto& row) {
        std::ranges::sort(row);
        return std::ranges::adjacent_find(row) == row.end();
    });
}
