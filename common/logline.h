// How the older libraries lay out the lines of their logs.
#pragma once

#include <string>
#include <string_view>

namespace kvr {

/// What stands before the message.
struct LogLineParts {
    bool process = true;
    bool time = true;
};

/// "  123 [ 12:34:56.000789 ] ! message". The kind is "!" for errors, "D" for debugging and a blank
/// for the rest.
std::string logLine(char kind, std::string_view message, LogLineParts parts = {});

}  // namespace kvr
