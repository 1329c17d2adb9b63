// How the older libraries lay out the lines of their logs.
#pragma once

#include <string>
#include <string_view>

namespace kvr {

/// "  123 [ 12:34:56.000789 ] ! message". The kind is "!" for errors, "D" for debugging and a blank
/// for the rest.
std::string logLine(char kind, std::string_view message, bool withTime = true);

}  // namespace kvr
