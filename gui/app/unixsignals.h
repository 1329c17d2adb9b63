// How the program meets signals: it ends in order at SIGTERM and its like, shows itself at SIGUSR2,
// and leaves traces when it crashes.
#pragma once

#include <functional>

class InstanceLock;

namespace unixsignals {

/// First of all in main: from here on, in every thread, these signals wait until somebody takes
/// them.
void block();
/// They do again what they do in other programs.
void unblock();

/// A thread takes those that end the program. It calls `end` with the signal's number, which is the
/// exit status to be. When the program has not ended a second later, nor set a limit by
/// endWithin(), it does so itself, whatever the other threads are at.
void endProgramWith(std::function<void(int signal)> end, InstanceLock& lock);

/// For a program that is about to end in order: it does so in that time, even when a thread waits
/// for ever, for instance for a token. Another one may start meanwhile.
void endWithin(unsigned int seconds);

/// After a crash, the log has the stack, and nothing stays locked.
void traceCrashes(InstanceLock& lock);

/// For the GUI thread, once there is a window to show. A SIGUSR2 that came before counts.
void showProgramWith(const std::function<void()>& show);

}  // namespace unixsignals
