/*
 * Turns the command line into Options. A table gives each option a small action, which takes its
 * value from the shared CommandLine and writes it to the result; files are read right then. What
 * concerns several options together is checked once all are read. Errors are thrown for the caller
 * to print.
 */
#include "testbed/k4client/options.h"

#include <sstream>
#include <stdexcept>
#include <tuple>
#include <utility>

#include "k4proto/import/profile.h"
#include "testbed/gateway/program.h"

namespace k4client {
namespace {

// Written by hand, apart from the table in readOptions: a new option has to be added to both.
constexpr const char* help =
    R"(k4client --gateway HOST:PORT --authorities FILE (--user ... | --certificate ...) [OPTION...]

Runs one session with a K4 gateway by hand. It prints what the session reports, and makes a TUN
device for it, which needs root. SIGINT ends the session.

  --gateway HOST:PORT
  --authorities FILE     whom the gateway's certificate must lead to, a PKCS #7 bundle
  --user LOGIN:PASSWORD[:ONE-TIME-PASSWORD]
  --certificate FILE     the user's certificate, DER
  --key FILE:PASSWORD    its private key: a key container, or a key file of `profiles`
  --proxy HOST:PORT      an HTTP proxy on the way
  --basic LOGIN:PASSWORD, --ntlm LOGIN:PASSWORD
                         how it lets the user pass
  --reconnect COUNT      so many more attempts when the connection fails (0)
  --tun NAME             name of the device (kvr0)
  --log                  prints the library's log, too
)";

Bytes read(const std::string& file) {
    const std::string bytes = testbed::readFile(file);
    return {bytes.begin(), bytes.end()};
}

/// The key container in a file, or a new one for the key in it.
Bytes readKey(const std::string& file, const std::string& password) {
    const Bytes bytes = read(file);
    const k4proto::profile::Bytes key(bytes.begin(), bytes.end());
    // What isn't recognized as a key goes back as it is and counts as a container; it isn't
    // examined further here.
    if (!k4proto::profile::validateTopSecretKey(key)) return bytes;
    k4proto::profile::ProfileAdaptParams<char> imported;
    // The password has to open the key here, and readOptions also keeps it as keyPassword, to go
    // with the container.
    if (convertTopSecretKeyPkcs15(key, K4SecContainer(password), {}, imported) !=
        k4proto::profile::success)
        throw std::runtime_error("the key does not open");
    return imported.keyContainer;
}

}  // namespace

Options readOptions(int argc, char** argv) {
    Options o;
    testbed::CommandLine line(argc, argv);
    const auto value = [&] { return line.value(); };
    // Both kinds of login fill the same fields, so the last one given counts. They don't turn the
    // proxy on: only --proxy sets useProxy.
    const auto proxyLogin = [&](k4proto::AuthType type) {
        o.params.authType = type;
        std::tie(o.params.proxyLogin, o.params.proxyPassword) = line.halves();
    };
    // The actions refer to o and line, so they have to run before this function returns. std::stoi
    // throws when --reconnect isn't followed by a number.
    const testbed::CommandLine::Options options = {
        {"--gateway", [&] { std::tie(o.params.serverIp, o.params.serverPort) = line.endpoint(); }},
        {"--authorities", [&] { o.authorities = read(value()); }},
        {"--user",
         [&] {
             // Only the first two colons separate: "a:b:c:d" gives the login a, the password b and
             // the one-time password c:d. So neither login nor password can contain a colon, and
             // parts after the login may be left out.
             std::istringstream parts(value());
             std::getline(parts, o.login, ':');
             std::getline(parts, o.password, ':');
             std::getline(parts, o.oneTimePassword);
         }},
        {"--certificate", [&] { o.certificate = read(value()); }},
        {"--key",
         [&] {
             const auto [file, password] = line.halves();
             o.keyPassword = password;
             o.keyContainer = readKey(file, password);
         }},
        {"--proxy",
         [&] {
             o.params.useProxy = true;
             std::tie(o.params.proxyIp, o.params.proxyPort) = line.endpoint();
         }},
        {"--basic", [&] { proxyLogin(k4proto::BasicAuth); }},
        {"--ntlm", [&] { proxyLogin(k4proto::NTLMAuth); }},
        {"--reconnect", [&] { o.params.reconnectCount = std::stoi(value()); }},
        {"--tun", [&] { o.tun = value(); }},
        {"--log", [&] { o.log = true; }},
    };
    line.read(help, options);
    // The two are equal when both kinds of credentials are given or neither is. With a login and a
    // certificate, false == false is true, and it throws.
    if (o.params.serverIp.empty() || o.authorities.empty() ||
        o.login.empty() == o.certificate.empty())
        throw std::invalid_argument(
            "--gateway, --authorities and one kind of credentials are needed, see --help");
    return o;
}

}  // namespace k4client
