// What the system knows of its users.
#pragma once

#include <pwd.h>

#include <string>
#include <vector>

namespace platform {

/// An entry of the user database. Unlike what getpwnam returns, no other thread can change it.
class Account {
public:
    explicit Account(const std::string& name);
    explicit Account(uid_t id);
    Account(const Account&) = delete;
    Account& operator=(const Account&) = delete;

    explicit operator bool() const { return found_; }
    const passwd* operator->() const { return found_; }
    const passwd* get() const { return found_; }  // null: there is no such user

private:
    std::vector<char> texts_;
    passwd entry_ = {};
    passwd* found_ = nullptr;
};

/// All groups of an existing account, its own included.
std::vector<gid_t> groupsOf(const Account& account);

/// Whether this is the password of the local account. A wrong one takes a few seconds.
bool checkPassword(const std::string& user, const std::string& password);

/// Whether the account may administer this machine: root, or a member of admin, sudo or wheel.
bool isAdministrator(const std::string& user);

}  // namespace platform
