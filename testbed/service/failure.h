// Why something cannot be done, as the user is told.
#pragma once

#include <stdexcept>

#include "core/messages/result.h"

namespace service {

struct Failure : std::runtime_error {
    /// An error code of the message catalogue.
    explicit Failure(int result)
        : std::runtime_error(kvr::messages::error_string(result)), result(result) {}

    const int result;
};

}  // namespace service
