// Gateways of both generations, the service, and a user with profiles for them: all that a front
// end needs to connect. They run on this machine, which should be one of their own
// (testbed/machine/machine.h).
#pragma once

#include <filesystem>
#include <string>

#include "testbed/program.h"

namespace testbed {

class Office {
public:
    /// The options are those of `kvrd`.
    explicit Office(const std::vector<std::string>& service = {});

    /// The profiles, by what they connect with. Nothing is asked: all passwords are stored.
    static constexpr const char *withPassword = "Office (password)",
                                *withCertificate = "Office (certificate)",
                                *older = "Old office (certificate)";  // of the older generation
    static constexpr const char* profiles[] = {withPassword, withCertificate, older};
    /// In a user's new home.
    void storeProfiles(const std::string& user) const;

    /// Of the newer gateway, on 127.0.0.1.
    std::uint16_t port() const { return k4_.port(); }

    /// Behind the gateways; it answers pings.
    static constexpr const char* address = "10.8.0.1";

private:
    const std::filesystem::path files_ = certificates("2012-256"), older_ = certificates("2001");
    const Program k4_, k3_;
    const Process service_;
};

}  // namespace testbed
