#include "core/hub/commandsemaphore.h"

#include <fcntl.h>
#include <linux/futex.h>
#include <semaphore.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <stdexcept>
#include <string>
#include <tuple>

#include "core/log/log.h"

namespace {

int openSemaphore() {
    // The C library makes it whole before others see it.
    sem_t* const semaphore = sem_open("/kvr_sem", O_CREAT, 0666, 1);
    if (semaphore != SEM_FAILED) sem_close(semaphore);
    const int file = semaphore == SEM_FAILED
                         ? -1
                         : open("/dev/shm/sem.kvr_sem", O_RDWR | O_NOFOLLOW | O_CLOEXEC);
    if (file >= 0) return openToAll(file);
    const std::string text =
        std::string("Failed to create UI command handler lock: ") + std::strerror(errno);
    kvr::log::debug("HUI::%s: %s") % "HUI" % text;
    throw std::runtime_error(text);
}

}  // namespace

int openToAll(int file) {
    struct stat status;
    if (file >= 0 && fstat(file, &status) == 0 && status.st_uid == geteuid() &&
        S_ISREG(status.st_mode) && status.st_nlink == 1 && (status.st_mode & 0666) != 0666)
        fchmod(file, 0666);
    return file;
}

CommandSemaphore::CommandSemaphore()
    : file_(openSemaphore()),
      memory_(mmap(nullptr, sizeof(sem_t), PROT_READ | PROT_WRITE, MAP_SHARED, file_, 0)) {}

CommandSemaphore::~CommandSemaphore() {
    munmap(memory_, sizeof(sem_t));
    close(file_);
}

std::optional<std::int32_t> CommandSemaphore::value() const {
    std::int32_t value;
    if (pread(file_, &value, sizeof value, 0) != sizeof value) return {};
    return value;
}

/// In one step, as the C library does it. Then somebody who sleeps until it is free looks again.
void CommandSemaphore::change(int operation, int number) {
    syscall(SYS_futex, memory_, FUTEX_WAKE_OP, 1, nullptr, memory_,
            FUTEX_OP(operation, number, FUTEX_OP_CMP_EQ, 0));
}

bool CommandSemaphore::isFree() const {
    return value() > 0;
}

bool CommandSemaphore::tryTake() {
    if (!isFree()) return false;
    change(FUTEX_OP_ADD, -1);
    const auto left = value();
    if (left >= 0) return true;
    if (left) change(FUTEX_OP_ADD, 1);  // somebody was quicker
    return false;
}

void CommandSemaphore::free() {
    if (!isFree()) change(FUTEX_OP_SET, 1);
}

void CommandSemaphore::repair() {
    struct stat status;
    if (fstat(file_, &status) != 0 || status.st_size >= static_cast<off_t>(sizeof(sem_t))) return;
    sem_t whole;
    sem_init(&whole, 1, 1);
    std::ignore = pwrite(file_, &whole, sizeof whole, 0);
}
