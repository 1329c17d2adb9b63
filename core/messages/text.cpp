/*
 * Looks messages up in the gettext catalogue only when they are used, then fills or joins the
 * translations.
 */
#include "core/messages/text.h"

#include <libintl.h>

#include <boost/format.hpp>
#include <locale>

namespace kvr::messages {

const char* Text::operator()() const {
    return dgettext("kvr", message_);
}

std::string fill(Text message, std::initializer_list<Argument> arguments) {
    // The process's locale would put separators into port numbers.
    boost::format format(message(), std::locale::classic());
    // Arguments go in by position; boost::format throws when there are more or fewer than the
    // directives need.
    for (const Argument& argument : arguments)
        std::visit([&](const auto& value) { format % value; }, argument);
    return format.str();
}

std::string joined(Text first, Text second) {
    return std::string(first()) + ". " + second();
}

}  // namespace kvr::messages
