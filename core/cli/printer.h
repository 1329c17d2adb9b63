// Writes the help of a command tree: a block for each argument, with its syntax on the left and its
// description in a column on the right.
#pragma once

#include <iosfwd>

#include "common/api.h"
#include "core/cli/argument.h"

namespace cli {

class KVR_API Printer {
public:
    struct Options {
        bool recursive;    ///< whole subtrees, or an argument with its direct children only
        bool show_hidden;  ///< disabled arguments included
        int indent;        ///< columns for each level of the tree
        int width;         ///< columns from an argument's own indentation to its description
        char divider;      ///< stands before every line of a description
    };

    Printer(std::ostream& out, const Options& options) : out_(out), options_(options) {}

    Printer& indent(int columns);
    Printer& width(int columns);
    Printer& divider(char character);
    Printer& non_recursive();
    Printer& show_hidden();

    /// Prints an argument, indented by `level` columns, and what is below it. Returns its id.
    int print(const Argument& argument, const ChildrenProvider& children, int level) const;
    /// Prints one argument.
    void print(const Argument& argument, int level) const;

private:
    std::ostream& out_;
    Options options_;
};

}  // namespace cli
