#include "testbed/k4gateway/options.h"

#include <cmath>
#include <map>
#include <sstream>
#include <stdexcept>

#include "testbed/gateway/program.h"

namespace k4gateway {
namespace {

constexpr const char* help = R"(k4gateway --certificate FILE --key FILE [OPTION...]

A K4 gateway for tests and demonstrations. It prints the port it listens on, then what its clients
do. SIGUSR1 closes all connections, SIGTERM ends the program.

  --certificate FILE     its certificate and the issuers, PEM
  --key FILE             its private key, PEM
  --clients FILE         authorities of client certificates, PEM; such clients need no login
  --user LOGIN:PASSWORD[:ONE-TIME-PASSWORD]
                         lets this user in; may be repeated
  --address ADDRESS      IPv4 address to listen on (127.0.0.1)
  --port PORT            port to listen on (0: any free one)
  --configuration JSON   the network configuration that clients get
  --ping SECONDS         time between pings (10; 0: none)
  --tun NAME             exchanges packets with this TUN device, which `ip tuntap add` has made;
                         packets from the device go to the latest client
  --suite NAME           speaks TLS with this suite only, GOST2012-MAGMA-MAGMAOMAC for instance
  --own-ciphers          encrypts with the project's own ciphers, not those of OpenSSL's GOST engine
  --answers COUNT        sends each of its answers so many times (1): a download out of few packets

Without a device the gateway answers by itself: ICMP echo requests, and UDP packets with their own
content, save those for port 9, which are only counted. A frame that holds no IPv4 packet comes back
as it is.

Faults
  --forged               shows a copy of its certificate that has another key and signed itself
  --odd-writes           cuts everything that it sends at random places
  --together             sends the answer to the request and the configuration in one record
  --slow-reading         reads ten records a second
  --raw HEX              sends these bytes after the configuration: 8300 is a frame of unknown type
  --silent-at STAGE      neither reads nor sends from here on
  --close-at STAGE       closes the connection here
  --no-notice            closes connections without saying so in TLS

A STAGE is `handshake`, `request` (before it is answered), `configuration` (before it is sent) or
`tunnel`.
)";

Stage stage(const std::string& name) {
    static const std::map<std::string, Stage> stages = {{"handshake", Stage::handshake},
                                                        {"request", Stage::request},
                                                        {"configuration", Stage::configuration},
                                                        {"tunnel", Stage::tunnel}};
    return stages.at(name);
}

User user(const std::string& text) {
    User user;
    std::istringstream parts(text);
    std::getline(parts, user.login, ':');
    std::getline(parts, user.password, ':');
    std::getline(parts, user.oneTimePassword);
    return user;
}

}  // namespace

Options readOptions(int argc, char** argv) {
    Options o;
    testbed::CommandLine line(argc, argv);
    const auto value = [&] { return line.value(); };
    const testbed::CommandLine::Options options = {
        {"--certificate", [&] { o.certificate = value(); }},
        {"--key", [&] { o.key = value(); }},
        {"--clients", [&] { o.clients = value(); }},
        {"--user", [&] { o.users.push_back(user(value())); }},
        {"--address", [&] { o.address = value(); }},
        {"--port", [&] { o.port = static_cast<std::uint16_t>(std::stoi(value())); }},
        {"--configuration", [&] { o.configuration = value(); }},
        {"--ping",
         [&] { o.ping = std::chrono::milliseconds(std::lround(std::stod(value()) * 1000)); }},
        {"--tun", [&] { o.tun = testbed::openTun(value()); }},
        {"--suite", [&] { o.suite = value(); }},
        {"--own-ciphers", [&] { o.ownCiphers = true; }},
        {"--answers", [&] { o.answers = std::stoi(value()); }},
        {"--forged", [&] { o.forged = true; }},
        {"--odd-writes", [&] { o.oddWrites = true; }},
        {"--together", [&] { o.together = true; }},
        {"--slow-reading", [&] { o.slowReading = true; }},
        {"--raw", [&] { o.raw = testbed::fromHex(value()); }},
        {"--silent-at", [&] { o.silentAt = stage(value()); }},
        {"--close-at", [&] { o.closeAt = stage(value()); }},
        {"--no-notice", [&] { o.notice = false; }},
    };
    line.read(help, options);
    if (o.certificate.empty() || o.key.empty())
        throw std::invalid_argument("--certificate and --key are needed, see --help");
    return o;
}

}  // namespace k4gateway
