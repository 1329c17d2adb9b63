#include "core/messages/password.h"

namespace kvr::messages {

std::string enter_password(unsigned int attempts) {
    if (attempts == 0) return Text("Enter a password")();
    return fill("Enter a password (remaining attempts: %u)", {attempts});
}

std::string error_password_too_long(int limit) {
    return fill("Password is too long (> %d symbols)", {limit});
}

std::string error_password_too_short(int limit) {
    return fill("Password is too short (< %d symbols)", {limit});
}

std::string error_pin_too_long(int limit) {
    return fill("PIN is too long (> %d symbols)", {limit});
}

std::string key_password_critical(int days) {
    return fill("Key password will expire in %d and needs an immediate update", {days});
}

std::string key_password_warning(int days) {
    return fill("Key password needs update, %d days remaining", {days});
}

std::string key_password_remaining_days(int days) {
    return fill("%d days remaining for the key password", {days});
}

std::string update_key_password_now_question(const std::string& profile) {
    if (profile.empty()) return Text("Update the key container password?")();
    return fill("Update the key container password for profile %s?", {profile});
}

}  // namespace kvr::messages
