// Whether the program starts when a user logs in: an entry that all desktops read.
#pragma once

#include <string>

namespace autostart {

/// With this argument the desktop starts the program.
inline constexpr auto argument = "-autostart";

/// The entry's path.
std::string entry(const std::string& user);
/// Whether this very program does.
bool isEnabled(const std::string& user);
/// False: the entry could not be written.
bool setEnabled(const std::string& user, bool enabled);

}  // namespace autostart
