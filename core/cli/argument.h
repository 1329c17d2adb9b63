// The node of a command tree: the program itself, a command word, an option, or a nameless
// constant. Declared by chaining:
//
//     Argument(port, {"-port", "-p"}, "Port of the gateway")
//         .with_value(Validator().integer().min(1).max(65535))
//         .by_default(443)
//
// A tree is never stored: whoever walks it asks a ChildrenProvider for the children of each node.
#pragma once

#include <functional>
#include <iosfwd>
#include <list>
#include <memory>
#include <optional>
#include <string>

#include "common/api.h"
#include "core/cli/context.h"
#include "core/cli/error.h"
#include "core/cli/validator.h"
#include "core/cli/value.h"

namespace cli {

class KVR_API Argument {
public:
    using Callback = std::function<int(const Argument&, const Context&)>;
    using Prompt = std::function<std::string(const Argument&)>;
    using ErrorReporter = std::function<void(const Error&)>;
    struct Interactor {
        Prompt prompt;
        ErrorReporter report;
    };

    /// Without names it matches no word and is hidden, but its default value counts.
    Argument(int id, const std::list<std::string>& names, const std::string& description);

    /// Takes a value, judged by these rules and by what a subclass of Validator adds.
    template <typename Rules = Validator>
    Argument& with_value(const Validator& rules) {
        validator_ = std::make_shared<Rules>();
        *validator_ += rules;
        return *this;
    }
    /// Takes no value: the argument alone stands for this one.
    Argument& with_value(const Value& value);
    Argument& with_no_value() { return with_value(Value()); }
    Argument& by_default(const Value& value);

    // Flags are only ever set: false changes nothing.
    Argument& required(bool on);
    Argument& multiple(bool on);
    Argument& disabled(bool on);
    /// Refuses to be given the same value twice; for arguments that may be repeated.
    Argument& unique(bool on);
    Argument& hidden(bool on);

    /// Makes it a command.
    Argument& active(const std::function<int()>& callback);
    Argument& active(const Callback& callback);

    /// Asks for the value when it was not given. What is left empty uses standard input and output.
    Argument& interactive(const Interactor& interactor);
    Argument& interactive(const Prompt& prompt, const ErrorReporter& report);

    bool needValue() const { return validator_ != nullptr; }
    bool isRequired() const { return required_; }
    bool isMultiple() const { return multiple_; }
    bool isUnique() const { return unique_; }
    bool isEnabled() const { return !disabled_; }
    bool isHidden() const { return hidden_ || disabled_; }
    bool isActive() const { return callback_ != nullptr; }
    bool isInteractive() const { return interactor_.prompt && interactor_.report; }
    bool isValuable() const { return needValue() || hasDefaultValue() || hasCertainValue(); }
    bool hasDefaultValue() const { return default_.has_value(); }
    bool hasCertainValue() const { return certain_.has_value(); }

    int id() const { return id_; }
    const std::list<std::string>& getNames() const { return names_; }
    std::string getNamesString() const;
    std::string getLongestName() const;
    const std::string& getDescription() const { return description_; }
    Value getDefaultValue() const { return default_.value_or(Value()); }
    Value getCertainValue() const { return certain_.value_or(Value()); }
    /// A default text goes through the validator like any other.
    Value getValidatedDefaultValue() const;
    /// The validator's short form.
    void getValidation(std::ostream& out) const;
    std::string getValidation() const;
    /// The syntax line of the help.
    void getInstruction(std::ostream& out) const;
    std::string getInstruction() const;

    // The steps of the interpreter. Errors are thrown as cli::Error and name the argument.

    /// Null unless the word names this argument; else the text behind its "=", or the word itself.
    const char* match(const char* word) const;
    /// Takes the argument and its value at the cursor. False: something else stands there.
    bool parse(Cursor& cursor, Context& context) const;
    bool validate(const char* text, Value& out) const;
    void store(const Value& value, Context& context) const;
    /// Sees to an argument that was not given: asks for it, takes its default, or complains.
    void provideValue(Context& context) const;
    bool input(Value& out) const;
    /// Runs the command; the id of what is none.
    int call(const Context& context) const;

private:
    int id_;
    std::list<std::string> names_;
    std::string description_;
    std::optional<Value> default_;
    std::optional<Value> certain_;  // stored when an argument without a validator is given
    bool required_ = false;
    bool multiple_ = false;
    bool disabled_ = false;
    bool unique_ = false;
    bool hidden_ = false;
    std::shared_ptr<Validator> validator_;
    Interactor interactor_;
    Callback callback_;
};

using ChildrenProvider = std::function<std::list<Argument>(const Argument&)>;

/// Asks on standard output and reads a line. Empty at the end of input.
KVR_API std::string input(const Argument& argument);

}  // namespace cli
