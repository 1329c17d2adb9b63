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
    Office();

    /// Profiles in the user's home, whose home is new:
    ///   Password      a login and a password, which is stored
    void storeProfiles(const std::string& user) const;

    /// Behind the gateways; it answers pings.
    static constexpr const char* address = "10.8.0.1";

private:
    const std::filesystem::path files_ = certificates("2012-256");
    const Program k4_;
    const Process service_;
};

}  // namespace testbed
