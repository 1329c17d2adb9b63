// Connection parameters as commands bring them, for all profiles or for one.
#pragma once

#include "core/config/records.h"
#include "core/hub/parameters.h"

namespace UserInterface {

/// Takes over a number from ServerPort to DisableUnprotected. Answers which field that was, as a
/// bit of a profile's masks; 0 for any other number.
std::uint32_t setNumber(_session_params& params, const DigitalParameter& number);

}  // namespace UserInterface
