#include "core/hub/commandlock.h"

CommandLock::CommandLock() : semaphore_(nullptr), file_(-1) {}
CommandLock::~CommandLock() {}
bool CommandLock::tryAcquire() {
    return false;
}
void CommandLock::release() {}
bool CommandLock::isHeldByThisThread() const {
    return false;
}
bool CommandLock::releaseAtExit() {
    return false;
}
