// What is behind Client: one thread for each connection, from connect() until the client is idle
// again. It makes one attempt after the other and calls the monitors. Other threads send packets,
// and leave it notes.
#pragma once

#include "k3proto/attempt.h"
#include "k3proto/worker.h"

namespace K3Proto {

class ClientImplBase {
public:
    virtual ~ClientImplBase() = default;
    virtual void connect(const Settings& settings) = 0;
    virtual void disconnect() = 0;
    virtual Status getStatus() const = 0;
    virtual SessionStat getSessionStat() const = 0;
    virtual bool sendData(std::string_view packet) = 0;
    virtual void setNetworkAvailable(bool available) = 0;
};

class ClientImpl : public ClientImplBase {
public:
    ClientImpl(ICredProvider& credentials, IStatusMonitor& status, IDataMonitor* data,
               int vpnServerHandle = 0, const PPP::Times& times = {});
    ~ClientImpl() override;

    void connect(const Settings& settings) override;
    void disconnect() override;
    Status getStatus() const override { return shared_.status; }
    SessionStat getSessionStat() const override { return shared_.traffic.read(); }
    bool sendData(std::string_view packet) override;
    void setNetworkAvailable(bool available) override;

private:
    void run(const Settings& settings);
    struct Outcome {
        Error error;
        bool connected = false, lackedKeys = false;
    };
    Outcome attempt(const Settings& settings);
    bool mayReconnect(Error error, int& failures) const;
    /// False: the user left meanwhile.
    bool wait(std::chrono::milliseconds time);
    void end(std::optional<Error> error = {});

    const Attempt::Owner owner_;
    const int vpnServerHandle_;
    const PPP::Times times_;
    Shared shared_;
    std::atomic<int> reconnectAttempts_ = 0;
    std::mutex calls_;  // neither connect() nor disconnect() misses the other
    Worker worker_;
};

}  // namespace K3Proto
