// One of the service's sockets.
//
// A message comes as a header of two numbers, its type and the length of its content, and then the
// content in as many datagrams as it takes. Header and content are each masked as a whole. Messages
// of several senders come mixed.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <thread>

#include "core/socket/unixsocket.h"
#include "testbed/service/client.h"
#include "testbed/service/reader.h"

namespace service {

/// By the handler of this thread's message: that time is not the sender's fault.
inline thread_local std::chrono::nanoseconds waitedForOthers{};

class Channel {
public:
    /// Called for one message at a time. What it throws is logged.
    using Handler = std::function<void(const std::shared_ptr<Client>& sender, std::uint32_t type,
                                       Reader content)>;

    Channel(const std::string& path, Handler handler);
    Channel(const Channel&) = delete;
    Channel& operator=(const Channel&) = delete;
    ~Channel();

private:
    struct Sender {
        std::shared_ptr<Client> client;
        std::uint32_t type = 0, missing = 0;  // of the message that has begun
        Container content;
        std::chrono::steady_clock::time_point latest;
    };

    /// Others may have a folder of their own at the same path.
    using Address = std::pair<std::string, uid_t>;

    void run();
    Sender& senderAt(const Address& address);
    void makeRoomFor(const Address& address);
    void take(Sender& sender, Container& datagram);

    UnixSocket socket_;
    const Handler handler_;
    std::map<Address, Sender> senders_;
    std::atomic<bool> running_ = true;
    std::thread thread_;
};

}  // namespace service
