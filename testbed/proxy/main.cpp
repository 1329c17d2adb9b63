// An HTTP proxy that opens tunnels, for tests and demonstrations.
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <stdexcept>
#include <string>
#include <thread>
#include <utility>

#include <boost/asio.hpp>

#include "testbed/proxy/ntlm.h"

namespace {

namespace asio = boost::asio;
using asio::ip::tcp;
using boost::system::error_code;

constexpr const char* help = R"(proxy [--port PORT] [--basic LOGIN:PASSWORD | --ntlm LOGIN:PASSWORD]

An HTTP proxy for tests and demonstrations. It listens on 127.0.0.1, prints the port, opens tunnels
for CONNECT requests and prints how it answered them. An NTLM login is `DOMAIN\name` or `name`.
SIGTERM ends it.
)";

struct Options {
    // 0 lets the system pick a free port, which main prints.
    std::uint16_t port = 0;
    std::string basic, ntlm;  // LOGIN:PASSWORD of the scheme in use
};

std::string base64(const std::string& bytes) {
    // Each 3 bytes, or what is left of them, become 4 characters, and OpenSSL adds a null. For 8
    // bytes that is 12 + 1 = 13, just what 8 / 3 * 4 + 5 gives. The resize then cuts the null off.
    std::string text(bytes.size() / 3 * 4 + 5, '\0');
    text.resize(EVP_EncodeBlock(reinterpret_cast<std::uint8_t*>(text.data()),
                                reinterpret_cast<const std::uint8_t*>(bytes.data()),
                                static_cast<int>(bytes.size())));
    return text;
}

std::string fromBase64(std::string text) {
    auto* const bytes = reinterpret_cast<std::uint8_t*>(text.data());
    // Decoding in place works because 4 characters shrink to 3 bytes. Padding is not taken off:
    // "QQ==" yields "A" and two zero bytes, so messages may have zeros at the end.
    const int length = EVP_DecodeBlock(bytes, bytes, static_cast<int>(text.size()));
    if (length < 0) throw std::invalid_argument("the client sent no Base64");
    text.resize(length);
    return text;
}

/// The text between two others, or nothing.
std::string between(const std::string& text, const std::string& before, const std::string& after) {
    const auto found = text.find(before);
    if (found == text.npos) return "";
    const auto begin = found + before.size();
    // When the closing text is missing, the length is huge and substr stops at the end, so the
    // rest is returned.
    return text.substr(begin, text.find(after, begin) - begin);
}

/// What the proxy wants from a client that has shown this, or nothing when the client may pass.
std::string demand(const Options& options, const std::string& shown, const std::string& challenge) {
    // Basic is looked at first, so it wins when both schemes are set.
    if (!options.basic.empty())
        return shown == "Basic " + base64(options.basic) ? "" : "Basic realm=\"test\"";
    if (options.ntlm.empty()) return "";
    // NTLM takes several requests: one without it is told the scheme, a request message gets the
    // challenge, and the answer is checked against that same challenge. A wrong answer starts
    // over.
    if (!shown.starts_with("NTLM ")) return "NTLM";
    const std::string message = fromBase64(shown.substr(5));
    if (ntlm::isRequest(message)) return "NTLM " + base64(ntlm::challengeMessage(challenge));
    // The first colon divides, so a password may contain colons but a login may not.
    const auto colon = options.ntlm.find(':');
    const bool authentic = ntlm::isAnswer(message) &&
                           ntlm::isAuthentic(message, challenge, options.ntlm.substr(0, colon),
                                             options.ntlm.substr(colon + 1));
    return authentic ? "" : "NTLM";
}

/// Copies one direction until either side ends it.
void relay(tcp::socket& from, tcp::socket& to) {
    char bytes[65536];
    error_code error;
    while (!error) {
        const auto length = from.read_some(asio::buffer(bytes), error);
        if (!error) asio::write(to, asio::buffer(bytes, length), error);
    }
    // Passes the end of the stream on, while the other direction may still flow. The error
    // argument keeps a socket that is already closed from throwing.
    to.shutdown(tcp::socket::shutdown_send, error);
}

