// Frames on their way to the gateway. Any thread may add some; the connection's thread sends them.
#pragma once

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
    ~Outbox() { reset(); }

    void send(Proto proto, std::string_view payload);
    /// For the tunnel's packets. False: it was dropped, since the network is closed, the packet has
    /// no place in it, or too many are waiting.
    bool sendPacket(std::string_view packet);

    /// Packets may go to these networks, or anywhere.
    void openNetwork(std::optional<Networks> networks);
    void closeNetwork();

    // What follows is for the connection's thread.

    /// From now on everything is encrypted, but for EAP. What waits belongs to the session before.
    void encrypt(std::shared_ptr<K3Proto::Session> session);
    /// Forgets everything, for the next connection.
    void reset();
    /// What waits, encrypted: several at once take hardly longer than one. It lives until the next
    /// call.
    std::span<const std::string> take();
    /// Whether nothing waits. If so, the next frame wakes the thread.
    bool sleep();

private:
    void add(std::unique_lock<std::mutex> lock, Proto proto, std::string_view payload);
    void encrypt(std::span<std::string> frames);

    K3Proto::Wakeup& wakeup_;
    const Framing framing_;

    std::mutex mutex_;
    std::shared_ptr<K3Proto::Session> session_;
    bool open_ = false;
    bool toldClosed_ = false;                  // once until it opens: programs go on sending
    std::optional<Networks> networks_;         // nothing: anywhere
    std::vector<std::string> frames_, taken_;  // only grow, so that their memory is used again
    std::size_t count_ = 0;                    // of the frames that wait
    std::size_t encrypted_ = 0;                // so many of them are, by the session before
    bool asleep_ = false;                      // the connection's thread
};

}  // namespace PPP
