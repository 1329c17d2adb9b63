// For commands that are still being built.
#pragma once

#include <stdexcept>
#include <string>

/// SendCommand logs this and answers an error.
[[noreturn]] inline void pending(const char* command) {
    throw std::logic_error(std::string(command) + " is not built yet");
}
