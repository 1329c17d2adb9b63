// Whether the program starts when a user logs in: an entry that all desktops read.
#pragma once

#include <string>

namespace autostart {

/// With this argument the desktop starts the program.
inline constexpr auto argument = "-autostart";

bool isEnabled(const std::string& user);
/// The log tells whether it worked.
void setEnabled(const std::string& user, bool enabled);

}  // namespace autostart