// Handles one connection, in a thread of its own. A client that hangs up between requests also
// ends here as an exception, which must not leave the thread, or the whole program would end.
void serve(tcp::socket client, const Options& options) try {
    client.set_option(tcp::no_delay(true));
    // Both live as long as the connection: the challenge has to be the same when the answer to it
    // arrives in a later request.
    std::string challenge(8, '\0'), received;
    RAND_bytes(reinterpret_cast<std::uint8_t*>(challenge.data()), 8);
    for (;;) {
        // This may read beyond the blank line. The length covers only the request, and what
        // follows stays in the buffer for the next round or the tunnel.
        const auto length = asio::read_until(client, asio::dynamic_buffer(received), "\r\n\r\n");
        const std::string request = received.substr(0, length);
        received.erase(0, length);
        // "CONNECT example.org:443 HTTP/1.1" gives the host "example.org" and the port "443".
        const std::string host = between(request, "CONNECT ", ":");
        const std::string port = between(request, "CONNECT " + host + ":", " HTTP/1.");
        // Each header passed in has to bring its own line end, since only the blank line after
        // them is added here.
        const auto answer = [&](const std::string& status, const std::string& headers = "") {
            std::printf("%s:%s: %s\n", host.c_str(), port.c_str(), status.c_str());
            asio::write(client, asio::buffer("HTTP/1.1 " + status + "\r\n" + headers + "\r\n"));
        };

        const std::string shown = between(request, "\r\nProxy-Authorization: ", "\r\n");
        const std::string wanted = demand(options, shown, challenge);
        if (!wanted.empty()) {
            // The body comes by itself, as from a busy proxy.
            answer("407 Proxy Authentication Required",
                   "Proxy-Authenticate: " + wanted +
                       "\r\nProxy-Connection: keep-alive\r\nContent-Length: 13\r\n");
            // 13 is the announced Content-Length and leaves out the literal's null, which the
            // client would take for the start of the next answer.
            asio::write(client, asio::buffer("Who are you?\n", 13));
            continue;
        }

        asio::io_context context;
        tcp::socket gateway(context);
        error_code error;
        // A failed lookup gives an empty list, which connect reports as an error too, so one check
        // serves both.
        asio::connect(gateway, tcp::resolver(context).resolve(host, port, error), error);
        if (error) return answer("502 Bad Gateway", "Content-Length: 0\r\n");
        gateway.set_option(tcp::no_delay(true));
        answer("200 Connection established");
        // A client may send its first tunnel bytes along with the request. They have to go out
        // before the relay starts, to keep their order.
        asio::write(gateway, asio::buffer(received));
        // The thread is declared after the sockets and joins when it is destroyed, so both
        // directions finish before either socket goes.
        const std::jthread back([&] { relay(gateway, client); });
        return relay(client, gateway);
    }
} catch (const std::exception& end) {
    std::printf("%s\n", end.what());
}

Options readOptions(int argc, char** argv) {
    Options options;
    // Options come in pairs, and a missing value is empty. An unknown name prints the help and
    // exits with 1, --help with 0.
    for (int i = 1; i < argc; i += 2) {
        const std::string name = argv[i], value = i + 1 < argc ? argv[i + 1] : "";
        if (name == "--port")
            options.port = static_cast<std::uint16_t>(std::stoi(value));
        else if (name == "--basic")
            options.basic = value;
        else if (name == "--ntlm")
            options.ntlm = value;
        else
            std::exit(std::fputs(help, stdout) < 0 || name != "--help");
    }
    return options;
}

}  // namespace

int main(int argc, char** argv) try {
    const Options options = readOptions(argc, argv);
    // Lines have to leave at once even into a file or pipe, where whoever started the proxy waits
    // for the port.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    // _exit may be called in a signal handler and does not wait for open tunnels.
    std::signal(SIGTERM, [](int) { _exit(0); });
    asio::io_context context;
    // It listens from here on, so clients can connect as soon as they read the port.
    tcp::acceptor acceptor(context, {asio::ip::address_v4::loopback(), options.port});
    std::printf("listening on port %d\n", acceptor.local_endpoint().port());
    // The capture accepts in this thread, so a new one starts only once a client is there. The
    // options are shared by reference and outlive the loop.
    for (;;)
        std::thread([&options, client = acceptor.accept()]() mutable {
            serve(std::move(client), options);
        }).detach();
} catch (const std::exception& error) {
    std::fprintf(stderr, "proxy: %s\n", error.what());
    return 1;
}
