// One command at a time, in all programs of the machine, whatever becomes of them.
#include <semaphore.h>
#include <sys/mman.h>
#include <sys/wait.h>

#include <csignal>
#include <random>
#include <thread>

#include "core/messages/codes.h"
#include "core/tests/hub.h"

namespace {

using namespace std::chrono_literals;

/// The semaphore as programs know it that do not mark what they hold.
class Semaphore {
public:
    Semaphore() : semaphore_(sem_open("/kvr_sem", 0)) {}
    ~Semaphore() { sem_close(semaphore_); }
    bool take() { return sem_trywait(semaphore_) == 0; }
    bool waitToTake(std::chrono::seconds limit) {
        const timespec end{std::time(nullptr) + limit.count(), 0};
        return sem_timedwait(semaphore_, &end) == 0;
    }
    void give() { sem_post(semaphore_); }
    int value() const {
        int value = -1;
        sem_getvalue(semaphore_, &value);
        return value;
    }

private:
    sem_t* const semaphore_;
};

/// What the processes of a test see of each other.
struct Shared {
    std::atomic<int> holder, commands, intruders;

    static Shared& make() {
        void* const memory = mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE,
                                  MAP_SHARED | MAP_ANONYMOUS, -1, 0);
        return *new (memory) Shared{};
    }
};

pid_t startHolder(Shared& shared) {
    const pid_t process = fork();
    if (process != 0) return process;
    CommandLock lock;
    for (;;) {
        if (!lock.tryAcquireFor(10s)) _exit(1);
        const int self = getpid();
        shared.holder = self;
        for (int i = 0; i < 100; ++i) shared.intruders += shared.holder != self;
        ++shared.commands;
        lock.release();
    }
}

TEST_F(HubTest, LockOutlivesItsHolders) {
    Shared& shared = Shared::make();
    pid_t processes[3];
    for (pid_t& process : processes) process = startHolder(shared);
    std::mt19937 random(1);
    for (int killed = 0; killed < 100 || shared.commands < 1000; ++killed) {
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 5000));
        pid_t& victim = processes[random() % 3];
        kill(victim, SIGKILL);
        waitpid(victim, nullptr, 0);
        victim = startHolder(shared);
    }
    for (const pid_t process : processes) {
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }
    EXPECT_EQ(shared.intruders, 0);

    CommandLock lock;
    EXPECT_TRUE(lock.tryAcquire());
    lock.release();
    EXPECT_EQ(Semaphore().value(), 1);
}

TEST_F(HubTest, LockRespectsThoseWhoOnlyKnowTheSemaphore) {
    CommandLock lock, other;
    Semaphore semaphore;
    ASSERT_TRUE(semaphore.take());
    EXPECT_FALSE(lock.tryAcquire());
    semaphore.give();

    EXPECT_TRUE(lock.tryAcquire());
    EXPECT_FALSE(lock.tryAcquire());
    EXPECT_FALSE(other.tryAcquire());
    EXPECT_FALSE(semaphore.take());
    EXPECT_FALSE(other.release());
    semaphore.give();  // somebody frees it in our place
    EXPECT_TRUE(CommandLock::releaseAtExit());
    EXPECT_FALSE(CommandLock::releaseAtExit());
    EXPECT_EQ(semaphore.value(), 1);
}

TEST_F(HubTest, LockOutlivesThoseWhoCutItOff) {
    CommandLock lock;
    constexpr char file[] = "/dev/shm/sem.kvr_sem";
    for (const off_t size : {0, 3, 8}) {
        EXPECT_EQ(truncate(file, size), 0);
        EXPECT_TRUE(lock.tryAcquire());
        EXPECT_FALSE(Semaphore().take());
        EXPECT_EQ(truncate(file, size), 0);
        EXPECT_TRUE(lock.release());
    }
    const pid_t other = fork();
    if (other == 0) {
        if (setuid(ivan + 1)) _exit(1);
        while (truncate(file, 0) == 0) continue;
        _exit(2);
    }
    for (int i = 0; i < 100'000; ++i)
        if (lock.tryAcquire()) lock.release();
    EXPECT_EQ(waitpid(other, nullptr, WNOHANG), 0);
    kill(other, SIGKILL);
    waitpid(other, nullptr, 0);

    EXPECT_TRUE(lock.tryAcquire());
    Semaphore semaphore;
    EXPECT_FALSE(semaphore.take());
    std::thread holder([&] {
        std::this_thread::sleep_for(20ms);
        lock.release();
    });
    EXPECT_TRUE(semaphore.waitToTake(5s)) << "nobody woke it up";
    holder.join();
    semaphore.give();
}

TEST_F(HubTest, ThreadsWaitForEachOtherButNobodyForHimself) {
    addProfile("office");
    FrontEnd hub;
    Bag connect = bagOf({{Param::Name, "office"}}), none;
    std::thread other;
    std::atomic<bool> waiting = true;
    hub.answer = [&](const std::string&) {
        EXPECT_EQ(hub.SendCommand(Command::ResetParameters, none), kvr::result::busy);
        // Needs no lock, and leaves that of the others alone.
        EXPECT_EQ(hub.SendCommand(Command::SetGuiSettings, none), 0);
        EXPECT_EQ(Semaphore().value(), 0);
        other = std::thread([&] {
            EXPECT_EQ(hub.SendCommand(Command::ResetParameters, none), 0);
            waiting = false;
        });
        std::this_thread::sleep_for(100ms);
        EXPECT_TRUE(waiting);
        return "";
    };
    EXPECT_EQ(hub.SendCommand(Command::Connect, connect), kvr::result::terminatedByUser);
    other.join();
    EXPECT_EQ(Semaphore().value(), 1);
}

}  // namespace
