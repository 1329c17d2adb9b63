// The named semaphore "kvr_sem", as the command lock uses it.
//
// All users may open its file, and so cut it off: whoever then touches its memory gets a SIGBUS,
// which ends him. Here only the kernel touches it, whose calls fail instead. The C library keeps
// the value in the first four bytes.
#pragma once

#include <cstdint>
#include <optional>

/// For all users, whatever this process takes away from the files that it makes. Only a file that
/// it has made itself: others may put links into the folder. Answers the file.
int openToAll(int file);

class CommandSemaphore {
public:
    /// Makes it, free, when it is missing. Throws std::runtime_error when it cannot be opened.
    CommandSemaphore();
    CommandSemaphore(const CommandSemaphore&) = delete;
    CommandSemaphore& operator=(const CommandSemaphore&) = delete;
    ~CommandSemaphore();

    bool isFree() const;
    bool tryTake();
    /// Frees it, whoever holds it. May be called from a signal handler.
    void free();
    /// Makes a new one of what has been cut off. One process at a time.
    void repair();

private:
    std::optional<std::int32_t> value() const;  // nothing: it has been cut off
    void change(int operation, int number);

    const int file_;
    void* const memory_;
};
