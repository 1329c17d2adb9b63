// Passwords and PINs: asking for them, refusing them, telling when they expire.
#pragma once

#include <string>

#include "common/api.h"
#include "core/messages/text.h"

namespace kvr::messages {

// Prompts
inline constexpr auto set_password = Text("Set a password");
inline constexpr auto repeat_password = Text("Repeat the password:");
inline constexpr auto enter_user_password = Text("Enter an user password");
inline constexpr auto enter_key_container_password = Text("Enter the key container password");
inline constexpr auto enter_imported_key_password =
    Text("Enter the importing key container password");
inline constexpr auto enter_config_file_password = Text("Enter the configuration file password");
inline constexpr auto enter_one_time_password =
    Text("Enter one-time password for two-factor authentification");
inline constexpr auto enter_pin = Text("Enter a PIN");

/// `attempts` is how many are left, 0 when there is no limit.
KVR_API std::string enter_password(unsigned int attempts);

// Refusals
inline constexpr auto key_password_tooltip = Text(
    "Password must contain characters from the following categories:\n"
    " - uppercase Latin letter [A-Z]\n"
    " - lowercase Latin letter [a-z]\n"
    " - a digit [0-9]\n"
    " - a special character (allowed characters: «:» «;» «\"» «'» «,» «.» «<» «>» «?» «/» «\\» «{» "
    "«}» «[» «]» «~» «!» «@» «#» «$» «%» «^» «&» «*» «-» «_» «+» «=» «|» «№» «(» «)»)");
inline constexpr auto error_password_not_equal = Text("Passwords are not match");
inline constexpr auto error_new_password_equal_to_current =
    Text("New password should not be matched with the current one");

KVR_API std::string error_password_too_long(int limit);
KVR_API std::string error_password_too_short(int limit);
KVR_API std::string error_pin_too_long(int limit);

// The default password
inline constexpr auto error_invalid_default_password =
    Text("Failed to find the default profile password");
inline constexpr auto get_default_password_error = Text("Failed to get a default password");
inline constexpr auto save_default_password_error = Text("Failed to save the default password");

// Age of a key container's password
inline constexpr auto key_password_needs_update = Text(
    "Password of the current container has been expired. To continue working, you need to set a "
    "new password");
inline constexpr auto key_password_status_undefined = Text("Key password status is undefined");
inline constexpr auto key_password_updated = Text("Key container password has been updated");
inline constexpr auto key_password_not_updated =
    Text("Key container password has NOT been updated");
inline constexpr auto key_password_update_failed = Text("Failed to update key container password");
inline constexpr auto key_password_update_unsupported =
    Text("This profile does not support the key container password update");

KVR_API std::string key_password_critical(int days);
KVR_API std::string key_password_warning(int days);
KVR_API std::string key_password_remaining_days(int days);
KVR_API std::string update_key_password_now_question(const std::string& profile);

}  // namespace kvr::messages
