#include "core/users/rights.h"

#include <linux/landlock.h>
#include <sys/fsuid.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <stdexcept>
#include <system_error>

#include "platform/account.h"

namespace kvr {

void takeRightsOf(const std::string& user) {
    const platform::Account account(user);
    if (!account) throw std::runtime_error("no user " + user);
    if (account->pw_uid == geteuid()) return;
    // The rights to files only: with the whole identity, the user could also end this process. The
    // C library's setgroups would change all threads.
    const auto groups = platform::groupsOf(account);
    if (syscall(SYS_setgroups, groups.size(), groups.data()) != 0)
        throw std::system_error(errno, std::generic_category(), "setgroups");
    setfsgid(account->pw_gid);
    setfsuid(account->pw_uid);
    constexpr auto tell = static_cast<uid_t>(-1);  // changes nothing
    if (static_cast<uid_t>(setfsuid(tell)) != account->pw_uid ||
        static_cast<gid_t>(setfsgid(tell)) != account->pw_gid)
        throw std::system_error(EPERM, std::generic_category(), "setfsuid");
}

void keepToOwnMounts() {
    // Whoever has any rules may no longer look into processes without them. One has to be there.
    constexpr landlock_ruleset_attr rules{.handled_access_fs = LANDLOCK_ACCESS_FS_MAKE_BLOCK};
    const auto file =
        static_cast<int>(syscall(SYS_landlock_create_ruleset, &rules, sizeof rules, 0));
    if (file < 0) return;
    syscall(SYS_landlock_restrict_self, file, 0);
    close(file);
}

// The groups stay the user's: root needs none.
OwnRights::OwnRights() : user_(static_cast<uid_t>(setfsuid(geteuid()))) {}

OwnRights::~OwnRights() {
    setfsuid(user_);
}

}  // namespace kvr
