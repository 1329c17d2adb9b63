// Checks e-mail addresses typed on the terminal, and tells what is wrong with an answer.
#pragma once

#include <string>

#include "common/api.h"
#include "core/cli/error.h"
#include "core/cli/validator.h"

namespace validation {

class KVR_API Email : public cli::Validator {
public:
    Email();
    /// Throws cli::Error for the first rule that the address breaks.
    bool check(const std::string& address) const override;
};

/// Writes a sentence about the error. The result is that of printf.
KVR_API int print_error(const cli::Error& error);

}  // namespace validation
