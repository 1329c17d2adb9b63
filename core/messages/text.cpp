#include "core/messages/text.h"

#include <libintl.h>

namespace kvr::messages {

const char* Text::operator()() const {
    return dgettext("kvr", message_);
}

}  // namespace kvr::messages
