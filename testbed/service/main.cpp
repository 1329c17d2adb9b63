#include <libintl.h>
#include <malloc.h>

#include <clocale>
#include <csignal>
#include <cstdio>
#include <cstdlib>

#include "core/log/log.h"
#include "core/log/targets.h"
#include "testbed/gateway/program.h"
#include "testbed/service/service.h"

namespace {

constexpr const char* help =
    R"(kvrd [OPTION...]

The privileged service that the front ends talk to, as far as they need it: it runs their tunnels
and changes what belongs to the machine. Needs root. SIGTERM ends it.

  --tun NAME             name of the tunnel's device (kvr0)
  --fake                 only plays connections, without gateways, for work on screens. The profile's
                         ports choose what goes wrong: local port 1, the gateway doesn't answer;
                         local port 2, the login fails; server port 1, the connection is lost
)";

}  // namespace

int main(int argc, char** argv) try {
    service::Options options;
    testbed::CommandLine line(argc, argv);
    line.read(help, {{"--tun", [&] { options.device = line.value(); }},
                     {"--fake", [&] { options.fake = true; }}});
    // Users' files and messages may take much for a moment. With room of their own, many threads
    // would each keep as much.
    mallopt(M_ARENA_MAX, 1);
    kvr::log::add_target(std::make_shared<kvr::log::targets::File>("/var/log/kvr.log"));
    kvr::log::reset_external_logger();
    // Its texts are for users.
    std::setlocale(LC_CTYPE, "");
    std::setlocale(LC_MESSAGES, "");
    const char* const built = std::getenv("KVR_LOCALES");  // of a build that is not installed
    bindtextdomain("kvr", built ? built : "/usr/local/share/locale");
    const int signals = testbed::openSignals({SIGINT, SIGTERM});
    const service::Service service(options);
    // While it is not there, nobody else writes the log.
    kvr::log::info("The service has started");
    std::puts("ready");
    std::fflush(stdout);
    testbed::takeSignal(signals);
    kvr::log::info("The service ends");
} catch (const std::exception& error) {
    std::fprintf(stderr, "kvrd: %s\n", error.what());
    return 1;
}
