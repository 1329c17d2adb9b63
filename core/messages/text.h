// How the system speaks to its users: every text is an English message, looked up in the gettext
// domain "kvr" for the language of the process. The translations are in core/po.
//
// The English message is the key of its translations: correcting its spelling loses them.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <variant>

#include "common/api.h"

namespace kvr::messages {

/// One message. Calling it gives the translation, or the message itself when there is none.
/// The string belongs to gettext and stays valid.
class KVR_API Text {
public:
    consteval Text(const char* message) : message_(message) {}

    const char* operator()() const;

private:
    const char* message_;
};

using Argument =
    std::variant<std::string_view, int, unsigned int, long long, unsigned long long, double>;

/// The translation with its directives filled. It may take the arguments in another order, as in
/// "%2$s %1$s".
KVR_API std::string fill(Text message, std::initializer_list<Argument> arguments);

/// Two messages as two sentences, each translated by itself.
KVR_API std::string joined(Text first, Text second);

}  // namespace kvr::messages
