// Whether this machine has a way to the outside.
#pragma once

namespace platform {

enum class Reachability { Reachable = 0, NotReachable = 1, Unknown = 2 };

/// Asks the routing table; sends nothing.
Reachability networkReachability();

}  // namespace platform
