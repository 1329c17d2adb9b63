#include "gui/app/unixsignals.h"

#include <execinfo.h>
#include <sys/signalfd.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QSocketNotifier>
#include <array>
#include <atomic>
#include <csignal>
#include <cstdlib>
#include <memory>
#include <thread>

#include "core/hub/commandlock.h"
#include "core/log/log.h"
#include "gui/app/instancelock.h"

namespace unixsignals {

namespace {

constexpr unsigned int patience = 1;  // seconds

std::atomic<InstanceLock*> instanceLock = nullptr;
std::atomic<bool> hasLimit = false;  // of endWithin()

sigset_t set(std::initializer_list<int> numbers) {
    sigset_t out;
    sigemptyset(&out);
    for (const int number : numbers) sigaddset(&out, number);
    return out;
}

const sigset_t ending = set({SIGTERM, SIGINT, SIGQUIT});
const sigset_t showing = set({SIGUSR2});

/// Others wait for these. Safe in a signal handler.
void releaseLocks() {
    CommandLock::releaseAtExit();
    if (InstanceLock* lock = instanceLock) lock->release();
}

void logStack() {
    std::array<void*, 25> frames;
    const int count = backtrace(frames.data(), frames.size());
    const std::unique_ptr<char*, decltype(&std::free)> lines(
        backtrace_symbols(frames.data(), count), std::free);
    for (int i = 0; lines && i < count; ++i) kvr::log::info("%s") % lines.get()[i];
}

/// Whatever the other threads are at: one may be logging for ever, then the alarm ends the process.
[[noreturn]] void end(int signal, bool crashed) {
    releaseLocks();
    std::signal(SIGALRM, SIG_DFL);
    alarm(patience);
    if (crashed) logStack();
    kvr::log::info("Kavrel Velt Client GUI terminated on signal %d") % signal;
    _exit(crashed ? 0 : signal);
}

void crash(int signal) {
    end(signal, signal == SIGABRT || signal == SIGSEGV);
}

}  // namespace

void block() {
    pthread_sigmask(SIG_BLOCK, &ending, nullptr);
    pthread_sigmask(SIG_BLOCK, &showing, nullptr);
    for (const int ignored : {SIGHUP, SIGUSR1}) std::signal(ignored, SIG_IGN);
    // The browser that opens a link, for instance, would inherit all of this.
    pthread_atfork(nullptr, nullptr, unblock);
}

void unblock() {
    for (const int ignored : {SIGHUP, SIGUSR1}) std::signal(ignored, SIG_DFL);
    pthread_sigmask(SIG_UNBLOCK, &ending, nullptr);
    pthread_sigmask(SIG_UNBLOCK, &showing, nullptr);
}

void endProgramWith(std::function<void(int)> askToEnd, InstanceLock& lock) {
    instanceLock = &lock;
    std::thread([askToEnd = std::move(askToEnd)] {
        int signal = 0;
        sigwait(&ending, &signal);
        askToEnd(signal);
        sleep(patience);
        if (!hasLimit) end(signal, false);
    }).detach();
}

void endWithin(unsigned int seconds) {
    hasLimit = true;
    if (InstanceLock* lock = instanceLock) lock->release();
    std::signal(SIGALRM, crash);
    alarm(seconds);
}

void traceCrashes(InstanceLock& lock) {
    instanceLock = &lock;
    // The first call loads a library, for which a crashed program may have no memory.
    void* frame;
    backtrace(&frame, 1);
    for (const int signal : {SIGILL, SIGTRAP, SIGFPE, SIGSYS, SIGBUS, SIGABRT, SIGSEGV})
        std::signal(signal, crash);
}

void showProgramWith(const std::function<void()>& show) {
    const int file = signalfd(-1, &showing, SFD_CLOEXEC | SFD_NONBLOCK);
    auto* const notifier = new QSocketNotifier(file, QSocketNotifier::Read, qApp);
    QObject::connect(notifier, &QSocketNotifier::activated, [=] {
        signalfd_siginfo signal;
        while (read(file, &signal, sizeof signal) == sizeof signal) show();
    });
}

}  // namespace unixsignals
