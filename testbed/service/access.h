// What clients may do.
#pragma once

#include <string>

#include "platform/account.h"
#include "testbed/service/client.h"

namespace service {

/// Users act for themselves, and root for everybody.
inline bool mayActFor(const Client& client, const std::string& user) {
    const platform::Account account(user);
    return client.user() == 0 || (account && account->pw_uid == client.user());
}

/// Empty: the system knows no such user.
inline std::string nameOf(const Client& client) {
    const platform::Account account(client.user());
    return account ? account->pw_name : "";
}

}  // namespace service
