// Hardware for private keys, made of software, on a machine of one's own
// (testbed/machine/machine.h).
#pragma once

#include <filesystem>
#include <string>
#include <thread>

namespace testbed {

/// PKCS#11 tokens of the ESMART family, whose module needs nothing but what the standard tells.
class Tokens {
public:
    Tokens();
    Tokens(const Tokens&) = delete;
    Tokens& operator=(const Tokens&) = delete;
    /// Pulls them all out.
    ~Tokens();

    /// Plugs in a new one. Answers its serial number.
    std::string add(const std::string& pin) const;

    /// What the tokens keep.
    static constexpr const char* folder = "/tmp/tokens";

private:
    void share() const;

    int news_;  // of inotify: what is new on the tokens
    int end_;   // its watch that tells the thread to end
    std::thread sharing_;
};

}  // namespace testbed
