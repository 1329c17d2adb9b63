// What the system knows of its users beyond the user database.
#pragma once

#include <string>

namespace platform {

/// Whether this is the password of the local account.
bool checkPassword(const std::string& user, const std::string& password);

/// Whether the account may administer this machine: root, or a member of admin, sudo or wheel.
bool isAdministrator(const std::string& user);

}  // namespace platform
