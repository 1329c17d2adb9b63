// Turns a command line into the call of a command:
//
//     return cli::Interpreter(argv, argc, {}).run(root, children);
//
// The root stands for the program. Options may come in any order; a word that belongs to an outer
// level closes the inner one, so a command line may hold several commands.
#pragma once

#include <iosfwd>
#include <list>
#include <string>

#include "common/api.h"
#include "core/cli/argument.h"

namespace cli {

/// Serves one command line. User errors are thrown as cli::Error; need_help carries the help text.
class KVR_API Interpreter {
public:
    struct Options {
        bool call_everything = false;  ///< every command on the line, not only the first
        bool ignore_unknown = false;   ///< skip words that nothing recognises
        std::string need_help_string = "?";
    };

    Interpreter(const char* const* argv, int argc, const Options& options)
        : cursor_{argv, argc}, options_(options) {}

    Interpreter& call_everything();
    Interpreter& ignore_unknown();
    Interpreter& need_help_string(const char* word);

    /// Returns the result of the first command; the root's id without one, or when all were called.
    int run(const Argument& root, const ChildrenProvider& children, Context& context);
    int run(const Argument& root, const ChildrenProvider& children);

    /// Takes an argument and everything below it. False: something else stands at the position.
    bool parse(const Argument& argument, const ChildrenProvider& children, Context& context);
    /// Tells whether a word names an argument of an outer level.
    bool recognize(const char* word) const;

    /// Prints the help of the whole tree and returns the root's id.
    static int print(const Argument& root, const ChildrenProvider& children, std::ostream& out);

private:
    Cursor cursor_;
    Options options_;
    std::list<Argument> commands_;           // in the order in which they were finished
    std::list<std::list<Argument>> levels_;  // the children of each argument that is being parsed
};

}  // namespace cli
