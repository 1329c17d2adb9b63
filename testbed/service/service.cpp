#include "testbed/service/service.h"

#include "core/log/targets.h"

namespace service {

namespace {

Channel::Handler handlerOf(auto& subject) {
    return [&subject](const auto& client, std::uint32_t type, Reader content) {
        subject.handle(client, type, content);
    };
}

}  // namespace

Service::Service(const Options& options)
    : tunnels_(options),
      log_("/tmp/kvrlogm.soc", std::make_shared<kvr::log::targets::File>("/var/log/kvr.log")),
      forTunnels_("/tmp/kvrcmdm.soc", handlerOf(tunnels_)),
      forConfiguration_("/tmp/kvrcfgs.soc", handlerOf(configuration_)),
      forTlsGateways_("/tmp/kvrtlscmdm.soc", handlerOf(tlsGateways_)) {}

}  // namespace service
