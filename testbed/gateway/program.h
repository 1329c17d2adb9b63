// What the gateways have in common as programs.
#pragma once

#include <cerrno>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <map>
#include <string>
#include <system_error>
#include <utility>
#include <vector>

namespace testbed {

/// The result of a call of the system. Throws when that failed.
template <class Result>
Result checked(Result result, const char* what) {
    if (result < 0) throw std::system_error(errno, std::generic_category(), what);
    return result;
}

/// The options of a command line. Each has a name and says what it does, which may be to take
/// values.
class CommandLine {
public:
    using Options = std::map<std::string, std::function<void()>>;

    CommandLine(int count, char** arguments) : count_(count), arguments_(arguments) {}
    /// Prints `help` and ends the program when asked to. Throws when something is wrong.
    void read(const char* help, const Options& options);
    /// What stands next.
    std::string value();
    /// Everything that stands next.
    std::vector<std::string> rest();
    /// The next one in two parts, before and after its last colon.
    std::pair<std::string, std::string> halves();
    /// HOST:PORT.
    std::pair<std::string, int> endpoint();

private:
    const int count_;
    char** const arguments_;
    int next_ = 1;
};

std::string readFile(const std::string& path);

/// The bytes of a text in hexadecimal.
std::string fromHex(const std::string& text);

/// A descriptor from which these signals are read, so that no handler interrupts anything.
int openSignals(std::initializer_list<int> signals);
/// The signal that has come.
int takeSignal(int signals);

/// A socket at an IPv4 address and a port; 0 takes any free one.
int openSocket(int type, const std::string& address, std::uint16_t port);
std::uint16_t portOf(int socket);

/// A TUN device that exists, without waiting.
int openTun(const std::string& name);

}  // namespace testbed
