/*
 * Turns the command line into the Options that the gateway runs with. readOptions() builds a table
 * from option names to small functions, which fetch their values from the same CommandLine that
 * reads the table, so they must ask for them in the order in which the user writes them. The
 * helpers before it turn text into bytes or numbers and throw when they cannot. What depends on
 * the whole line, such as the needed options and the default network, is settled after it has been
 * read.
 */
#include "testbed/k3gateway/options.h"

#include <arpa/inet.h>
#include <iconv.h>

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <tuple>
#include <utility>

#include "common/keyfile.h"
#include "testbed/gateway/program.h"

namespace k3gateway {
namespace {

// Nothing ties this text to the table in readOptions(), so a new option or another default must be
// entered here by hand.
constexpr const char* help = R"(k3gateway --certificates FILE --key FILE [OPTION...]

A K3 gateway for tests and demonstrations, over TCP and UDP. It prints the port it listens on, then
what its clients do. SIGUSR2 asks all clients to leave. SIGUSR1 drops them: TCP connections are
closed, those over UDP forgotten. SIGTERM ends the program. `certificates/create FOLDER 2001` makes
what gateways and clients need; the key that all copies of the system share comes from the key file
(KVR_KEYS_FILE).

  --certificates FILE     its certificate and the issuers, a PKCS#7 bundle in DER
  --key FILE              its private key, PEM: GOST R 34.10-2001 or 34.10-2012 with 256 bits
  --address ADDRESS       IPv4 address to listen on (127.0.0.1)
  --port PORT             port to listen on (0: any free one)
  --client-address ADDRESS, --own-address ADDRESS
                          the ends of the tunnel (10.8.0.2, 10.8.0.1)
  --dns ADDRESS           a DNS server for clients, at most two (10.8.0.1 and 10.8.0.3); `--dns none`
                          for none
  --protected NETWORK/BITS, --unprotected NETWORK/BITS
                          what clients are told of networks; may be repeated (--protected 10.8.0.0/24)
  --filter MODE           what they may reach: 0 the protected networks, 1 all, 2 as the user likes (0)
  --requirements SOFTWARE:HARDWARE
                          what they are told to have, two numbers
  --echo SECONDS          time between echo requests (10; 0: none)
  --fragment BYTES        cuts the messages of the handshake into such pieces (1400)
  --tun NAME              exchanges packets with this TUN device, which `ip tuntap add` has made;
                          packets from the device go to the latest client
  --count-only            counts packets without decrypting them, so that only the client is measured
  --answers COUNT:BYTES   also answers each of them with 16 packets of so many bytes, until all are
                          sent. The first one has them encrypted, which takes a while. They are good
                          until an echo is sent, so use --echo 0

Without a device the gateway answers by itself: ICMP echo requests, and UDP packets with their own
content, save those for port 9, which are only counted.

Faults
  --silent-at STAGE       neither hears nor says anything from here on
  --close-at STAGE        ends the connection here; over UDP that is silence
  --lcp STAGE CODE        sends an LCP packet with this code: 5 asks the client to leave
  --frame STAGE HEX       sends this frame: 00 and a PPP frame, or 01 and an encrypted one
  --raw STAGE HEX         sends these bytes without the header that frames have over TCP
  --error STAGE TEXT      refuses with this text where `auth1`, `auth2` or `auth3` is due
  --wrong-value           sends a wrong validation value, then success all the same
  --flip TYPE             sends records of this type with another first byte
  --endless-naks          never agrees to a client's address
  --keyless COUNT         so many clients, the first ones, get no keys for their frames
  --lose N, --double N, --delay N
                          of the frames to a client, every Nth gets lost, comes twice, or comes after
                          the next one
  --lossy-from STAGE      where these three begin (lcp)

A STAGE is what the gateway is about to send: `lcp`, `identity`, `auth1`, `auth2`, `auth3`, `success`,
`ipcp` or `tunnel`. Faults with a stage happen once for each client.
)";

// The position in stageNames is taken as the value of the enum, so the two must have the same
// order. An unknown name throws.
Stage stage(const std::string& text) {
    const auto found = std::ranges::find(stageNames, text);
    if (found == std::end(stageNames)) throw std::invalid_argument("no stage is called " + text);
    return static_cast<Stage>(found - std::begin(stageNames));
}

/// 4 bytes.
std::string address(const std::string& text) {
    std::string bytes(4, '\0');
    if (inet_pton(AF_INET, text.c_str(), bytes.data()) != 1)
        throw std::invalid_argument(text + " is no IPv4 address");
    return bytes;
}

/// Address and mask.
std::string network(const std::string& text) {
    const auto slash = text.find('/');
    // Without a slash the mask covers a single host, and substr() below takes the whole text.
    const int bits = slash == text.npos ? 32 : std::stoi(text.substr(slash + 1));
    if (bits < 0 || bits > 32) throw std::invalid_argument(text + " is no network");
    const std::uint32_t mask = htonl(bits ? ~0u << (32 - bits) : 0);
    return address(text.substr(0, slash)) + std::string(reinterpret_cast<const char*>(&mask), 4);
}

std::pair<int, int> twoNumbers(const std::string& text) {
    const auto colon = text.find(':');
    // std::stoi() stops at the colon, so the first number needs no cutting: 16:1400 gives 16 and
    // 1400.
    return {std::stoi(text), std::stoi(text.substr(colon + 1))};
}

std::string cp1251(std::string text) {
    // CP1251 has one byte for each character and UTF-8 at least one, so the input's length is room
    // enough.
    std::string out(text.size(), '\0');
    char *from = text.data(), *to = out.data();
    std::size_t left = text.size(), room = out.size();
    const iconv_t converter = iconv_open("CP1251", "UTF-8");
    // Broken UTF-8 or a character that CP1251 lacks gives -1. The outcome is kept and judged only
    // after the converter is closed, so that the exception does not leak it.
    const bool done = iconv(converter, &from, &left, &to, &room) != static_cast<std::size_t>(-1);
    iconv_close(converter);
    if (!done) throw std::invalid_argument("CP1251 has no such text");
    // `room` is what iconv() left unused: six Cyrillic letters take 12 bytes in and 6 out, so the
    // last 6 are cut off.
    out.resize(out.size() - room);
    return out;
}

}  // namespace

