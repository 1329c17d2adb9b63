#include "platform/account.h"

#include <grp.h>

#include <algorithm>
#include <cerrno>

namespace platform {
namespace {

/// Asks one of the databases, with as much room for the texts as the answer takes.
template <typename Entry, typename Key>
Entry* find(int (*ask)(Key, Entry*, char*, std::size_t, Entry**), Key key, Entry& entry,
            std::vector<char>& texts) {
    Entry* found = nullptr;
    texts.resize(1024);
    while (ask(key, &entry, texts.data(), texts.size(), &found) == ERANGE)
        texts.resize(texts.size() * 2);
    return found;
}

}  // namespace

Account::Account(const std::string& name)
    : found_(find(getpwnam_r, name.c_str(), entry_, texts_)) {}

Account::Account(uid_t id) : found_(find(getpwuid_r, id, entry_, texts_)) {}

bool isAdministrator(const std::string& user) {
    const Account account(user);
    if (!account) return false;
    if (account->pw_uid == 0) return true;

    std::vector<gid_t> groups(32);
    int count = static_cast<int>(groups.size());
    while (getgrouplist(account->pw_name, account->pw_gid, groups.data(), &count) < 0)
        groups.resize(static_cast<std::size_t>(count));
    groups.resize(static_cast<std::size_t>(count));

    return std::ranges::any_of(std::initializer_list{"admin", "sudo", "wheel"}, [&](auto name) {
        group entry;
        std::vector<char> texts;
        const group* found = find(getgrnam_r, name, entry, texts);
        return found && std::ranges::count(groups, found->gr_gid) > 0;
    });
}

}  // namespace platform
