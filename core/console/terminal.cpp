#include "core/console/terminal.h"

#include <poll.h>
#include <termios.h>
#include <unistd.h>

#include <cerrno>
#include <iostream>

#include "common/wipe.h"

volatile std::sig_atomic_t input_interruptor = 0;

namespace kvr::terminal {
namespace {

/// The next byte of the input; nothing when there is none any more, or the process is to stop.
std::optional<char> nextByte() {
    while (input_interruptor <= 0) {
        // The signal may go to another thread, so this one looks now and then.
        constexpr int milliseconds = 100;
        pollfd input{STDIN_FILENO, POLLIN, 0};
        const int ready = poll(&input, 1, milliseconds);
        if (ready == 0) continue;
        char byte;
        const ssize_t count = ready > 0 ? read(STDIN_FILENO, &byte, 1) : -1;
        if (count == 1) return byte;
        if (count == 0 || errno != EINTR) return {};
    }
    return {};
}

/// The terminal without its echo, and as it was again afterwards. Prompts are flushed meanwhile: no
/// user is too fast.
///
/// A signal that ended the process meanwhile would leave it so. Ctrl+C therefore arrives as a key,
/// and becomes the signal that it stands for once the terminal is restored.
class Quiet {
public:
    /// `habits`: what else the terminal does without.
    explicit Quiet(tcflag_t habits = 0) : isTerminal_(tcgetattr(STDIN_FILENO, &before_) == 0) {
        if (!isTerminal_) return;
        termios now = before_;
        now.c_lflag &= ~(ECHO | ISIG | habits);
        now.c_cc[VEOL] = before_.c_cc[VINTR];  // a line ends there, too
        tcsetattr(STDIN_FILENO, TCSANOW, &now);
        before_.c_lflag |= ECHO;  // a killed program may have left it off
    }
    Quiet(const Quiet&) = delete;
    Quiet& operator=(const Quiet&) = delete;
    ~Quiet() {
        if (isTerminal_) tcsetattr(STDIN_FILENO, TCSANOW, &before_);
        if (interrupted_) std::raise(SIGINT);
    }

    std::optional<char> next() {
        std::optional<char> byte = nextByte();
        // Nobody means these two to be part of a secret.
        while (byte && (is(*byte, VSUSP) || is(*byte, VQUIT))) byte = nextByte();
        interrupted_ = byte && is(*byte, VINTR);
        return interrupted_ ? std::nullopt : byte;
    }
    /// Whether this is the key for one of the terminal's own functions.
    bool is(char byte, int function) const {
        return isTerminal_ && static_cast<cc_t>(byte) == before_.c_cc[function];
    }

private:
    termios before_ = {};
    bool isTerminal_;
    bool interrupted_ = false;
};

template <typename Next>
bool readLine(std::string& line, Next next) {
    std::cout.flush();
    wipe(line);
    while (const std::optional<char> byte = next()) {
        if (*byte == '\n') return true;
        line += *byte;
    }
    wipe(line);
    return false;
}

}  // namespace

bool readLine(std::string& line) {
    return readLine(line, nextByte);
}

bool readHiddenLine(std::string& line) {
    wipe(line);
    line.reserve(4096);  // a terminal's longest line: growing would leave copies behind
    Quiet terminal;
    return readLine(line, [&] { return terminal.next(); });
}

std::optional<char> readKey() {
    Quiet terminal(ICANON);
    std::cout.flush();
    for (;;) {
        const std::optional<char> key = terminal.next();
        if (!key || terminal.is(*key, VEOF)) return {};
        // Of a letter in several bytes the first one tells enough.
        if ((*key & 0xC0) != 0x80) return key;
    }
}

}  // namespace kvr::terminal
