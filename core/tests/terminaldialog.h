// A program on a terminal of its own, and the user in front of it.
#pragma once

#include <gtest/gtest.h>
#include <poll.h>
#include <pty.h>
#include <sys/wait.h>
#include <termios.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <optional>
#include <stdexcept>
#include <string>

#include "core/console/terminal.h"

class TerminalDialog {
public:
    using Clock = std::chrono::steady_clock;

    /// Runs the program in a process of its own, in which Ctrl+C sets input_interruptor.
    template <typename Program>
    explicit TerminalDialog(Program program) {
        process_ = forkpty(&terminal_, nullptr, nullptr, nullptr);
        if (process_) return;
        std::signal(SIGINT, [](int) { input_interruptor = 1; });
        _exit(program());
    }
    TerminalDialog(const TerminalDialog&) = delete;
    TerminalDialog& operator=(const TerminalDialog&) = delete;
    ~TerminalDialog() {
        if (process_ > 0) {
            kill(process_, SIGKILL);
            waitpid(process_, nullptr, 0);
        }
        close(terminal_);
    }

    /// Waits until the program has written the text, and returns what it wrote up to there.
    std::string expect(const std::string& text) {
        const auto deadline = Clock::now() + std::chrono::seconds(10);
        std::size_t end;
        while ((end = screen_.find(text)) == screen_.npos) {
            if (!read(deadline)) throw std::runtime_error("no \"" + text + "\" in: " + screen_);
        }
        const std::string seen = screen_.substr(0, end + text.size());
        screen_.erase(0, seen.size());
        return seen;
    }

    void type(const std::string& keys) {
        EXPECT_EQ(write(terminal_, keys.data(), keys.size()), static_cast<ssize_t>(keys.size()));
    }
    /// Answers a question.
    void answer(const std::string& question, const std::string& line) {
        expect(question);
        type(line + "\n");
    }

    bool echoes() const {
        termios mode;
        return tcgetattr(terminal_, &mode) == 0 && (mode.c_lflag & ECHO);
    }

    /// What the program returned, as a byte; nothing when it is still running after the time.
    std::optional<int> result(std::chrono::milliseconds time = std::chrono::seconds(1)) {
        const auto deadline = Clock::now() + time;
        int status;
        while (waitpid(process_, &status, WNOHANG) != process_) {
            if (Clock::now() > deadline) return {};
            read(std::min(deadline, Clock::now() + std::chrono::milliseconds(5)));
        }
        while (read(Clock::now() + std::chrono::milliseconds(1)))
            ;
        process_ = 0;
        EXPECT_TRUE(WIFEXITED(status)) << "ended by signal " << WTERMSIG(status);
        return WEXITSTATUS(status);
    }
    /// What was written since the last text that was waited for.
    const std::string& screen() const { return screen_; }

private:
    bool read(Clock::time_point deadline) {
        using std::chrono::milliseconds;
        const auto left = std::chrono::ceil<milliseconds>(deadline - Clock::now()).count();
        pollfd output{terminal_, POLLIN, 0};
        char block[4096];
        if (left <= 0 || poll(&output, 1, static_cast<int>(left)) != 1) return false;
        const ssize_t count =
            ::read(terminal_, block, sizeof block);  // fails when the program ends
        if (count <= 0) return false;
        screen_.append(block, static_cast<std::size_t>(count));
        return true;
    }

    pid_t process_;
    int terminal_ = -1;
    std::string screen_;
};

/// What a collection of entropy shows before it waits for a key.
struct EntropyPrompt {
    explicit EntropyPrompt(TerminalDialog& dialog) {
        const std::string before = dialog.expect("Random number generator ");
        ready = dialog.expect("r") != "r";  // "is ready", and not "readiness"
        if (ready) return;
        EXPECT_NE(before.find("\x1b[2KRandom"), before.npos) << "over the remains of a longer line";
        dialog.expect("eadiness - \x1b[32m");
        percent = std::stoi("0" + dialog.expect("%\x1b[39m\r\n"));
        dialog.expect("Enter the symbol '");
        symbol = dialog.expect("'\r\n\x1b[2K").substr(0, 1);
    }
    bool ready;
    int percent = 100;
    std::string symbol;
};

/// Types the symbols asked for until there is enough entropy. Answers how many that took.
inline int typeSymbols(TerminalDialog& dialog) {
    int keys = 0;
    for (EntropyPrompt prompt(dialog); !prompt.ready; prompt = EntropyPrompt(dialog)) {
        dialog.type(prompt.symbol);
        ++keys;
    }
    return keys;
}
