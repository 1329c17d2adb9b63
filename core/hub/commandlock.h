// The command lock: of all programs on the machine, one at a time changes profiles or talks to the
// service.
//
// It is the named semaphore "kvr_sem". A process that is killed cannot give a semaphore back, so
// the holder also keeps a file beside it locked and marked. The system unlocks the file of a dead
// process; whoever finds the mark then, gives the semaphore back in its place. Programs that know
// the semaphore only are respected, but not replaced when they die.
#pragma once

#include <semaphore.h>

#include <atomic>

#include "common/api.h"

class KVR_API CommandLock {
public:
    /// Throws std::system_error when the semaphore cannot be opened.
    CommandLock();
    CommandLock(const CommandLock&) = delete;
    CommandLock& operator=(const CommandLock&) = delete;
    /// Releases the lock if this object holds it.
    ~CommandLock();

    /// Does not wait. False also when another thread, or this one, holds it through this object.
    bool tryAcquire();
    /// Nothing happens unless this object holds it.
    void release();

    bool isHeld() const { return holder_ != 0; }
    bool isHeldByThisThread() const;

    /// For a program that ends in the middle of a command: releases what this process holds. False:
    /// nothing. May be called from a signal handler.
    static bool releaseAtExit();

private:
    void recover();

    sem_t* semaphore_;
    int file_;
    std::atomic<int> holder_ = 0;  // a thread id, or 0
};
