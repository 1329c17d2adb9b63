#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

#include "core/console/questions.h"
#include "core/console/terminal.h"
#include "core/messages/codes.h"
#include "core/tests/terminaldialog.h"

using testing::HasSubstr;
using testing::Not;

namespace {

constexpr const char* ctrlC = "\x03";
constexpr const char* ctrlD = "\x04";

/// A question, and whether it ended without an answer.
struct Question {
    const char* prompt;
    std::function<bool()> unanswered;
};

const Question questions[] = {
    {"Enter a PIN",
     [] {
         std::string pin;
         getPin(pin);
         return pin.empty();
     }},
    {"Name: ",
     [] {
         std::string answer;
         return !Input("Name", answer, true, 64) && answer.empty();
     }},
    {"Sure? y (default) / n: ",
     [] { return askYesNoCli("Sure?", false, true) == kvr::result::terminatedByUser; }},
    {"key",
     [] {
         std::cout << "key\n";
         return !kvr::terminal::readKey();
     }},
};

TEST(Console, QuestionsEndAtCtrlCAndAtTheEndOfInput) {
    for (const Question& question : questions) {
        for (const char* end : {ctrlC, ctrlD}) {
            SCOPED_TRACE(std::string(question.prompt) + (end == ctrlC ? " Ctrl+C" : " Ctrl+D"));
            TerminalDialog dialog(question.unanswered);
            dialog.expect(question.prompt);
            dialog.type(end);
            EXPECT_EQ(dialog.result(), 1);
            EXPECT_TRUE(dialog.echoes());
        }
    }
}

// A program without a handler dies of Ctrl+C, but not before its terminal is in order.
TEST(Console, ASignalFindsTheTerminalRestored) {
    TerminalDialog dialog([] {
        std::signal(SIGINT, [](int) {
            termios mode;
            tcgetattr(STDIN_FILENO, &mode);
            _exit(mode.c_lflag & ECHO ? 5 : 6);
        });
        std::string pin;
        getPin(pin);
        return 0;
    });
    dialog.expect("Enter a PIN");
    EXPECT_FALSE(dialog.echoes());
    dialog.type(std::string("12") + ctrlC);
    EXPECT_EQ(dialog.result(), 5);
}

TEST(Console, SecretsDoNotShow) {
    TerminalDialog dialog([] {
        std::string pin;
        getPin(pin);
        return pin == std::string(32, '7');
    });
    dialog.answer("Enter a PIN", std::string(33, '7'));
    dialog.answer("PIN is too long (> 32 symbols)\r\nEnter a PIN", "");
    // Keys that do something to other programs are none of it.
    dialog.answer("Enter a PIN", "\x1a" + std::string(32, '7') + "\x1c");
    EXPECT_EQ(dialog.result(), 1);
    EXPECT_EQ(dialog.screen(), "\r\n");
}

TEST(Console, AnswersAreCheckedAndAskedForAgain) {
    TerminalDialog dialog([] {
        std::string answer;
        return Input("Name", answer, true, 4) && answer == " abc";
    });
    dialog.answer("Name: ", "");
    dialog.answer("This field is required!\r\nName: ", "abcde");
    dialog.answer("Name is too long (> 4 symbols)\r\nName: ", " abc");
    EXPECT_EQ(dialog.result(), 1);
}

TEST(Console, YesAndNo) {
    const struct {
        const char* answer;
        int ifYesIsDefault, ifNoIsDefault;
    } cases[] = {{"", 1, 0}, {"No", 0, 0}, {"nope", 1, 0}, {"YES", 1, 1}, {"ye", 1, 0}};
    for (const auto& [answer, yes, no] : cases) {
        for (const bool defaultYes : {true, false}) {
            TerminalDialog dialog([=] { return askYesNoCli("Sure?", false, defaultYes); });
            dialog.answer("Sure? ", answer);
            EXPECT_EQ(dialog.result(), defaultYes ? yes : no) << answer << defaultYes;
        }
    }
}

}  // namespace
