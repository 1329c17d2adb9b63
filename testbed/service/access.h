// What clients may do.
#pragma once

#include <string>

#include "core/users/personals.h"
#include "platform/account.h"
#include "testbed/service/client.h"

namespace service {

/// Users act for themselves, and root for everybody.
inline bool mayActFor(const Client& client, const std::string& user) {
    const std::int32_t uid = Personals(user, "").Uid();
    return client.user() == 0 || (uid >= 0 && client.user() == static_cast<uid_t>(uid));
}

/// Empty: the system knows no such user.
inline std::string nameOf(const Client& client) {
    const platform::Account account(client.user());
    return account ? account->pw_name : "";
}

}  // namespace service
