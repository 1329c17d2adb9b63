/*
 * Keeps the stage of a session and moves it by a fixed table of transitions. An event is looked up
 * together with the present stage under a lock, the new stage is stored, and the callback is told
 * after the lock is released. A pair without a row changes nothing and calls nobody. The names of
 * stages and events serve the log.
 */
#include "k4proto/connection/connection_fsm.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <utility>

#include "k4proto/log.h"

namespace k4proto::connection {
namespace {

// The search takes the first match, so a pair of from and event may have one row only.
struct Transition {
    ConnectingStage from;
    Event event;
    ConnectingStage to;
};

// A plain connection runs Idle, Initial, Connecting, VerifyServer, WebsocketConnected,
// ConfiguringNetwork, VpnConnectionUp. DoDisconnect has a row in every stage but Disconnecting.
// The row from Idle to Idle is a transition too, so it calls the callback.
constexpr auto transitions = [] {
    using enum ConnectingStage;
    return std::to_array<Transition>({
        {Initial, Event::SocketConnected, Connecting},
        {Initial, Event::SocketOptionSet, Connecting},
        {Initial, Event::DoDisconnect, Disconnecting},
        {Connecting, Event::VerifyServerChain, VerifyServer},
        {Connecting, Event::DoDisconnect, Disconnecting},
        {OtpRequested, Event::doConnect, Initial},
        {OtpRequested, Event::DoDisconnect, Idle},
        {VerifyServer, Event::WebsocketOpen, WebsocketConnected},
        {VerifyServer, Event::DoDisconnect, Disconnecting},
        {WebsocketConnected, Event::requestOtp, OtpRequested},
        {WebsocketConnected, Event::ReciveTextData, ConfiguringNetwork},
        {WebsocketConnected, Event::DoDisconnect, Disconnecting},
        {ConfiguringNetwork, Event::ConfiguringNetworkComplite, VpnConnectionUp},
        {ConfiguringNetwork, Event::DoDisconnect, Disconnecting},
        {VpnConnectionUp, Event::DoDisconnect, Disconnecting},
        {Disconnecting, Event::DoReconnecting, Reconnecting},
        {Disconnecting, Event::DisconnectComplite, Idle},
        {Reconnecting, Event::DoDisconnect, Disconnecting},
        {Idle, Event::doConnect, Initial},
        {Idle, Event::DoDisconnect, Idle},
    });
}();

template <std::size_t N>
std::string nameOf(const std::array<const char*, N>& names, std::uint32_t value) {
    // A value past the end gives an empty string instead of reading outside the array.
    return value < N ? names[value] : "";
}

}  // namespace

std::string StateToStr(ConnectingStage stage) {
    // The stage without a name is OtpRequested.
    static constexpr std::array names{
        "Initial",
        "Connecting",
        "",
        "VerifyServer",
        "WebsocketConnected",
        "ConfiguringNetwork",
        "VpnConnectionUp",
        "Disconnecting",
        "Reconnecting",
        "Idle",
    };
    // The enumerator's value is the index, which is why the unnamed stage keeps an empty entry:
    // without it, Disconnecting, 7, would print as Reconnecting.
    return nameOf(names, static_cast<std::uint32_t>(stage));
}

std::string EventToStr(Event event) {
    static constexpr std::array names{
        "doConnect",       "requestOtp",         "SocketConnected",
        "SocketOptionSet", "VerifyServerChain",  "WebsocketOpen",
        "ReciveTextData",  "ReciveBinaryData",   "ConfiguringNetworkComplite",
        "DoDisconnect",    "DisconnectComplite", "DoReconnecting",
    };
    return nameOf(names, static_cast<std::uint32_t>(event));
}

// The mutex guards the stage but not onChange, which therefore must not be replaced once events
// arrive.
struct fsm::details {
    mutable std::mutex mutex;
    ConnectingStage stage = ConnectingStage::Idle;
    OnChange onChange;
};

fsm::fsm() : details_(std::make_shared<details>()) {}

void fsm::setOnStateConnectionChange(OnChange function) {
    details_->onChange = std::move(function);
}

ConnectingStage fsm::getState() const {
    const std::lock_guard lock(details_->mutex);
    return details_->stage;
}

// Lets a waiting session start again: Reconnecting has no row for doConnect, but Idle has.
void fsm::reset() {
    const std::lock_guard lock(details_->mutex);
    details_->stage = ConnectingStage::Idle;
}

void fsm::onEvent(Event event) {
    log::debug("fsm::onEvent {}", EventToStr(event));
    ConnectingStage before, now;
    {
        const std::lock_guard lock(details_->mutex);
        before = details_->stage;
        const auto found = std::ranges::find_if(transitions, [&](const Transition& transition) {
            return transition.from == before && transition.event == event;
        });
        if (found == transitions.end()) return;
        details_->stage = now = found->to;
    }
    // The lock is released by now because the callback may raise the next event itself, and
    // std::mutex can't be locked twice by one thread. The callback must be set, as calling an
    // empty std::function throws.
    details_->onChange(now, before);
}

}  // namespace k4proto::connection
