/*
 * Runs whole command lines against a small tree of commands and compares what happened as one line
 * of text. The function children supplies the tree level by level, run splits a line into words
 * for the Interpreter, and the commands all call note, which adds what it finds to the shared
 * string called. The same table is judged in the default locale and in one with a decimal comma.
 * The later tests cover the options, the question to the user and the printed help.
 */
#include "core/cli/interpreter.h"

#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <sstream>
#include <vector>

#include "core/cli/printer.h"

using namespace cli;

namespace {

// The numbers matter: note uses them as indexes into labels and adds them to 100 for its result,
// so connect answers 101 and profile 108. A new entry needs its label at the same position.
enum Id { kvr, connect, port, ratio, gateway, debug, transport, show, profile, number, old, more };
constexpr const char* labels[] = {"kvr",       "connect", "port",    "ratio",  "gateway", "debug",
                                  "transport", "show",    "profile", "number", "old",     "more"};

// Grows with each call of note, and run empties it before a new line.
std::string called;

/// A command that notes its name and the values that it finds.
int note(const Argument& command, const Context& context) {
    std::ostringstream out;
    out << command.getLongestName();
    for (const auto& [id, value] : context.get()) {
        out << ' ' << labels[id] << '=';
        // Elements of a list get brackets of their own, so "[b][a]" differs from one value "ba",
        // and "[]" shows an element that is there but empty.
        if (!value.isArray())
            out << value;
        else
            for (const Value& element : value) out << '[' << element << ']';
    }
    called += out.str() + " -> ";
    // Not zero, so the result tells which command ended the run and can't be mistaken for the 0 of
    // a line that called nothing.
    return 100 + command.id();
}

/// Refuses without a reason of its own.
struct RemoteHost : Validator {
    // The inherited check comes first, so its own errors keep their help text, as with the byte
    // that is no UTF-8. A plain false ends as "invalid value" with empty help.
    bool check(const std::string& text) const override {
        return Validator::check(text) && text != "localhost";
    }
};

const Argument root(kvr, {"kvr"}, "Connects to gateways\n\nand shows profiles");

// The tree is stored nowhere: interpreter and printer ask here for the level below an argument,
// and an empty list ends the branch.
std::list<Argument> children(const Argument& argument) {
    switch (argument.id()) {
        case kvr:
            // Only arguments made active can be called, so show merely leads to profile. The
            // disabled old is answered like an unknown word.
            return {
                Argument(connect, {"con", "connect"}, "Connecting to the server").active(note),
                Argument(show, {"show"}, ""),
                Argument(old, {"old"}, "Gone").active(note).disabled(true),
                Argument(more, {"-v"}, "Tell more").with_value(true),
            };
        case connect:
            // transport has no names, so no word can set it and just its default reaches the
            // command. gateway collects several values but refuses the same one twice.
            return {
                Argument(port, {"-p", "-port"}, "Port of the gateway")
                    .with_value(Validator().integer().min(1).max(65535))
                    .by_default(443),
                Argument(ratio, {"-ratio"}, "").with_value(Validator().real().min(0).max(2)),
                Argument(gateway, {"-g", "-шлюз"}, "Its address,\nas often as needed")
                    .with_value<RemoteHost>(Validator().string("адрес"))
                    .required(true)
                    .multiple(true)
                    .unique(true),
                Argument(debug, {"--debug"}, "Secret").with_no_value().hidden(true),
                Argument(transport, {}, "").by_default("tcp"),
            };
        case show:
            return {Argument(profile, {"profile"}, "One profile,\nor all").active(note)};
        case profile:
            return {Argument(number, {"-N"}, "By its number")
                        .with_value(Validator().one_of({1, 2, 3}).integer(
                            "the number that the list showed"))};
        default:
            return {};
    }
}

/// Runs a command line: the calls and the result, or the error as "code: argument|value|help".
std::string run(const std::string& line, const Interpreter::Options& options = {}) {
    std::istringstream in(line);
    // Words are split at white space, so a line can't express an empty argument or one with a
    // space in it.
    const std::vector<std::string> words(std::istream_iterator<std::string>(in), {});
    std::vector<const char*> argv;
    // The pointers refer to the strings in words, which has to stay unchanged until the
    // interpreter is done.
    for (const std::string& word : words) argv.push_back(word.c_str());

    called.clear();
    try {
        const int result =
            Interpreter(argv.data(), static_cast<int>(argv.size()), options).run(root, children);
        return called + std::to_string(result);
    } catch (const Error& error) {
        // Calls made before the error are not part of this text.
        return std::string(error.what()) + ": " + error.argument() + '|' + error.value() + '|' +
               error.help();
    }
}

void expectResults() {
    // The first word is the program's own name and is not judged. Errors about a value name the
    // longest form of the option, so "-p 65536" gives "too large" for -port with the limit 65535
    // as help, while a missing value names the word as it was typed. Without call_everything the
    // run ends after the first command called, so "show profile" behind connect has no effect.
    const struct {
        const char* line;
        const char* result;
    } cases[] = {
        {"", "0"},
        {"/opt/kvr", "0"},
        {"kvr con -g a", "connect port=443 gateway=[a] transport=tcp -> 101"},
        {"kvr connect -port=8443 -g b -ratio 1.75 -шлюз a --debug=no",
         "connect port=8443 ratio=1.75 gateway=[b][a] debug= transport=tcp -> 101"},

        // What follows an option that takes a value is its value.
        {"kvr connect -g ?", "connect port=443 gateway=[?] transport=tcp -> 101"},
        {"kvr connect -g -p -p 1", "connect port=1 gateway=[-p] transport=tcp -> 101"},
        {"kvr connect -g", "need value: -g|| <адрес>"},
        {"kvr connect -g=", "connect port=443 gateway=[] transport=tcp -> 101"},

        // A word of an outer level closes the inner one.
        {"kvr show profile -N 2 -v", "profile number=2 more=true -> 108"},
        {"kvr connect -g a -v -p 1", "invalid argument: -p||"},
        {"kvr connect -v -g a", "require argument: -g, -шлюз||"},
        {"kvr connect -g a show profile", "connect port=443 gateway=[a] transport=tcp -> 101"},

        {"kvr connect -p x", "invalid value: -port|x|"},
        {"kvr connect -p 65536", "too large: -port|65536|65535"},
        {"kvr connect -ratio 2.5", "too large: -ratio|2.5|2"},
        {"kvr connect -ratio -0.1", "too small: -ratio|-0.1|0"},
        {"kvr connect -p 1 -p 2", "multiple: -port||"},
        {"kvr connect -g a -g a", "duplicate value: -шлюз|a|"},
        {"kvr connect -g localhost", "invalid value: -шлюз|localhost|"},
        {"kvr connect -g \xFF", "invalid value: -шлюз|\xFF|character conversion failed"},
        {"kvr old", "invalid argument: old||"},
        {"kvr conn", "invalid argument: conn||"},
        {"kvr -v ?", "need help: ||[-v]                                            # Tell more\n"},
    };
    for (const auto& [line, result] : cases) EXPECT_EQ(run(line), result) << line;
}

TEST(CliInterpreter, AnswersCommandLines) {
    expectResults();
}

/// A locale with a decimal comma. Where the system has none, it is compiled.
bool useRussianLocale() {
    if (std::setlocale(LC_ALL, "ru_RU.UTF-8")) return true;
    // mkdtemp overwrites the six X in place, so folder holds the real name afterwards.
    std::string folder = testing::TempDir() + "kvr-locale-XXXXXX";
    if (!mkdtemp(folder.data())) return false;
    const std::string compile = "localedef -i ru_RU -f UTF-8 " + folder + "/ru_RU.UTF-8";
    // The C library looks for compiled locales in this directory, so it has to be set before
    // setlocale is tried again.
    setenv("LOCPATH", folder.c_str(), 1);
    const bool done = std::system(compile.c_str()) == 0 && std::setlocale(LC_ALL, "ru_RU.UTF-8");
    std::filesystem::remove_all(folder);
    return done;
}

TEST(CliInterpreter, AnswersAlikeWhereNumbersHaveCommas) {
    ASSERT_TRUE(useRussianLocale());
    // Makes sure that the locale really writes a comma, for otherwise the table would pass without
    // testing anything new.
    ASSERT_STREQ(std::localeconv()->decimal_point, ",");
    expectResults();
    // The locale belongs to the whole process and would change the numbers in later tests.
    std::setlocale(LC_ALL, "C");
}

TEST(CliInterpreter, MayCallEveryCommandAndSkipUnknownWords) {
    // Both commands run, and profile still sees the values given to connect. The result is 0 and
    // no longer the code of a command. "what" and the disabled old are skipped alike.
    EXPECT_EQ(run("kvr what connect -g a old show profile",
                  {.call_everything = true, .ignore_unknown = true}),
              "connect port=443 gateway=[a] transport=tcp -> "
              "profile port=443 gateway=[a] transport=tcp -> 0");
    // With another help word, "?" is a word like any other and is refused.
    EXPECT_EQ(run("kvr ?", {.need_help_string = "help"}), "invalid argument: ?||");
}

TEST(CliArgument, AsksForWhatWasNotGiven) {
    const Argument asked = Argument(number, {"-N"}, "Number")
                               .with_value(Validator().integer().max(3))
                               .by_default("2")
                               .interactive({});
    const std::string question = "Number <number {..3} (default: 2)>: ";
    // 4 is above the limit of 3, so the complaint and the question come again before 1 is
    // accepted. An empty line and the end of input both take the default.
    const struct {
        const char* typed;
        int value;
        std::string written;
    } cases[] = {
        {"4\n1\n", 1, question + "Error: too large. Try again!\n" + question},
        {"\n", 2, question},
        {"", 2, question},
    };
    for (const auto& [typed, value, written] : cases) {
        std::istringstream in(typed);
        std::streambuf* const before = std::cin.rdbuf(in.rdbuf());
        std::cin.clear();
        testing::internal::CaptureStdout();
        Context context;
        asked.provideValue(context);
        EXPECT_EQ(testing::internal::GetCapturedStdout(), written);
        // The default was given as the text "2" but equals the integer 2 here, so it was converted
        // like a typed answer.
        EXPECT_TRUE(context.get().at(number) == value);
        // The old buffer has to be back before the local stream is destroyed, or std::cin would
        // keep a dangling pointer.
        std::cin.rdbuf(before);
    }
}

TEST(CliPrinter, PrintsTheWholeTree) {
    std::ostringstream out;
    EXPECT_EQ(Interpreter::print(root, children, out), kvr);
    // The raw string begins with a line break to keep the picture aligned, and the + 1 at its end
    // skips it. The hidden --debug, the disabled old and the nameless transport are absent.
    EXPECT_EQ(out.str(), R"(
kvr                                             # Connects to gateways

                                                # and shows profiles
   con, connect                                    # Connecting to the server
      [-p, -port <number {1..65535} (default: 443)>]  # Port of the gateway
      [-ratio <number {0..2}>]
      -g, -шлюз <адрес>...                            # Its address,
                                                      # as often as needed
   show
      profile                                         # One profile,
                                                      # or all
         [-N <the number that the list showed {1, 2, 3}>]
                                                         # By its number
   [-v]                                            # Tell more
)" + 1);
}

TEST(CliPrinter, PrintsOneLevelWithWhatIsHidden) {
    std::ostringstream out;
    // The chained calls override all five options given here, so a setter without effect would
    // show in the text.
    Printer(out, {.recursive = true, .show_hidden = false, .indent = 0, .width = 0, .divider = '#'})
        .non_recursive()
        .show_hidden()
        .indent(1)
        .width(12)
        .divider('-')
        .print(root, children, 2);
    // Printing starts at level 2 with one space for each level, so the root has two spaces and its
    // children three. "con, connect" fills the width of 12, so its description moves to the next
    // line. The disabled old appears now.
    EXPECT_EQ(out.str(), R"(
  kvr         - Connects to gateways

              - and shows profiles
   con, connect
               - Connecting to the server
   show
   old         - Gone
   [-v]        - Tell more
)" + 1);
}

}  // namespace
