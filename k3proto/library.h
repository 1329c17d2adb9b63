// Start and stop of the library's cryptography.
#pragma once

#include <array>

#include "common/api.h"

namespace K3Proto {

/// Room for what a platform needs to know. Linux needs nothing.
struct PlatformSetup {
    std::array<char, 1024> bytes{};
};

/// Before any client connects, and whenever another part of the program needs the library. The keys
/// that all copies of the system share come from the key file. False: something is missing. Each
/// call, even a failed one, is undone by one deinitialize().
KVR_API bool initialize();
KVR_API bool initialize(const PlatformSetup& setup);
KVR_API void deinitialize();

/// What was given last.
KVR_API const PlatformSetup& platformSetup();

}  // namespace K3Proto
