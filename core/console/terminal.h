// How the console programs read from the user: one function for lines, one for single keys. Both
// end when input does, and soon after the process was told to stop.
#pragma once

#include <csignal>
#include <optional>
#include <string>

#include "common/api.h"

/// Above 0 nothing more is read. For the handlers of signals that end the program.
extern KVR_API volatile std::sig_atomic_t input_interruptor;

namespace kvr::terminal {

/// Reads up to the next line feed, which is not kept. False, and an empty line: there is none any
/// more, or the process is to stop.
KVR_API bool readLine(std::string& line);
/// The same for secrets: nothing of it appears on the screen.
KVR_API bool readHiddenLine(std::string& line);
/// The next key, without waiting for Enter and without showing it.
KVR_API std::optional<char> readKey();

}  // namespace kvr::terminal
