/*
 * Reads passwords and single keys with terminal modes switched off while the read lasts, and
 * answers small questions about address and path texts. TerminalWithout changes the terminal in
 * its constructor and puts the saved settings back in its destructor, so its scope decides how
 * long the change holds.
 */
#include "k3crypto/console.h"

#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <iostream>

#include "common/ipaddress.h"
#include "common/wipe.h"

namespace {

/// The terminal without some of its local modes.
class TerminalWithout {
public:
    explicit TerminalWithout(tcflag_t modes) {
        tcgetattr(STDIN_FILENO, &before);
        termios changed = before;
        changed.c_lflag &= ~modes;
        tcsetattr(STDIN_FILENO, TCSANOW, &changed);
    }
    TerminalWithout(const TerminalWithout&) = delete;
    ~TerminalWithout() { tcsetattr(STDIN_FILENO, TCSANOW, &before); }

    termios before{};
};

}  // namespace

bool get_passwd(std::string& password) {
    constexpr std::size_t limit = 63;
    password.clear();
    {
        TerminalWithout terminal(ECHO);
        terminal.before.c_lflag |= ECHO;  // also after a program that died in here
        std::getline(std::cin, password);
    }
    std::cout << '\n';
    if (password.size() > limit) {
        // Shortening the string would leave the tail in its buffer, so it is wiped first: of 70
        // characters, 63 stay and 7 are overwritten.
        kvr::wipe(&password[limit], password.size() - limit);
        password.resize(limit);
    }
    // A last line without a newline still counts, as getline fails when it extracts nothing, not
    // even a newline.
    return !std::cin.fail();
}

int _getch() {
    const TerminalWithout terminal(ICANON | ECHO);
    return std::getchar();
}

int string2ipaddr(const char* text, unsigned int* address, unsigned short* port) {
    return kvr::parseIpAddress(text, *address, port) ? 0 : -1;
}

bool IsFS(const std::string& path) {
    return std::ranges::none_of(std::array{"ruToken", "rutoken", "RUTOKEN"},
                                [&](const char* name) { return path.find(name) != path.npos; });
}
