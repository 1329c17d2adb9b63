// What the program says about itself.
#pragma once

#include <string>

#include "core/messages/text.h"

namespace kvr::messages {

inline constexpr auto product_name = Text("Kavrel Velt Client");
inline constexpr auto copyrights = Text("Copyright (c) Kavrel. All rights reserved.");

const char* website();
const char* support_email();

std::string version();  ///< as 4.0.0-5969 (KC1)
std::string titled_version();
std::string about();

}  // namespace kvr::messages
