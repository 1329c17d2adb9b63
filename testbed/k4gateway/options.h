// What the command line asks of the gateway.
#pragma once

#include <chrono>
#include <cstdint>
#include <string>
#include <vector>

namespace k4gateway {

/// How far a connection has come. Each value names what happens next.
enum class Stage { handshake, request, configuration, tunnel, none };

struct User {
    std::string login, password;
    std::string oneTimePassword;  // empty: the password is enough
    bool passwordShown = false;   // the one-time password counts only after the password
};

struct Options {
    std::string address = "127.0.0.1";
    std::uint16_t port = 0;
    std::string certificate, key;  // PEM files
    std::string clients;           // PEM file of the authorities that sign clients
    std::vector<User> users;
    std::string configuration =
        R"({"mask": 4294967040, "clientAddress": "10.8.0.2", "serverAddress": "10.8.0.1",)"
        R"( "primaryDns": "10.8.0.1", "secondaryDns": "0.0.0.0", "thirdDns": "0.0.0.0",)"
        R"( "blockUnprotectedConnections": false, "routes": [{"ip": "10.8.0.0", "mask": 24}]})";
    std::chrono::milliseconds ping{10'000};  // 0: never
    int tun = -1;                            // descriptor of the device, if any
    std::string suite;                       // of TLS; empty: as the client wishes
    bool ownCiphers = false;
    int answers = 1;  // to each packet

    // Faults
    bool forged = false;
    bool oddWrites = false;
    bool together = false;
    bool slowReading = false;
    bool notice = true;
    Stage silentAt = Stage::none;
    Stage closeAt = Stage::none;
    std::string raw;
};

/// Reads the command line; `--help` ends the program. Throws when something is wrong with it.
Options readOptions(int argc, char** argv);

}  // namespace k4gateway
