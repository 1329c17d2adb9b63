#include "k3crypto/console.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <termios.h>
#include <unistd.h>

#include <string_view>

namespace {

/// A terminal on the standard input, and a hand on its keyboard.
class Terminal {
public:
    Terminal() : keyboard_(posix_openpt(O_RDWR | O_NOCTTY)) {
        grantpt(keyboard_);
        unlockpt(keyboard_);
        const int terminal = open(ptsname(keyboard_), O_RDWR | O_NOCTTY);
        EXPECT_EQ(dup2(terminal, STDIN_FILENO), STDIN_FILENO);
        close(terminal);
    }
    ~Terminal() { close(keyboard_); }

    void type(std::string_view text) const {
        EXPECT_EQ(write(keyboard_, text.data(), text.size()), static_cast<ssize_t>(text.size()));
    }
    static tcflag_t modes() {
        termios attributes{};
        EXPECT_EQ(tcgetattr(STDIN_FILENO, &attributes), 0);
        return attributes.c_lflag;
    }

private:
    int keyboard_;
};

TEST(Console, ReadsPasswordsAndKeys) {
    const Terminal terminal;
    const tcflag_t before = Terminal::modes();
    std::string password = "old";
    terminal.type(std::string(100, 'x') + "\nnext\n");
    EXPECT_TRUE(get_passwd(password));
    EXPECT_EQ(password, std::string(63, 'x'));
    EXPECT_TRUE(get_passwd(password));
    EXPECT_EQ(password, "next");

    terminal.type("k\n");
    EXPECT_EQ(_getch(), 'k');
    EXPECT_EQ(Terminal::modes(), before);

    EXPECT_TRUE(get_passwd(password));  // an empty one: the rest of that line
    terminal.type("\4");                // Ctrl+D
    EXPECT_FALSE(get_passwd(password));
    EXPECT_EQ(password, "");
}

TEST(Console, TellsAddressesAndPaths) {
    unsigned int address = 7;
    unsigned short port = 7;
    EXPECT_EQ(string2ipaddr("10.0.0.1:8080", &address, &port), 0);
    EXPECT_EQ(address, 0x0A000001);
    EXPECT_EQ(port, 8080);
    EXPECT_EQ(string2ipaddr("1.2.x.4", &address, nullptr), -1);

    EXPECT_TRUE(IsFS("/media/disk"));
    EXPECT_TRUE(IsFS("/media/RuToken"));
    EXPECT_FALSE(IsFS("reader rutoken 00"));
}

}  // namespace
