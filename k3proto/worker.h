// A thread that is there only while there is something to do.
#pragma once

#include <functional>
#include <mutex>
#include <thread>
#include <utility>

namespace K3Proto {

class Worker {
public:
    Worker() = default;
    Worker(const Worker&) = delete;
    Worker& operator=(const Worker&) = delete;
    /// Waits for the end of the task.
    ~Worker() { wait(); }

    /// Until there is nothing to do. The task itself never waits for its own end.
    void wait() {
        if (thread_.joinable() && thread_.get_id() != std::this_thread::get_id()) thread_.join();
    }

    /// Does it now, or after the task that is about to end and may have called this.
    void run(std::function<void()> task) {
        const std::lock_guard lock(mutex_);
        next_ = std::move(task);
        if (std::exchange(running_, true)) return;
        if (thread_.joinable()) thread_.join();
        thread_ = std::thread([this] { work(); });
    }

private:
    void work() {
        while (const auto task = take()) task();
    }
    std::function<void()> take() {
        const std::lock_guard lock(mutex_);
        running_ = next_ != nullptr;
        return std::exchange(next_, nullptr);
    }

    std::mutex mutex_;
    std::function<void()> next_;
    bool running_ = false;
    std::thread thread_;
};

}  // namespace K3Proto
