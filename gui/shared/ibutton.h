// Waiting for the user to touch the iButton reader, while the screens stay alive.
#pragma once

#include <chrono>

#include "core/request/ibuttonui.h"

/// Handles events until an identifier is there. False: the time is up.
bool awaitIButton(const iButtonUi& reader, std::chrono::milliseconds limit);
