#include "gui/app/realuser.h"

#include <pwd.h>
#include <unistd.h>

#include <charconv>
#include <cstdlib>
#include <cstring>
#include <optional>

namespace {

std::string nameOf(uid_t uid) {
    const passwd* entry = getpwuid(uid);
    return entry ? entry->pw_name : "";
}

/// The user whose id a program like pkexec has left in the environment.
std::optional<std::string> starter(const char* variable) {
    const char* text = std::getenv(variable);
    if (!text) return {};
    uid_t uid = 0;
    const char* end = text + std::strlen(text);
    if (std::from_chars(text, end, uid).ptr != end || text == end) return {};
    const std::string name = nameOf(uid);
    if (name.empty()) return {};
    return name;
}

}  // namespace

std::string getRealUserName() {
    const char* variable = std::getenv("USERHELPER_UID") ? "USERHELPER_UID" : "PKEXEC_UID";
    if (const auto name = starter(variable)) return *name;

    const std::string own = nameOf(getuid());
    const char* user = std::getenv("USER");
    if (user && user != own) return user;
    const char* sudoUser = std::getenv("SUDO_USER");
    return sudoUser ? sudoUser : own;
}
