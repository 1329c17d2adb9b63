// Results: the text of every code that an operation can return, and of common refusals.
//
// A code is 0 for success and otherwise negative as a rule; its sign makes no difference here.
#pragma once

#include <string>

#include "common/api.h"
#include "core/messages/text.h"

namespace kvr::messages {

/// Empty for 0; a code without a text of its own gives its number.
KVR_API std::string error_string(int code);
KVR_API std::string titled_error_string(int code);
KVR_API std::string error(const std::string& text);

// States of what a code was returned for
KVR_API std::string profile_status(int code);
KVR_API std::string profile_titled_status(int code);
KVR_API std::string cert_status(int code);
KVR_API std::string cert_titled_status(int code);
KVR_API std::string crl_status(int code);
KVR_API std::string clr_titled_status(int code);

// Refusals
inline constexpr auto invalid_parameters = Text("Invalid parameters");
inline constexpr auto need_root_access = Text("Root access is required to perform the operation");
inline constexpr auto server_error = Text("Failed to process the command");
inline constexpr auto server_busy =
    Text("Failed to process the command. Maybe another control program is running");
inline constexpr auto log_read_error = Text("Failed to read log");
inline constexpr auto terminated_by_user = Text("Operation terminated by user");

KVR_API std::string error_name_too_long(int limit);
KVR_API const char* error_value_too_long();
KVR_API std::string error_value_too_long(int limit);
KVR_API std::string error_value_size_not_equal(int required);
KVR_API std::string error_address_too_long(int limit);

}  // namespace kvr::messages
