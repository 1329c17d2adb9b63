// Closing sockets that others have opened.
//
// A datagram may bring open files, and whoever takes it from the queue closes them. A TCP socket
// among them can linger: closing it waits until its peer has taken what was sent, for as long as
// the sender likes. Only a signal ends that. Nothing ends the wait for a FUSE file system that does
// not take what was written to a file: before Linux 6.16, which keeps files away, that remains.
#pragma once

#include <signal.h>
#include <time.h>

/// As long as it lives, a timer interrupts whatever this thread waits for, every millisecond.
class Unlingering {
public:
    Unlingering();
    Unlingering(const Unlingering&) = delete;
    Unlingering& operator=(const Unlingering&) = delete;
    ~Unlingering();

private:
    sigset_t blocked_;  // before
    timer_t timer_;
    bool isRunning_;
};
