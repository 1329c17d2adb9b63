#include "core/cli/printer.h"

#include <ostream>
#include <sstream>

namespace cli {

Printer& Printer::indent(int columns) {
    options_.indent = columns;
    return *this;
}

Printer& Printer::width(int columns) {
    options_.width = columns;
    return *this;
}

Printer& Printer::divider(char character) {
    options_.divider = character;
    return *this;
}

Printer& Printer::non_recursive() {
    options_.recursive = false;
    return *this;
}

Printer& Printer::show_hidden() {
    options_.show_hidden = true;
    return *this;
}

int Printer::print(const Argument& argument, const ChildrenProvider& children, int level) const {
    if (argument.isHidden() && !options_.show_hidden) return argument.id();
    print(argument, level);
    for (const Argument& child : children(argument)) {
        if (options_.recursive)
            print(child, children, level + options_.indent);
        else if (!child.isHidden() || options_.show_hidden)
            print(child, level + options_.indent);
    }
    return argument.id();
}

void Printer::print(const Argument& argument, int level) const {
    const std::string syntax = argument.getInstruction();
    out_ << std::string(level, ' ') << syntax;

    const int column = level + options_.width;
    int pad = options_.width - static_cast<int>(Value(syntax).asWideString().size());
    if (pad <= 0 || argument.getDescription().empty()) {
        out_ << '\n';
        pad = column;
    }
    std::istringstream description(argument.getDescription());
    for (std::string line; std::getline(description, line); pad = column) {
        if (!line.empty()) out_ << std::string(pad, ' ') << options_.divider << ' ' << line;
        out_ << '\n';
    }
    out_.flush();
}

}  // namespace cli
