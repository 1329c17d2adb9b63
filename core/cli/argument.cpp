/*
 * Describes one command-line argument and turns the words given for it into a value in the
 * Context. It is set up by chained calls; parse() then tries it on the word under the cursor and
 * hands the text to validate() and the result to store(). provideValue() has to come after the
 * parsing: it fills a gap from the prompt or the default, and a word parsed later for a
 * single-valued argument would count as a repetition. Failures leave as an Error, but a wrong
 * answer at the prompt is reported and asked for again.
 */
#include "core/cli/argument.h"

#include <algorithm>
#include <boost/algorithm/string/join.hpp>
#include <cstdio>
#include <cstring>
#include <iostream>
#include <sstream>
#include <string_view>

namespace cli {
namespace {

void reportError(const Error& error) {
    std::printf("Error: %s. Try again!\n", error.what());
}

}  // namespace

// Without names it starts hidden, and parse() can take it only for the word at position 0, where
// no name is compared.
Argument::Argument(int id, const std::list<std::string>& names, const std::string& description)
    : id_(id), names_(names), description_(description), hidden_(names.empty()) {}

Argument& Argument::with_value(const Value& value) {
    validator_.reset();
    certain_ = value;
    return *this;
}

Argument& Argument::by_default(const Value& value) {
    default_ = value;
    return *this;
}

// This flag and those below can only be switched on: false leaves them as they are.
Argument& Argument::required(bool on) {
    required_ |= on;
    return *this;
}

Argument& Argument::multiple(bool on) {
    multiple_ |= on;
    return *this;
}

Argument& Argument::disabled(bool on) {
    disabled_ |= on;
    return *this;
}

Argument& Argument::unique(bool on) {
    unique_ |= on;
    return *this;
}

Argument& Argument::hidden(bool on) {
    hidden_ |= on;
    return *this;
}

Argument& Argument::active(const std::function<int()>& callback) {
    // A lambda around an empty function would not itself be empty, and call() would run into it
    // instead of returning the id.
    if (!callback) return active(Callback());
    return active([callback](const Argument&, const Context&) { return callback(); });
}

Argument& Argument::active(const Callback& callback) {
    callback_ = callback;
    return *this;
}

Argument& Argument::interactive(const Interactor& interactor) {
    return interactive(interactor.prompt, interactor.report);
}

Argument& Argument::interactive(const Prompt& prompt, const ErrorReporter& report) {
    // Empty functions are replaced here, since input() calls both without a test.
    interactor_.prompt = prompt ? prompt : cli::input;
    interactor_.report = report ? report : reportError;
    return *this;
}

std::string Argument::getNamesString() const {
    return boost::algorithm::join(names_, ", ");
}

std::string Argument::getLongestName() const {
    const auto longest = std::ranges::max_element(names_, {}, std::ranges::size);
    return longest == names_.end() ? std::string() : *longest;
}

Value Argument::getValidatedDefaultValue() const {
    Value value = getDefaultValue();
    // A default given as text passes the validator like a typed one, and a wrong one throws only
    // here, when it is used.
    if (value.isString()) validate(value.asString().c_str(), value);
    return value;
}

void Argument::getValidation(std::ostream& out) const {
    if (validator_) validator_->print(out, getDefaultValue());
}

std::string Argument::getValidation() const {
    std::ostringstream out;
    getValidation(out);
    return out.str();
}

void Argument::getInstruction(std::ostream& out) const {
    const bool optional = isValuable() && !isRequired();
    out << (optional ? "[" : "") << getNamesString();
    getValidation(out);
    out << (optional ? "]" : "") << (isMultiple() ? "..." : "");
}

std::string Argument::getInstruction() const {
    std::ostringstream out;
    getInstruction(out);
    return out.str();
}

// For --size=5 this points at the 5, for --size at the word itself, which parse() recognises by
// its address. Null means that the name is another.
const char* Argument::match(const char* word) const {
    const std::size_t length = std::strcspn(word, "=");
    if (std::ranges::find(names_, std::string_view(word, length)) == names_.end()) return nullptr;
    return word[length] == '=' ? word + length + 1 : word;
}

bool Argument::parse(Cursor& cursor, Context& context) const {
    const char* const word = cursor.atEnd() ? nullptr : cursor.word();
    // The first word is the program's name, whatever it was called by.
    const char* text = word && cursor.position > 0 ? match(word) : word;
    // The cursor has not moved yet, so another argument can try the same word.
    if (!text || !isEnabled()) return false;

    Value value = getCertainValue();
    if (needValue()) {
        // The same pointer means that there was no equals sign: --size 5 takes two words, --size=5
        // one.
        if (text == word) {
            ++cursor.position;
            if (cursor.atEnd()) throw Error(Error::need_value).argument(word).help(getValidation());
            text = cursor.word();
        }
        validate(text, value);
    }
    ++cursor.position;
    if (isValuable()) store(value, context);
    return true;
}

bool Argument::validate(const char* text, Value& out) const {
    try {
        if (!text) throw Error(Error::invalid_value);
        // Leaves the result untouched, so it keeps what the caller had put there.
        if (!validator_) return true;
        const std::string amended = validator_->amend(text);
        if (!validator_->check(amended)) throw Error(Error::invalid_value).value(amended);
        out = validator_->apply(amended);
        return true;
    } catch (Error& error) {
        error.argument(getLongestName());
        throw;
    } catch (const std::exception& error) {
        // Other exceptions from a validator become an Error too, the type that input() catches.
        // The text is not null here, as that case has left through the handler above.
        throw Error(Error::invalid_value).argument(getLongestName()).value(text).help(error.what());
    }
}

void Argument::store(const Value& value, Context& context) const {
    if (isMultiple()) {
        Value& values = context.values_[id_];
        if (isUnique() && values.contains(value))
            throw Error(Error::duplicate_value).argument(getLongestName()).value(value.asString());
        values.append(value);
    } else if (!context.values_.emplace(id_, value).second) {
        throw Error(Error::multiple).argument(getLongestName());
    }
}

void Argument::provideValue(Context& context) const {
    if (!isValuable() || context.has(id_)) return;
    Value value;
    // The prompt goes before the default. An argument that gets no value, has no default and is
    // not required stays unset without an error.
    if (input(value))
        store(value, context);
    else if (hasDefaultValue())
        store(getValidatedDefaultValue(), context);
    else if (isRequired())
        throw Error(Error::require_argument).argument(getNamesString());
}

bool Argument::input(Value& out) const {
    if (!isInteractive()) return false;
    while (true) {
        const std::string answer = interactor_.prompt(*this);
        // An empty answer ends the loop. cli::input also gives one when the stream has ended, so a
        // closed input is not asked forever.
        if (answer.empty()) {
            if (hasDefaultValue()) out = getValidatedDefaultValue();
            return hasDefaultValue();
        }
        try {
            return validate(answer.c_str(), out);
        } catch (const Error& error) {
            interactor_.report(error);
        }
    }
}

int Argument::call(const Context& context) const {
    // Without a callback the id itself is the result.
    return callback_ ? callback_(*this, context) : id_;
}

std::string input(const Argument& argument) {
    std::cout << argument.getDescription() << argument.getValidation() << ": " << std::flush;
    std::string line;
    std::getline(std::cin, line);
    return std::cin.good() ? line : std::string();
}

}  // namespace cli
