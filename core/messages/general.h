// Words and values that any message may need: yes and no, severities, addresses, dates.
#pragma once

#include <string>

#include "common/api.h"
#include "core/messages/text.h"

namespace kvr::messages {

inline constexpr auto on = Text("on");
inline constexpr auto off = Text("off");
inline constexpr auto unknown = Text("unknown");
inline constexpr auto default_str = Text("default");
inline constexpr auto not_assigned = Text("Not assigned");
inline constexpr auto not_found = Text("Not found");
inline constexpr auto user = Text("User");
inline constexpr auto finish = Text("Finish");
inline constexpr auto select_action = Text("Select an action");
inline constexpr auto try_again_question = Text("Try again?");

KVR_API const char* yes_or_no(bool value);

/// Caption of a log priority, 0 (emergency) to 7 (debug).
KVR_API const char* log_level(int level);

/// Dotted decimal of an address whose first number is the highest byte; "*.*.*.*" for 0.
KVR_API std::string ip_address(unsigned int address);

/// Keyword of an IP protocol, "---" for a number without one.
KVR_API const char* proto_name(unsigned int number);

// Times are seconds since the epoch and shown as local time, or not at all when there is none.
KVR_API std::string timestamp();                  ///< now, as 17.05.2023 14:03:09
KVR_API std::string datetime(long time);          ///< as 2023-05-17 14:03:09
KVR_API std::string time_difference(long since);  ///< as 1 days 01:01:01
KVR_API std::string uptime(long since);

}  // namespace kvr::messages
