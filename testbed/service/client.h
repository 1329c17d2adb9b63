// The far end of the service's sockets: a client, and a request of his that wants an answer.
#pragma once

#include <sys/types.h>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>

#include "core/socket/container.h"
#include "testbed/service/messages.h"

namespace service {

/// Nobody waits for a client: what he is told goes out on a thread of his own.
class Client {
public:
    /// The socket at the path has to be the user's. While he is busy, he hears something at least
    /// this often: clients give up after a minute of silence.
    Client(const std::string& path, uid_t user,
           std::chrono::milliseconds patience = std::chrono::seconds(20));
    Client(const Client&) = delete;
    Client& operator=(const Client&) = delete;
    /// What he does not take at once is lost.
    ~Client();

    uid_t user() const { return user_; }
    /// False: somebody else has the path now, or he has started anew.
    bool isAt(const std::string& path) const;
    void tell(Tell type, std::string_view content = {});
    /// His socket is closed, or he has not read for long.
    bool gone() const { return gone_; }

private:
    friend class Busy;
    void deliver(const std::stop_token& stop);
    bool send(const Container& datagram, const std::stop_token& stop);

    const uid_t user_;
    const std::chrono::milliseconds patience_;
    const int file_, socket_;  // his, and one that is connected to it
    std::atomic<bool> gone_;
    std::atomic<int> awaited_ = 0;
    std::mutex mutex_;  // guards the queue
    std::condition_variable_any filled_;
    std::deque<Container> queue_;
    std::size_t queued_ = 0;  // bytes in it
    std::jthread thread_;
};

/// As long as it lives, a client waits for something.
class Busy {
public:
    explicit Busy(std::shared_ptr<Client> client) : client_(std::move(client)) {
        ++client_->awaited_;
    }
    Busy(Busy&&) = default;
    Busy& operator=(Busy&& other) {
        client_.swap(other.client_);
        return *this;
    }
    ~Busy() {
        if (client_) --client_->awaited_;
    }
    const std::shared_ptr<Client>& client() const { return client_; }

private:
    std::shared_ptr<Client> client_;  // null once it is moved
};

/// A request gets exactly one final answer: the result of finish(), or a failure when it goes
/// without one.
class Request {
public:
    explicit Request(std::shared_ptr<Client> client) : asker_(std::move(client)) {}
    Request(Request&&) = default;
    Request& operator=(Request&&) = default;
    ~Request() { finish(-4); }

    void finish(int result);
    const std::shared_ptr<Client>& client() const { return asker_.client(); }

private:
    Busy asker_;  // without a client once it is finished
};

}  // namespace service
