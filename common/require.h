// Preconditions that hold in every build, unlike assert's: a broken one is logged and ends the
// process.
#pragma once

#include <cstdio>
#include <cstdlib>
#include <source_location>

namespace kvr {

using RequirementLog = void (*)(const char* line);
/// Also receives the line, once the library that includes this has a log of its own.
inline constinit RequirementLog logBrokenRequirement = nullptr;

[[noreturn, gnu::cold]] inline void requirementBroken(
    const char* condition, const char* message = nullptr,
    std::source_location where = std::source_location::current()) {
    char line[512];
    std::snprintf(line, sizeof line, "ASSERT at %s:%u: %s%s%s", where.file_name(), where.line(),
                  condition, message ? ": " : "", message ? message : "");
    std::fprintf(stderr, "%s\n", line);
    if (logBrokenRequirement) logBrokenRequirement(line);
    std::abort();
}

}  // namespace kvr

/// KVR_REQUIRE(condition) or KVR_REQUIRE(condition, "message"). A macro for the condition's text.
#define KVR_REQUIRE(condition, ...) \
    ((condition) ? void() : kvr::requirementBroken(#condition __VA_OPT__(, ) __VA_ARGS__))
