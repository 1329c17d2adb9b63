// What the command line asks of the gateway.
#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "testbed/k3gateway/handshake.h"

namespace k3gateway {

/// How far a client has come. Each value names what the gateway is about to send.
enum class Stage { lcp, identity, auth1, auth2, auth3, success, ipcp, tunnel, none };
inline constexpr const char* stageNames[] = {"lcp",   "identity", "auth1", "auth2",
                                             "auth3", "success",  "ipcp",  "tunnel"};

struct Options : Settings {
    std::string address = "127.0.0.1";
    std::uint16_t port = 0;

    // What clients get, 4 bytes each. A client may ask for two DNS servers.
    std::string clientAddress{"\x0a\x08\0\x02", 4}, ownAddress{"\x0a\x08\0\x01", 4};
    std::vector<std::string> dns{{"\x0a\x08\0\x01", 4}, {"\x0a\x08\0\x03", 4}};

    std::size_t fragment = 1400;             // bytes of a handshake message that travel together
    std::chrono::milliseconds echo{10'000};  // 0: never
    int tun = -1;                            // descriptor of the device, if any
    bool countOnly = false;
    std::size_t answers = 0, answerLength = 0;  // encrypted beforehand

    // Faults. What is added goes out once for each client.
    Stage silentAt = Stage::none;
    Stage closeAt = Stage::none;
    std::map<Stage, std::string> errors;       // in CP1251, in place of the request
    std::multimap<Stage, std::string> frames;  // with their flag byte
    std::multimap<Stage, std::string> raw;     // without the header that TCP needs
    std::multimap<Stage, unsigned char> lcpCodes;
    bool endlessNaks = false;
    int keylessClients = 0;  // the first so many
    // One of so many frames to the client; 0: none.
    unsigned lost = 0, doubled = 0, late = 0;
    Stage lossyFrom = Stage::lcp;
};

/// Reads the command line; `--help` ends the program. Throws when something is wrong with it.
Options readOptions(int argc, char** argv);

}  // namespace k3gateway
