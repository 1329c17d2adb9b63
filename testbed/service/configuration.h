// What belongs to the machine: only the service changes it, when users ask for that.
#pragma once

#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string>

#include "testbed/service/client.h"
#include "testbed/service/crls.h"
#include "testbed/service/reader.h"

namespace service {

class Configuration {
public:
    /// Messages to /tmp/kvrcfgs.soc, one at a time.
    void handle(const std::shared_ptr<Client>& client, std::uint32_t type, Reader content);

private:
    static int change(Client& client, Change what, const std::string& user,
                      const nlohmann::json& data);

    Crls crls_;
};

}  // namespace service
