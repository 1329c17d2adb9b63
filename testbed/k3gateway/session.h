// One client, as frames that come and go: what carries them is not known here. Nothing ever waits.
#pragma once

#include <set>

#include "testbed/gateway/packet.h"
#include "testbed/k3gateway/eap.h"
#include "testbed/k3gateway/ppp.h"

namespace k3gateway {

class Session {
public:
    using Clock = std::chrono::steady_clock;

    struct Outgoing {
        std::string bytes;
        bool raw;  // bytes for the connection itself, not a frame
    };

    /// Begins to negotiate. The number is for the output. Requests are repeated where frames can
    /// get lost.
    Session(int number, const Options& options, bool repeats, Clock::time_point now);

    /// A frame from the client, with its flag byte.
    void receive(std::string_view frame, Clock::time_point now);
    /// Does what is due, and tells when there is more.
    void serve(Clock::time_point now);
    Clock::time_point deadline() const;
    /// An IP packet from the network. Dropped unless the client has come so far.
    void sendPacket(std::string_view packet);
    /// Asks the client to leave.
    void dismiss();
    /// What is to be sent now.
    std::vector<Outgoing> take() { return std::exchange(outgoing_, {}); }

    /// When packets began to pass; the clock's beginning if they don't.
    Clock::time_point openSince() const { return isOpen() ? opened_ : Clock::time_point(); }
    /// Once everything is sent, the connection may be closed.
    bool ended() const { return ended_; }
    /// Prints why, and how much was sent.
    void end(const std::string& reason);

private:
    struct Request {
        Protocol protocol;
        std::string packet;
    };
    struct Ciphers {
        FrameCipher sending, receiving;
    };

    bool isOpen() const { return stage_ == Stage::tunnel && !silent_ && !ended_; }
    void begin();
    /// False when nothing more is to be sent.
    bool enter(Stage stage);
    void takeFrame(const Frame& frame, bool encrypted);
    void takeLcp(const Packet& packet, bool encrypted);
    void takeIpcp(const Packet& packet);
    void takePacket(std::string_view packet);
    void authenticate();
    void configure();
    void openNetwork();
    void encryptAnswers();
    void sendLcp(unsigned char code);

    void ask(Protocol protocol, const std::string& packet);
    void send(Protocol protocol, std::string_view content);
    void deliver(std::string frame);
    void log(const std::string& text) const;

    const int number_;
    Options options_;
    const bool repeats_;
    Stage stage_ = Stage::none;
    std::set<Stage> seen_;  // stages whose faults are done with
    bool silent_ = false, ended_ = false;
    Clock::time_point now_, opened_;
    std::vector<Outgoing> outgoing_;

    std::optional<Eap> eap_;
    std::optional<Ciphers> ciphers_;

    // LCP, then IPCP: what either side asked for, and whether the other agreed.
    bool agreed_ = false, clientAgreed_ = false;
    Packet lastLcp_{};  // the client's last Configure-Request

    std::optional<Request> request_;  // not answered yet
    Clock::time_point nextRepeat_ = Clock::time_point::max();
    Clock::time_point nextEcho_ = Clock::time_point::max();

    unsigned frames_ = 0;  // counted for the faults
    std::optional<std::string> held_;
    Clock::time_point heldUntil_ = Clock::time_point::max();

    std::vector<std::string> answers_;  // encrypted already, the last one first

    testbed::Traffic received_, delivered_;
    int refused_ = 0, echoes_ = 0, echoReplies_ = 0;
};

}  // namespace k3gateway
