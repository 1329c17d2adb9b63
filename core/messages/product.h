// What the program says about itself.
#pragma once

#include <string>

#include "common/api.h"
#include "core/messages/text.h"

namespace kvr::messages {

inline constexpr auto product_name = Text("Kavrel Velt Client");
inline constexpr auto copyrights = Text("Copyright (c) Kavrel. All rights reserved.");

KVR_API const char* website();
KVR_API const char* support_email();

KVR_API std::string version();  ///< as 4.0.0-5969 (KC1)
KVR_API std::string titled_version();
KVR_API std::string about();

}  // namespace kvr::messages
