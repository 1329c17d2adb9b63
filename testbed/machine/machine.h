// A machine of one's own, for programs with fixed paths: the installed software of this one, with
// an empty network and empty folders for everything that changes. Needs root.
#pragma once

#include <sys/types.h>

#include <filesystem>
#include <string>
#include <vector>

namespace testbed {

/// Moves this thread, and whatever it starts from now on, to the new machine. It ends with them.
///
/// /tmp, /dev/shm, /var/log, /home and /root are empty there, and /etc is a copy with a fresh
/// /etc/kvr. Folders in them that are needed as they are have to be named.
void enterOwnMachine(const std::vector<std::filesystem::path>& kept = {});

/// With an empty home.
void addUser(const std::string& name, uid_t id);

}  // namespace testbed
