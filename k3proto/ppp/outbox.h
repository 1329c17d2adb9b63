// Frames on their way to the gateway. Any thread may add some; the connection's thread sends them.
#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "k3crypto/interfaces.h"
#include "k3proto/ppp/framing.h"
#include "k3proto/ppp/networks.h"
#include "k3proto/wakeup.h"

namespace PPP {

/// How frames travel.
enum class Framing {
    records,  // each in a record or datagram, after plainFrame or encryptedFrame
    line,     // as toLine() makes them, never encrypted
};
constexpr char plainFrame = 0, encryptedFrame = 1;

class Outbox {
public:
    explicit Outbox(K3Proto::Wakeup& wakeup, Framing framing = Framing::records)
        : wakeup_(wakeup), framing_(framing) {}

    void send(Proto proto, std::string_view payload);
    /// For the tunnel's packets. False: it was dropped, since the network is closed, the packet has
    /// no place in it, or too many are waiting.
    bool sendPacket(std::string_view packet);

    /// From now on everything is encrypted, but for EAP.
    void encrypt(std::shared_ptr<K3Proto::Session> session);
    /// Packets may go to these networks, or anywhere.
    void openNetwork(std::optional<Networks> networks);
    void closeNetwork();
    /// Forgets everything, for the next connection.
    void reset();

    /// What waits. It lives until the next call.
    std::span<const std::string> take();
    /// Whether nothing waits. If so, the next frame wakes the thread that sends.
    bool sleep();

private:
    /// With the lock on `sending_`.
    void add(Proto proto, std::string_view payload);

    K3Proto::Wakeup& wakeup_;
    const Framing framing_;

    // Encryption numbers the frames, and they leave in this order: one lock holds both together.
    std::mutex sending_;
    std::shared_ptr<K3Proto::Session> session_;
    bool open_ = false;
    std::optional<Networks> networks_;  // nothing: anywhere
    std::string next_;                  // the frame in the making

    // The thread that takes the frames must not wait for encryption. Locked after the other.
    std::mutex waiting_;
    std::vector<std::string> frames_, taken_;  // only grow, so that their memory is used again
    std::atomic<std::size_t> count_ = 0;       // of the frames that wait
    bool asleep_ = false;                      // that thread
};

}  // namespace PPP
