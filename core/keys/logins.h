// Who is logged in to tokens and cards. A login there counts for the whole process, so it lasts
// until the last of its users has gone.
#pragma once

#include <map>
#include <string>

#include "common/secret.h"

/// By serial number. Its owner guards it from other threads.
class Logins {
public:
    /// False for a PIN that is not that of the others: the token must not count it as a wrong try.
    bool admits(const std::string& serial, const kvr::Secret& pin) const {
        const auto login = logins_.find(serial);
        return login == logins_.end() || login->second.pin == pin;
    }
    bool contains(const std::string& serial) const { return logins_.contains(serial); }
    void add(const std::string& serial, const kvr::Secret& pin) {
        Login& login = logins_[serial];
        login.pin = pin;
        ++login.users;
    }
    /// True for the last user, who has to log out.
    bool remove(const std::string& serial) {
        const auto login = logins_.find(serial);
        if (login == logins_.end() || --login->second.users > 0) return false;
        logins_.erase(login);
        return true;
    }

private:
    struct Login {
        int users = 0;
        kvr::Secret pin;
    };
    std::map<std::string, Login> logins_;
};
