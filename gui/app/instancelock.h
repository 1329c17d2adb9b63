// One client for each machine: a locked file with the process that runs, in the format of Qt's lock
// files. The system unlocks it when that process ends, however it does.
#pragma once

#include <string>

class InstanceLock {
public:
    enum Result {
        Taken,
        Running,  // another client does, and has been asked to show itself
        Failed,   // one runs in another session, or the file cannot be locked
    };

    explicit InstanceLock(std::string path = "/tmp/kvrg.pid") : path_(std::move(path)) {}
    InstanceLock(const InstanceLock&) = delete;
    InstanceLock& operator=(const InstanceLock&) = delete;
    ~InstanceLock() { release(); }

    /// Says on the standard output why it was not taken. Block SIGUSR2 before: another start may
    /// send it at any time from here on.
    Result take();
    /// Safe in a signal handler.
    void release();

private:
    void writeHolder() const;

    const std::string path_;
    int file_ = -1;
};
