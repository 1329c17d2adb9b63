// The automaton with which LCP and IPCP negotiate: that of RFC 1661, chapter 4, but for
//   - a second opening, which is no event here;
//   - an answer to a request that comes before there is a link, which changes nothing;
//   - a Code-Reject that can be lived with, which doesn't send ackRcvd back;
//   - crossed connections and the passive option, which get no treatment of their own.
#pragma once

#include <cstdint>

namespace PPP {

enum class State : std::uint8_t {
    initial,
    starting,
    closed,
    stopped,
    closing,
    stopping,
    reqSent,
    ackRcvd,
    ackSent,
    opened,
};

enum class Event : std::uint8_t {
    up,
    down,
    open,
    reopen,
    close,
    timeout,      // with tries left
    lastTimeout,  // without
    goodRequest,  // all that the other side asked for
    badRequest,   // some of it is refused
    ack,          // of our request
    nak,          // or reject
    terminateReq,
    terminateAck,
    unknownCode,
    softReject,  // of a code or protocol that can be missed
    hardReject,
    echo,  // or a packet to discard
};

/// By their names in the RFC.
enum class Action : std::uint8_t {
    none,
    tlu,  // this layer up
    tld,  // down
    tls,  // started
    tlf,  // finished
    irc,  // initialize the restart counter
    zrc,  // zero it
    scr,  // send Configure-Request
    sca,  // Configure-Ack
    scn,  // Configure-Nak or -Reject
    str,  // Terminate-Request
    sta,  // Terminate-Ack
    scj,  // Code-Reject
    ser,  // Echo-Reply
};

class Fsm {
public:
    class Actions {
    public:
        /// Only the last action of an event may raise another event of the same automaton.
        virtual void act(Action action) = 0;

    protected:
        ~Actions() = default;
    };

    /// The name is for the log.
    Fsm(const char* name, Actions& actions) : name_(name), actions_(actions) {}

    State state() const { return state_; }
    /// An event that has no place in this state is logged and passed over: gateways can cause it.
    void handle(Event event);

private:
    const char* const name_;
    Actions& actions_;
    State state_ = State::initial;
};

}  // namespace PPP
