#include "core/socket/unlingering.h"

#include <unistd.h>

namespace {

// One that nobody else needs and that harms nobody: without a handler it is ignored, and a program
// that has one of its own, which then serves as well, expects it at any time.
constexpr int interruption = SIGURG;

/// An ignored signal interrupts nothing.
void ensureHandler() {
    struct sigaction action;
    sigaction(interruption, nullptr, &action);
    if (action.sa_handler != SIG_DFL && action.sa_handler != SIG_IGN) return;
    action = {};
    action.sa_handler = [](int) {};
    action.sa_flags = SA_RESTART;  // should another thread ever get one
    sigaction(interruption, &action, nullptr);
}

}  // namespace

Unlingering::Unlingering() {
    ensureHandler();
    sigset_t wanted;
    sigemptyset(&wanted);
    sigaddset(&wanted, interruption);
    pthread_sigmask(SIG_UNBLOCK, &wanted, &blocked_);

    sigevent event = {};
    event.sigev_notify = SIGEV_THREAD_ID;  // other threads notice nothing
    event.sigev_signo = interruption;
    event._sigev_un._tid = gettid();
    isRunning_ = timer_create(CLOCK_MONOTONIC, &event, &timer_) == 0;
    // Again and again: the first may come before the thread waits.
    constexpr timespec pause{0, 1'000'000};
    constexpr itimerspec times{pause, pause};
    if (isRunning_) timer_settime(timer_, 0, &times, nullptr);
}

Unlingering::~Unlingering() {
    if (isRunning_) timer_delete(timer_);  // what it has sent arrives before this returns
    pthread_sigmask(SIG_SETMASK, &blocked_, nullptr);
}
