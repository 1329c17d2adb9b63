#include "core/hub/commandlock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <stdexcept>
#include <string>
#include <thread>

#include "core/log/log.h"

namespace {

constexpr char markPath[] = "/dev/shm/kvr_sem.holder";

// States of a lock that no thread holds.
constexpr int nobody = 0, changing = -1;

// Of all that there are in this process, only one can hold the semaphore.
std::atomic<CommandLock*> held = nullptr;

/// Others' files are opened without O_CREAT, which the kernel may refuse for them. -1: somebody
/// keeps it from us, and the semaphore has to do.
int openMark() {
    constexpr int flags = O_RDWR | O_NOFOLLOW | O_CLOEXEC;
    int file = open(markPath, flags);
    if (file < 0 && errno == ENOENT) file = open(markPath, flags | O_CREAT | O_EXCL, 0666);
    if (file < 0 && errno == EEXIST) file = open(markPath, flags);
    return openToAll(file);
}

bool isMarked(int file) {
    struct stat status;
    return fstat(file, &status) == 0 && status.st_size > 0;
}

void mark(int file, bool marked) {
    while (ftruncate(file, marked) != 0 && errno == EINTR) {
    }
}

}  // namespace

CommandLock::CommandLock() : mark_(openMark()) {}

CommandLock::~CommandLock() {
    release();
    if (mark_ >= 0) close(mark_);
}

bool CommandLock::tryAcquire() {
    int state = nobody;
    if (!holder_.compare_exchange_strong(state, changing)) return false;
    const bool acquired = mark_ < 0 ? semaphore_.tryTake() : acquireMarked();
    if (acquired) held = this;
    holder_ = acquired ? gettid() : nobody;
    return acquired;
}

/// A process may die after each step. The mark says that the semaphore is this process's to give
/// back, so it is there before the semaphore is taken and until it is given back.
bool CommandLock::acquireMarked() {
    if (flock(mark_, LOCK_EX | LOCK_NB) != 0) return false;
    semaphore_.repair();
    if (isMarked(mark_)) semaphore_.free();
    const bool isFree = semaphore_.isFree();
    mark(mark_, isFree);
    if (isFree && semaphore_.tryTake()) return true;
    mark(mark_, false);
    flock(mark_, LOCK_UN);
    return false;
}

bool CommandLock::tryAcquireFor(std::chrono::milliseconds time) {
    const auto end = std::chrono::steady_clock::now() + time;
    while (!tryAcquire()) {
        if (std::chrono::steady_clock::now() >= end) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return true;
}

bool CommandLock::release() {
    int state = holder_;
    if (state <= nobody || !holder_.compare_exchange_strong(state, changing)) return false;
    held = nullptr;
    semaphore_.free();
    if (mark_ >= 0) {
        mark(mark_, false);
        flock(mark_, LOCK_UN);
    }
    holder_ = nobody;
    return true;
}

bool CommandLock::isHeldByThisThread() const {
    return holder_ == gettid();
}

bool CommandLock::releaseAtExit() {
    CommandLock* const lock = held;
    return lock && lock->release();
}
