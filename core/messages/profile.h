// Profiles, settings and the list of trusted servers.
#pragma once

#include <string>

#include "common/api.h"
#include "core/messages/text.h"

namespace kvr::messages {

// Profiles
inline constexpr auto account = Text("Profile");
inline constexpr auto account_list = Text("Registered profiles");
inline constexpr auto default_account = Text("Default profile");
inline constexpr auto select_profile = Text("Select a profile");
inline constexpr auto account_registered = Text("Profile has been registered");
inline constexpr auto account_imported = Text("Profile has been imported");
inline constexpr auto account_modified = Text("Profile has been modified");
inline constexpr auto account_unregistered = Text("Profile has been removed");
inline constexpr auto connection_added = Text("Connection has been added to the profile");
inline constexpr auto connection_modified = Text("Connection parameters have been changed");
inline constexpr auto connection_removed = Text("Connection has been removed from the profile");
inline constexpr auto default_profile_changed = Text("Default profile changed");
inline constexpr auto error_invalid_account = Text("Failed to find a profile");
inline constexpr auto error_invalid_default_account = Text("Failed to find the default profile");
inline constexpr auto error_invalid_username = Text("Username is invalid");

KVR_API std::string enter_profile_name(const std::string& default_name);
KVR_API std::string user_login(const std::string& login);
KVR_API std::string change_default_profile_prompt(const std::string& current,
                                                  const std::string& replacement);
KVR_API std::string new_default_profile(const std::string& profile);

// Settings
inline constexpr auto general_settings_modified = Text("General settings have been changed");
inline constexpr auto proxy_settings_modified = Text("Proxy settings have been changed");
inline constexpr auto set_defaults = Text("Parameters have been saved");
inline constexpr auto reset_defaults = Text("Parameters have been reset to default");

// Trusted servers
inline constexpr auto trusted_server_list = Text("Trusted servers list:");
inline constexpr auto trusted_server_added =
    Text("Record has been added to the trusted servers list");
inline constexpr auto trusted_server_deleted =
    Text("Record has been removed from the trusted servers list");

}  // namespace kvr::messages
