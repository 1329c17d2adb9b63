// What LCP and IPCP have in common: either side asks for options until the other agrees.
#pragma once

#include "k3proto/ppp/automaton.h"
#include "k3proto/ppp/packet.h"
#include "k3proto/ppp/timers.h"

namespace PPP {

class Negotiation : Fsm::Actions {
public:
    Negotiation(const Negotiation&) = delete;
    Negotiation& operator=(const Negotiation&) = delete;

    /// A packet from the gateway. What makes no sense is logged and dropped.
    void receive(std::string_view bytes);
    bool isOpened() const { return fsm_.state() == State::opened; }

protected:
    struct Protocol {
        const char* name;
        std::uint8_t lastCode;
        int tries;  // of a request without an answer
    };

    Negotiation(const Protocol& protocol, Timers& timers, const Times& times);
    ~Negotiation() = default;

    void handle(Event event) { fsm_.handle(event); }
    State state() const { return fsm_.state(); }
    void stopTimer() { timer_.stop(); }
    std::uint8_t lastId() const { return theirId_; }  // of the packet that is being answered

    /// Nothing when the options are to be rejected.
    virtual std::optional<Options> readOptions(std::string_view bytes) const = 0;
    /// What the next request asks for.
    virtual Options wishes() = 0;
    /// What the gateway should ask for instead. Nothing: it is welcome to its wishes.
    virtual Options corrections(const Options& theirs) = 0;
    virtual void onCorrected(const Options& options) = 0;
    virtual void onRejected(const Options& options) = 0;

    virtual void sendPacket(const Packet& packet) = 0;
    virtual void onUp() = 0;
    virtual void onDown() = 0;
    virtual void onFinished() = 0;  // by agreement, or for want of an answer
    virtual void onNoAnswer() {}    // onFinished follows
    virtual void onTerminated() { handle(Event::terminateReq); }  // by the gateway
    virtual void receiveOther(const Packet&) {}                   // a code beyond codeReject
    virtual void sendEchoReply() {}

private:
    void act(Action action) final;
    void takeRequest(const Packet& request);
    void takeAnswer(const Packet& answer);
    void ask(const char* what, std::uint8_t code, const std::string& data = {});
    void answer(const char* what, std::uint8_t code, const std::string& data = {});
    void giveUp();

    const Protocol protocol_;
    const Times& times_;
    Fsm fsm_;
    Timer timer_;    // until a request is repeated, or the gateway must have read the last answer
    int tries_ = 0;  // left

    // Our last request
    std::uint8_t id_ = 0;
    Options wishes_;
    bool waits_ = false;     // for an answer
    int disagreements_ = 0;  // answers since both sides agreed

    // The gateway's
    std::uint8_t theirId_ = 0;
    std::string agreedRequest_;
    std::string agreed_, refused_;  // the options in our answer
    bool rejects_ = false;          // options that are unknown, not just wrong
};

}  // namespace PPP
