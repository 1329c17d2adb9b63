// One attempt to connect, and the connection if it succeeds.
#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "k3proto/connection/connection.h"
#include "k3proto/ppp/node.h"

namespace K3Proto {

/// What connect() was told.
struct Settings {
    ConnectionParams params;
    ClientId clientId;
    std::string clientCert, caChain, crls;
    int inactivitySeconds = 0, reconnectAttempts = 0, reconnectIntervalSeconds = 0;
};

/// Counted by several threads.
struct Traffic {
    struct alignas(64) Counter {  // so that threads which count different things don't meet
        std::atomic<std::uint64_t> packets = 0, bytes = 0;

        void count(std::size_t length) {
            packets.fetch_add(1, std::memory_order_relaxed);
            bytes.fetch_add(length, std::memory_order_relaxed);
        }
    };
    Counter sent, received, dropped;

    SessionStat read() const {
        return {sent.packets, received.packets, dropped.packets,
                sent.bytes,   received.bytes,   dropped.bytes};
    }
    std::uint64_t packets() const { return sent.packets + received.packets + dropped.packets; }
    void reset() {
        for (Counter* counter : {&sent, &received, &dropped}) counter->packets = counter->bytes = 0;
    }
};

/// Between the thread of a client and those that call it.
struct Shared {
    std::atomic<Status> status = Status::StatusIdle;
    std::atomic<bool> leaves = false;  // the user wants to disconnect
    std::atomic<bool> network = true;  // there is one
    Traffic traffic;
    Wakeup wakeup;
    PPP::Outbox outbox{wakeup};
};

class Attempt : ConnectionObserver, PPP::NodeObserver {
public:
    /// Whom it asks and tells.
    struct Owner {
        ICredProvider& credentials;
        IStatusMonitor& status;
        IDataMonitor* data;
    };

    Attempt(const Settings& settings, const Owner& owner, Shared& shared, const PPP::Times& times);
    ~Attempt() { shared_.outbox.reset(); }

    /// Returns when it is over, with the reason.
    Error run();
    bool wasConnected() const { return connected_; }
    /// Another attempt will do.
    bool lackedKeys() const { return node_.lacksKeys(); }

private:
    bool open();
    void transfer();
    void send();
    bool sendWaiting();
    void wait();
    void receive();
    void checkSilence();
    void checkInactivity();
    /// Whether only packets are lost by this error of the system: over UDP, echoes tell whether a
    /// gateway is still there. Nobody is behind a closed port.
    bool isPassing(int error) const;
    /// The gateway is out of reach.
    void fail(Error error);

    void onConnectionError(Error error) override { onDisconnecting(error); }
    void onNewData(std::span<const std::span<char>> frames) override { node_.receive(frames); }
    bool givenUp() const override { return shared_.leaves; }

    void onConnecting(ConnectingStage stage) override;
    void onConnected(const IpConfig& config) override;
    void onDisconnecting(Error error) override;
    void onNotify(Error error) override;
    void onPacket(std::string_view packet) override;

    const Settings& settings_;
    const Owner& owner_;
    Shared& shared_;
    const PPP::Times& times_;
    Error error_ = Error::UnknownError;
    bool connected_ = false, failed_ = false;

    PPP::Timers timers_;
    PPP::PppNode node_;
    std::unique_ptr<Connection> connection_;
    int socket_ = -1;

    std::span<const std::string> frames_;  // of the outbox, to be sent
    bool blocked_ = false;                 // until the socket takes more
    bool gathers_ = false;                 // more may follow at once
    PPP::Timer retry_, farewell_;

    PPP::Timers::Clock::time_point lastFrame_{};  // in either direction
    PPP::Timers::Clock::time_point lastPacket_{};
    std::uint64_t packets_ = 0;  // until then
    PPP::Timer silence_, inactivity_;
};

}  // namespace K3Proto
