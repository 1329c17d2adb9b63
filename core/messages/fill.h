// Messages with arguments. Kept apart because Boost.Format is slow to compile.
#pragma once

#include <boost/format.hpp>
#include <locale>
#include <string>

#include "core/messages/text.h"

namespace kvr::messages {

/// Translates a message and fills its directives. A translation may change their order with %1$s.
template <typename... Arguments>
std::string fill(Text message, const Arguments&... arguments) {
    // The C++ locale would put separators into port numbers.
    boost::format format(message(), std::locale::classic());
    (format % ... % arguments);
    return format.str();
}

/// Two messages as two sentences, each translated by itself.
inline std::string joined(Text first, Text second) {
    return std::string(first()) + ". " + second();
}

}  // namespace kvr::messages
