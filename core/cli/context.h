// A command line before and after parsing: the read position in its words, and the values found.
#pragma once

#include <map>

#include "core/cli/value.h"

namespace cli {

/// The first word is the program's name.
struct Cursor {
    const char* const* words;
    int count;
    int position = 0;

    bool atEnd() const { return position >= count; }
    const char* word() const { return words[position]; }
};

/// Values by the ids of their arguments. An argument that may be repeated has an array.
class Context {
public:
    bool has(int id) const { return values_.contains(id); }
    const std::map<int, Value>& get() const { return values_; }

private:
    friend class Argument;
    std::map<int, Value> values_;
};

}  // namespace cli