Options readOptions(int argc, char** argv) {
    Options o;
    testbed::CommandLine line(argc, argv);
    const auto value = [&] { return line.value(); };
    const auto number = [&] { return std::stoi(value()); };
    // The first --dns drops the servers set by default, later ones add to the list. `none` adds
    // nothing, so alone it leaves the list empty. `first` must change between calls, hence
    // mutable.
    const auto dns = [&, first = true]() mutable {
        if (std::exchange(first, false)) o.dns.clear();
        if (const std::string server = value(); server != "none") o.dns.push_back(address(server));
    };
    // For faults that take a stage and a second value, which `read` converts. The stage is fetched
    // in a statement of its own, because the order in which a call evaluates its arguments is not
    // fixed.
    const auto at = [&](auto& faults, const auto& read) {
        const Stage where = stage(value());
        faults.emplace(where, read(value()));
    };
    // The functions refer to `o` and `line`, so the table must not outlive this call. Networks are
    // appended, 8 bytes for each use, while plain settings are overwritten. --echo takes
    // fractions: 0.5 becomes 500 ms.
    const testbed::CommandLine::Options options = {
        {"--certificates", [&] { o.certificates = testbed::readFile(value()); }},
        {"--key", [&] { o.key = value(); }},
        {"--address", [&] { o.address = value(); }},
        {"--port", [&] { o.port = static_cast<std::uint16_t>(number()); }},
        {"--client-address", [&] { o.clientAddress = address(value()); }},
        {"--own-address", [&] { o.ownAddress = address(value()); }},
        {"--dns", dns},
        {"--protected", [&] { o.protectedNetworks += network(value()); }},
        {"--unprotected", [&] { o.filterNetworks += network(value()); }},
        {"--filter", [&] { o.filterMode = static_cast<char>(number()); }},
        {"--requirements",
         [&] {
             // Each number becomes a single byte, the form in which the handshake sends them.
             const auto [software, hardware] = twoNumbers(value());
             o.requirements = {static_cast<char>(software), static_cast<char>(hardware)};
         }},
        {"--echo",
         [&] { o.echo = std::chrono::milliseconds(std::lround(std::stod(value()) * 1000)); }},
        {"--fragment", [&] { o.fragment = std::stoul(value()); }},
        {"--tun", [&] { o.tun = testbed::openTun(value()); }},
        {"--count-only", [&] { o.countOnly = true; }},
        {"--answers", [&] { std::tie(o.answers, o.answerLength) = twoNumbers(value()); }},
        {"--silent-at", [&] { o.silentAt = stage(value()); }},
        {"--close-at", [&] { o.closeAt = stage(value()); }},
        {"--lcp", [&] { at(o.lcpCodes, [](const std::string& code) { return std::stoi(code); }); }},
        {"--frame", [&] { at(o.frames, testbed::fromHex); }},
        {"--raw", [&] { at(o.raw, testbed::fromHex); }},
        {"--error", [&] { at(o.errors, cp1251); }},
        {"--wrong-value", [&] { o.wrongValue = true; }},
        {"--flip", [&] { o.flipped = number(); }},
        {"--endless-naks", [&] { o.endlessNaks = true; }},
        {"--keyless", [&] { o.keylessClients = number(); }},
        {"--lose", [&] { o.lost = number(); }},
        {"--double", [&] { o.doubled = number(); }},
        {"--delay", [&] { o.late = number(); }},
        {"--lossy-from", [&] { o.lossyFrom = stage(value()); }},
    };
    line.read(help, options);
    if (o.certificates.empty() || o.key.empty())
        throw std::invalid_argument("--certificates and --key are needed, see --help");
    // Set here and not as a starting value, because --protected appends and the default would stay
    // in front of what the user gave.
    if (o.protectedNetworks.empty()) o.protectedNetworks = network("10.8.0.0/24");
    // Read last, so that a mistake on the command line is reported before any trouble with the key
    // file.
    const auto mixKey = kvr::keyfile::bytes<32>("mix_key");
    o.mixKey.assign(mixKey.begin(), mixKey.end());
    return o;
}

}  // namespace k3gateway
