// Hardware for private keys, made of software, on a machine of one's own
// (testbed/machine/machine.h).
#pragma once

#include <filesystem>
#include <string>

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
    /// From now on, everybody may use what anybody puts on them, such as a service that is root.
    /// The software behind the tokens keeps it for its maker alone.
    void share() const;

    /// What the tokens keep.
    static constexpr const char* folder = "/tmp/tokens";
};

}  // namespace testbed
