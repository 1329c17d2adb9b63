#include "testbed/service/service.h"

#include "core/log/targets.h"

namespace service {

Service::Service(const Options& options)
    : tunnels_(options),
      log_("/tmp/kvrlogm.soc", std::make_shared<kvr::log::targets::File>("/var/log/kvr.log")),
      connections_("/tmp/kvrcmdm.soc",
                   [this](const auto& client, std::uint32_t type, Reader content) {
                       tunnels_.handle(client, type, content);
                   }) {}

}  // namespace service
