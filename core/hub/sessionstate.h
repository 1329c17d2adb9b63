// What the service reports of one connection, on request: see HUI::sessionStates.
#pragma once

#include <cstddef>
#include <cstdint>

enum class SessionStatus : std::int32_t {
    Connecting = 1,
    Connected = 2,
    Disconnecting = 3,
    Reconnecting = 4,
};

/// Travels as it stands in memory, so there is no room between the members. Texts end with a zero.
struct [[gnu::packed]] session_state {
    char server[128];
    char profile[69];
    std::uint64_t rxPackets;  // received
    std::uint64_t txPackets;  // sent
    std::uint64_t rxBytes;
    std::uint64_t txBytes;
    SessionStatus status;
    char reserved[9];
    char user[130];  // the local user who made the connection
};
static_assert(sizeof(session_state) == 372);
static_assert(offsetof(session_state, rxPackets) == 197);
static_assert(offsetof(session_state, status) == 229);
static_assert(offsetof(session_state, user) == 242);
