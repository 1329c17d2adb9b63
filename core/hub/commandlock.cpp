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

constexpr char semaphorePath[] = "/dev/shm/sem.kvr_sem";  // of "/kvr_sem", for the C library
constexpr char markPath[] = "/dev/shm/kvr_sem.holder";

// States of a lock that no thread holds.
constexpr int nobody = 0, changing = -1;

// Of all that there are in this process, only one can hold the semaphore.
std::atomic<CommandLock*> held = nullptr;

/// For all users, whatever this process takes away from the files that it makes. Only a file that
/// it has made itself: others may put links into the folder.
int shared(int file) {
    struct stat status;
    if (file >= 0 && fstat(file, &status) == 0 && status.st_uid == geteuid() &&
        S_ISREG(status.st_mode) && status.st_nlink == 1 && (status.st_mode & 0666) != 0666)
        fchmod(file, 0666);
    return file;
}

sem_t* openSemaphore() {
    sem_t* const semaphore = sem_open("/kvr_sem", O_CREAT, 0666, 1);
    if (semaphore == SEM_FAILED) {
        const std::string text =
            std::string("Failed to create UI command handler lock: ") + std::strerror(errno);
        kvr::log::debug("HUI::%s: %s") % "HUI" % text;
        throw std::runtime_error(text);
    }
    const int file = shared(open(semaphorePath, O_RDWR | O_NOFOLLOW | O_CLOEXEC));
    if (file >= 0) close(file);
    return semaphore;
}

/// Others' files are opened without O_CREAT, which the kernel may refuse for them. -1: somebody
/// keeps it from us, and the semaphore has to do.
int openMark() {
    constexpr int flags = O_RDWR | O_NOFOLLOW | O_CLOEXEC;
    int file = open(markPath, flags);
    if (file < 0 && errno == ENOENT) file = open(markPath, flags | O_CREAT | O_EXCL, 0666);
    if (file < 0 && errno == EEXIST) file = open(markPath, flags);
    return shared(file);
}

bool isMarked(int file) {
    struct stat status;
    return fstat(file, &status) == 0 && status.st_size > 0;
}

void mark(int file, bool marked) {
    while (ftruncate(file, marked) != 0 && errno == EINTR) {
    }
}

/// Nothing, when somebody has already done so for its holder.
void giveBack(sem_t* semaphore) {
    int value = 0;
    if (sem_getvalue(semaphore, &value) == 0 && value == 0) sem_post(semaphore);
}

}  // namespace

CommandLock::CommandLock() : semaphore_(openSemaphore()), mark_(openMark()) {}

CommandLock::~CommandLock() {
    release();
    sem_close(semaphore_);
    if (mark_ >= 0) close(mark_);
}

bool CommandLock::tryAcquire() {
    int state = nobody;
    if (!holder_.compare_exchange_strong(state, changing)) return false;
    const bool acquired = mark_ < 0 ? sem_trywait(semaphore_) == 0 : acquireMarked();
    if (acquired) held = this;
    holder_ = acquired ? gettid() : nobody;
    return acquired;
}

/// A process may die after each step. The mark says that the semaphore is this process's to give
/// back, so it is there before the semaphore is taken and until it is given back.
bool CommandLock::acquireMarked() {
    if (flock(mark_, LOCK_EX | LOCK_NB) != 0) return false;
    if (isMarked(mark_)) giveBack(semaphore_);
    int value = 0;
    sem_getvalue(semaphore_, &value);
    mark(mark_, value > 0);
    if (value > 0 && sem_trywait(semaphore_) == 0) return true;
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
    giveBack(semaphore_);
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
