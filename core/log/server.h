// The service's side of the log: receives the records that the Daemon targets of all processes
// send, and hands them to one target.
#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <thread>

#include "common/api.h"
#include "core/log/log.h"
#include "core/socket/unixsocket.h"

namespace kvr::log {

class KVR_API Server {
public:
    /// The Daemon targets send to /tmp/kvrlogm.soc. Throws std::runtime_error when the path cannot
    /// be bound. The target is called on a thread of the server.
    Server(const std::string& path, std::shared_ptr<Target> target);
    Server(const Server&) = delete;
    Server& operator=(const Server&) = delete;
    /// Waits for the record in hand.
    ~Server();

private:
    void run();

    UnixSocket socket_;
    const std::shared_ptr<Target> target_;
    std::atomic<bool> running_ = true;
    std::thread thread_;
};

}  // namespace kvr::log
