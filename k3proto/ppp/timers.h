// What a connection does later, on the thread that fires the timers.
#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <utility>

namespace PPP {

/// How long things take. Tests have less time.
struct Times {
    std::chrono::milliseconds restart{3000};  // until a request is repeated
    std::chrono::milliseconds echo{10'000};   // between questions whether the gateway is there
    std::chrono::milliseconds quiet{5000};    // without any frame; the seventh in a row is too much
    std::chrono::milliseconds paused{100};    // between looks at the socket without a network
    std::chrono::milliseconds noNetwork{5000};  // that an attempt without a network takes
    std::chrono::milliseconds second{1000};     // in which the settings count
    std::chrono::milliseconds login{60'000};    // until the gateway goes on with it
};

class Timer;

class Timers {
public:
    using Clock = std::chrono::steady_clock;

    explicit Timers(std::function<Clock::time_point()> now = Clock::now) : now_(std::move(now)) {}
    Timers(const Timers&) = delete;
    Timers& operator=(const Timers&) = delete;

    Clock::time_point now() const { return now_(); }
    /// When the next one is due; the end of time without one.
    Clock::time_point next() const {
        return running_.empty() ? Clock::time_point::max() : running_.begin()->first;
    }
    /// Does what is due, in its order.
    void fire();

private:
    friend class Timer;
    const std::function<Clock::time_point()> now_;
    std::multimap<Clock::time_point, Timer*> running_;
};

/// Acts once for each start.
class Timer {
public:
    Timer(Timers& timers, std::function<void()> action)
        : timers_(timers), action_(std::move(action)), place_(timers.running_.end()) {}
    Timer(const Timer&) = delete;
    Timer& operator=(const Timer&) = delete;
    ~Timer() { stop(); }

    /// From now on, also when it runs already.
    void start(Timers::Clock::duration delay) {
        stop();
        place_ = timers_.running_.emplace(timers_.now() + delay, this);
    }
    void stop() {
        if (isRunning()) timers_.running_.erase(std::exchange(place_, timers_.running_.end()));
    }
    bool isRunning() const { return place_ != timers_.running_.end(); }

private:
    friend class Timers;
    Timers& timers_;
    const std::function<void()> action_;
    std::multimap<Timers::Clock::time_point, Timer*>::iterator place_;
};

inline void Timers::fire() {
    while (next() <= now()) {
        Timer& first = *running_.begin()->second;
        first.stop();
        first.action_();
    }
}

}  // namespace PPP
