// The command lock: of all programs on the machine, one at a time runs commands.
//
// It is the named semaphore "kvr_sem". A process that is killed cannot give a semaphore back, so
// the holder also keeps a file beside it locked and marked. The system unlocks the file of a dead
// process, and whoever locks it next and finds the mark gives the semaphore back in its place.
// Programs that only know the semaphore are respected, but nobody replaces them when they die.
#pragma once

#include <atomic>
#include <chrono>

#include "common/api.h"
#include "core/hub/commandsemaphore.h"

class KVR_API CommandLock {
public:
    /// Throws std::runtime_error when the semaphore cannot be opened.
    CommandLock();
    CommandLock(const CommandLock&) = delete;
    CommandLock& operator=(const CommandLock&) = delete;
    ~CommandLock();  // releases it

    /// False while another process or any thread of this one holds it, the caller included.
    bool tryAcquire();
    bool tryAcquireFor(std::chrono::milliseconds time);
    /// False: nobody held it through this object.
    bool release();
    bool isHeldByThisThread() const;

    /// For a program that ends in the middle of a command: releases what this process holds, if it
    /// does. May be called from a signal handler.
    static bool releaseAtExit();

private:
    bool acquireMarked();

    CommandSemaphore semaphore_;
    const int mark_;               // the file; -1: there is none
    std::atomic<int> holder_ = 0;  // a thread, 0 or, while that changes, -1
};
