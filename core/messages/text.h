// How the system speaks to its users: every text is an English message, looked up in the gettext
// domain "kvr" for the language of the process.
//
// The English message is the key of the translations. Correcting its spelling loses them.
#pragma once

namespace kvr::messages {

/// One message. Calling it gives the translation, or the message itself when there is none.
/// The string belongs to gettext and stays valid.
class Text {
public:
    consteval Text(const char* message) : message_(message) {}

    const char* operator()() const;

private:
    const char* message_;
};

}  // namespace kvr::messages
