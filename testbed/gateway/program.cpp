/*
 * Parses command lines and wraps the system calls for signals, sockets and TUN devices, turning
 * most failures into exceptions. The parser is a cursor over the arguments: read() takes an
 * option's name and runs its action, and the action moves the same cursor on by asking for values.
 * The descriptors returned here belong to the caller, who has to close them.
 */
#include "testbed/gateway/program.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <linux/if_tun.h>
#include <net/if.h>
#include <netinet/in.h>
#include <openssl/crypto.h>
#include <sys/ioctl.h>
#include <sys/signalfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <stdexcept>

namespace testbed {

void CommandLine::read(const char* help, const Options& options) {
    while (next_ < count_) {
        const std::string name = arguments_[next_++];
        // The comparison is the exit status: 0 when the help was written, 1 when that failed.
        if (name == "--help") std::exit(std::fputs(help, stdout) < 0);
        try {
            // An unknown name makes at() throw, so it ends in the same message as a missing or
            // malformed value.
            options.at(name)();
        } catch (const std::exception& error) {
            throw std::invalid_argument("wrong option " + name + " (" + error.what() +
                                        "), see --help");
        }
    }
}

std::string CommandLine::value() {
    if (next_ == count_) throw std::invalid_argument("value missing");
    return arguments_[next_++];
}

std::vector<std::string> CommandLine::rest() {
    // Moving the cursor to the end also ends the loop in read().
    return {arguments_ + std::exchange(next_, count_), arguments_ + count_};
}

std::pair<std::string, std::string> CommandLine::halves() {
    const std::string text = value();
    // The last colon counts, so the first half may contain others: "a:b:80" gives "a:b" and "80".
    const auto colon = text.rfind(':');
    if (colon == text.npos) throw std::invalid_argument("no colon");
    return {text.substr(0, colon), text.substr(colon + 1)};
}

std::pair<std::string, int> CommandLine::endpoint() {
    const auto [host, port] = halves();
    return {host, std::stoi(port)};
}

std::string readFile(const std::string& path) {
    std::ifstream in(path, std::ios::binary);
    if (!in) throw std::runtime_error("no file " + path);
    return {std::istreambuf_iterator<char>(in), {}};
}

std::string fromHex(const std::string& text) {
    std::string bytes(text.size() / 2, '\0');
    std::size_t length;
    if (!OPENSSL_hexstr2buf_ex(reinterpret_cast<unsigned char*>(bytes.data()), bytes.size(),
                               &length, text.c_str(), '\0'))
        throw std::invalid_argument("not hexadecimal");
    return bytes;
}

int openSignals(std::initializer_list<int> signals) {
    // Writing to a connection that the peer has closed then fails with EPIPE instead of ending the
    // program.
    std::signal(SIGPIPE, SIG_IGN);
    sigset_t set;
    sigemptyset(&set);
    for (const int signal : signals) sigaddset(&set, signal);
    // Unless they are blocked, the signals would still have their usual effect and not wait in the
    // descriptor. Threads started later inherit this mask.
    sigprocmask(SIG_BLOCK, &set, nullptr);
    return checked(signalfd(-1, &set, SFD_CLOEXEC), "signals");
}

int takeSignal(int signals) {
    signalfd_siginfo signal;
    checked(::read(signals, &signal, sizeof signal), "signals");
    return static_cast<int>(signal.ssi_signo);
}

int openSocket(int type, const std::string& address, std::uint16_t port) {
    const int result = checked(socket(AF_INET, type | SOCK_CLOEXEC, 0), "socket");
    const int yes = 1;  // for UDP it would mean that two may share a port
    if (type == SOCK_STREAM) setsockopt(result, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    sockaddr_in at{};
    at.sin_family = AF_INET;
    at.sin_port = htons(port);
    if (!inet_aton(address.c_str(), &at.sin_addr))
        throw std::invalid_argument(address + " is no IPv4 address");
    checked(bind(result, reinterpret_cast<sockaddr*>(&at), sizeof at), "address");
    return result;
}

std::uint16_t portOf(int socket) {
    sockaddr_in address{};
    socklen_t length = sizeof address;
    getsockname(socket, reinterpret_cast<sockaddr*>(&address), &length);
    return ntohs(address.sin_port);
}

int openTun(const std::string& name) {
    const int device = open("/dev/net/tun", O_RDWR | O_NONBLOCK | O_CLOEXEC);
    ifreq request{};
    // Without IFF_NO_PI each packet would have 4 more bytes in front.
    request.ifr_flags = IFF_TUN | IFF_NO_PI;
    // The request is zeroed and its last byte stays untouched, so the name is terminated even when
    // it is cut.
    name.copy(request.ifr_name, IFNAMSIZ - 1);
    if (ioctl(device, TUNSETIFF, &request) < 0)
        throw std::system_error(errno, std::generic_category(), name);
    return device;
}

}  // namespace testbed
