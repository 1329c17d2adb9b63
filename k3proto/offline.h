// The client without a network that client.h promises.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>

#include "k3proto/client_impl.h"

namespace K3Proto {

/// One connection at a time in a process. A failure is not followed by onDisconnected.
class ClientImplFake : public ClientImplBase {
public:
    ClientImplFake(ICredProvider& credentials, IStatusMonitor& status, IDataMonitor* data,
                   std::chrono::milliseconds second = std::chrono::seconds(1))
        : credentials_(credentials), status_(status), data_(data), second_(second) {}

    void connect(const Settings& settings) override;
    /// The connection has ended when it returns, except within a callback.
    void disconnect() override;
    Status getStatus() const override { return Status::StatusIdle; }
    SessionStat getSessionStat() const override;
    bool sendData(std::string_view) override { return false; }
    void setNetworkAvailable(bool) override {}

private:
    /// Why it failed, if it did.
    std::optional<Error> play(const Settings& settings);

    ICredProvider& credentials_;
    IStatusMonitor& status_;
    IDataMonitor* const data_;
    const std::chrono::milliseconds second_;
    std::mutex mutex_;
    std::condition_variable left_;
    std::atomic<bool> leaves_ = false;
    Worker worker_;
};

}  // namespace K3Proto
