/*
 * Turns the command line into Options by means of a table that maps each option's name to an
 * action. CommandLine::read() runs the actions in the order of the arguments, so a repeated option
 * overwrites what it set before. Whether the required ones were given is checked only after that.
 */
#include "testbed/k3client/options.h"

#include <stdexcept>
#include <tuple>

#include "testbed/gateway/program.h"

namespace k3client {
namespace {

// The defaults named here, 0 and kvr0, repeat those in Options and have to change along with them.
constexpr const char* help =
    R"(k3client --gateway HOST:PORT --certificate FILE --key FILE:PASSWORD --authorities FILE [OPTION...]

Runs one connection to a K3 gateway by hand. It prints what the client reports, and makes a TUN
device for it, which needs root. SIGINT ends the connection.

  --gateway HOST:PORT
  --certificate FILE     the user's certificate, DER with a GOST R 34.10-2001 key
  --key FILE:PASSWORD    its private key, a key file of `profiles`
  --authorities FILE     whom the gateway's certificate must lead to, a PKCS #7 bundle
  --tcp                  over TCP in place of UDP
  --proxy HOST:PORT      through an HTTP proxy, over TCP
  --basic LOGIN:PASSWORD, --ntlm DOMAIN\LOGIN:PASSWORD
                         how it lets the user pass
  --reconnect COUNT      so many more attempts in a row when the connection fails (0)
  --tun NAME             name of the device (kvr0)
  --log                  prints the library's log, too
)";

}  // namespace

Options readOptions(int argc, char** argv) {
    Options o;
    o.params.protoVersion = K3Proto::ProtoVersion::Gost2001;
    testbed::CommandLine line(argc, argv);
    auto& proxy = o.params.proxyParams;
    // Splits at the last colon, so a login may contain colons but a password may not: "a:b:c" is
    // the user "a:b" with the password "c". The same holds for --key.
    const auto proxyLogin = [&](K3Proto::ProxyAuth kind) {
        proxy.auth = kind;
        std::tie(proxy.user, proxy.password) = line.halves();
    };
    // The actions hold references to `o`, `proxy` and `line`, so they may run only while this
    // function does.
    const testbed::CommandLine::Options options = {
        {"--gateway",
         [&] { std::tie(o.params.serverAddress, o.params.serverPort) = line.endpoint(); }},
        {"--certificate", [&] { o.certificate = testbed::readFile(line.value()); }},
        {"--key", [&] { std::tie(o.keyFile, o.password) = line.halves(); }},
        {"--authorities", [&] { o.authorities = testbed::readFile(line.value()); }},
        {"--tcp", [&] { o.params.transport = K3Proto::Transport::Tcp; }},
        {"--proxy",
         [&] {
             o.params.useProxy = true;
             std::tie(proxy.address, proxy.port) = line.endpoint();
         }},
        {"--basic", [&] { proxyLogin(K3Proto::ProxyAuth::Basic); }},
        {"--ntlm", [&] { proxyLogin(K3Proto::ProxyAuth::NTLM); }},
        {"--reconnect", [&] { o.reconnects = std::stoi(line.value()); }},
        {"--tun", [&] { o.tun = line.value(); }},
        {"--log", [&] { o.log = true; }},
    };
    line.read(help, options);
    // The certificate and the authorities are file contents by now, so an empty file counts as a
    // missing option. Of the key only the path is known; it is opened later.
    if (o.params.serverAddress.empty() || o.certificate.empty() || o.keyFile.empty() ||
        o.authorities.empty())
        throw std::invalid_argument(
            "--gateway, --certificate, --key and --authorities are needed, see --help");
    return o;
}

}  // namespace k3client
