#include "core/cli/interpreter.h"

#include <algorithm>
#include <sstream>

#include "core/cli/printer.h"

namespace cli {

Interpreter& Interpreter::call_everything() {
    options_.call_everything = true;
    return *this;
}

Interpreter& Interpreter::ignore_unknown() {
    options_.ignore_unknown = true;
    return *this;
}

Interpreter& Interpreter::need_help_string(const char* word) {
    options_.need_help_string = word;
    return *this;
}

int Interpreter::run(const Argument& root, const ChildrenProvider& children, Context& context) {
    parse(root, children, context);
    for (const Argument& command : commands_) {
        const int result = command.call(context);
        if (!options_.call_everything) return result;
    }
    return root.id();
}

int Interpreter::run(const Argument& root, const ChildrenProvider& children) {
    Context context;
    return run(root, children, context);
}

bool Interpreter::parse(const Argument& argument, const ChildrenProvider& children,
                        Context& context) {
    if (!argument.parse(cursor_, context)) return false;

    const std::list<Argument>& level = levels_.emplace_back(children(argument));
    while (!cursor_.atEnd()) {
        const auto standsHere = [&](const Argument& child) {
            return parse(child, children, context);
        };
        if (std::ranges::any_of(level, standsHere)) continue;
        const char* const word = cursor_.word();
        if (word == options_.need_help_string) {
            std::ostringstream help;
            print(argument, children, help);
            throw Error(Error::need_help).help(help.str());
        }
        if (level.empty() || recognize(word)) break;
        if (!options_.ignore_unknown) throw Error(Error::invalid_argument).argument(word);
        ++cursor_.position;
    }
    for (const Argument& child : level) child.provideValue(context);
    levels_.pop_back();

    if (argument.isActive()) commands_.push_back(argument);
    return true;
}

bool Interpreter::recognize(const char* word) const {
    if (levels_.empty()) return false;
    return std::any_of(levels_.begin(), std::prev(levels_.end()), [&](const auto& level) {
        return std::ranges::any_of(level, [&](const Argument& a) { return a.match(word); });
    });
}

int Interpreter::print(const Argument& root, const ChildrenProvider& children, std::ostream& out) {
    const Printer::Options options{
        .recursive = true, .show_hidden = false, .indent = 3, .width = 48, .divider = '#'};
    return Printer(out, options).print(root, children, 0);
}

}  // namespace cli
