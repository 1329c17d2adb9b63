// What the system has recorded of crashed programs.
#pragma once

#include <optional>
#include <string>

namespace platform {

/// Describes each crash of this user's programs: when, which, and where in the code. Memory and
/// command lines are left out, since they may hold passwords. Nothing when the system keeps no
/// record.
std::optional<std::string> crashReports();

}  // namespace platform
