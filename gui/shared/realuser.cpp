#include "gui/shared/realuser.h"

#include <unistd.h>

#include <charconv>
#include <cstdlib>
#include <cstring>

#include "platform/account.h"

namespace {

/// The user whose id a program like pkexec has left in the environment; empty when none has.
std::string starter(const char* variable) {
    const char* text = std::getenv(variable);
    if (!text) return {};
    uid_t id = 0;
    const char* end = text + std::strlen(text);
    if (text == end || std::from_chars(text, end, id).ptr != end) return {};
    const platform::Account account(id);
    return account ? account->pw_name : "";
}

}  // namespace

std::string getRealUserName() {
    const char* helper = std::getenv("USERHELPER_UID") ? "USERHELPER_UID" : "PKEXEC_UID";
    if (const std::string name = starter(helper); !name.empty()) return name;

    const platform::Account account(getuid());
    const std::string own = account ? account->pw_name : "";
    const char* user = std::getenv("USER");
    if (user && user != own) return user;
    const char* sudoUser = std::getenv("SUDO_USER");
    return sudoUser ? sudoUser : own;
}

Context realUser() {
    Context user;
    user.username = getRealUserName();
    return user;
}
