#include "k3proto/attempt.h"

#include <poll.h>

#include <cerrno>
#include <cstring>
#include <thread>

#include "k3crypto/log.h"

namespace K3Proto {
namespace {

using namespace std::chrono_literals;

// Without a frame in either direction. The gateway is asked more often once the connection stands.
constexpr int maxSilences = 7;
// Until the system may have memory again.
constexpr auto retryAfter = 10ms;
// Until the gateway has answered the good-bye of a client without keys, who can't read that. Late
// frames start it again, since they would end the next attempt, but LCP doesn't wait for ever.
constexpr auto farewell = 1s;
// While packets stream, they gather for so long: that saves more time than it takes.
constexpr std::chrono::nanoseconds gatherFor = 50us;

}  // namespace

Attempt::Attempt(const Settings& settings, const Owner& owner, Shared& shared,
                 const PPP::Times& times)
    : settings_(settings),
      owner_(owner),
      shared_(shared),
      times_(times),
      node_(*this, shared.outbox, timers_, times,
            {settings.clientId, owner.credentials, settings.clientCert, settings.caChain,
             settings.crls, settings.params.protoVersion}),
      retry_(timers_, [] {}),
      farewell_(timers_, [this] { failed_ = true; }),
      silence_(timers_, [this] { checkSilence(); }),
      inactivity_(timers_, [this] { checkInactivity(); }) {
    shared.traffic.reset();
}

Error Attempt::run() {
    onConnecting(ConnectingStage::InitialConnecting);
    if (givenUp()) return error_;
    const auto readiness = node_.init();
    if (readiness == PPP::PppNode::Readiness::cancelled) shared_.leaves = true;
    if (readiness != PPP::PppNode::Readiness::ready) return error_;

    connection_ = Connection::create(*this, settings_.params);
    if (!open()) return error_;
    node_.connect();
    transfer();
    return error_;
}

bool Attempt::open() {
    if (givenUp()) return false;
    socket_ = connection_->createSocket();
    if (socket_ < 0 || givenUp()) return false;
    Log::inf("ClientImpl::onSocketCreated");
    owner_.status.onSocketCreated(socket_);
    return !givenUp() && connection_->bind() && !givenUp() && connection_->connect() && !givenUp();
}

void Attempt::transfer() {
    lastFrame_ = timers_.now();
    silence_.start(times_.quiet);
    for (;;) {
        if (givenUp() && !shared_.network) return;  // nobody would hear a good-bye
        if (givenUp()) node_.disconnect();
        const auto packets = shared_.traffic.packets();
        if (std::exchange(packets_, packets) != packets) lastPacket_ = timers_.now();
        timers_.fire();
        if (!failed_ && shared_.network) send();
        if (failed_ || node_.isOver()) return;
        wait();
    }
}

void Attempt::wait() {
    const bool gathers = std::exchange(gathers_, false);
    // Otherwise the next frame ends the wait.
    const bool waiting = !gathers && !blocked_ && !retry_.isRunning() && !shared_.outbox.sleep();
    auto left = std::max(timers_.next() - timers_.now(), 0ns);
    if (gathers) left = std::min(left, gatherFor);
    if (waiting) left = 0ns;
    const timespec time{left / 1s, left % 1s / 1ns};
    const short events = POLLIN | (blocked_ ? POLLOUT : 0);
    pollfd found[] = {{socket_, events, 0}, {shared_.wakeup.descriptor(), POLLIN, 0}};
    if (ppoll(found, std::size(found), &time, nullptr) < 0) {
        if (errno == EINTR) return;
        Log::failure("Select error");
        failed_ = true;
        return;
    }
    if (found[1].revents) shared_.wakeup.clear();
    if (shared_.network) {
        if (found[0].revents & ~POLLOUT) receive();
    } else if (found[0].revents || waiting) {
        // It waits for the network to come back.
        lastFrame_ = timers_.now();
        std::this_thread::sleep_for(times_.paused);
    }
}

void Attempt::receive() {
    const long count = connection_->readData();
    lastFrame_ = timers_.now();  // now: the user may have taken his time to look at a certificate
    if (count > 0 || (count < 0 && (errno == EAGAIN || isPassing(errno)))) return;
    if (count == 0) {
        Log::inf("The gateway has closed the connection");
        return fail(Error::DisconnectedByServer);
    }
    Log::failure("Could not read");
    fail(errno == ECONNREFUSED ? Error::PortUnreach : Error::InternalNonfatalError);
}

void Attempt::send() {
    if (retry_.isRunning() || !sendWaiting()) return;
    frames_ = shared_.outbox.take();
    gathers_ = !frames_.empty() && sendWaiting();
}

/// False when something is left.
bool Attempt::sendWaiting() {
    blocked_ = false;
    if (frames_.empty() && !connection_->unfinished()) return true;
    lastFrame_ = timers_.now();
    const std::size_t waiting = frames_.size();
    std::size_t count = connection_->writeData(frames_);
    while (count < waiting && isPassing(errno))
        count += 1 + connection_->writeData(frames_.subspan(count + 1));
    frames_ = frames_.subspan(count);
    if (frames_.empty()) {
        blocked_ = connection_->unfinished();
        return !blocked_;
    }
    switch (errno) {
        case EAGAIN:
            blocked_ = true;
            break;
        case ENOBUFS:
            Log::err("Send error: ENOBUFS, sent %zu packets of %zu", count, waiting);
            retry_.start(retryAfter);
            break;
        default:
            Log::failure("Send error");
            fail(errno == EADDRNOTAVAIL ? Error::ServerUnreach : Error::InternalNonfatalError);
    }
    return false;
}

bool Attempt::isPassing(int error) const {
    return connected_ && !settings_.params.useProxy &&
           settings_.params.transport == Transport::Udp && error != ECONNREFUSED &&
           error != EAGAIN && error != ENOBUFS;
}

void Attempt::checkSilence() {
    const auto silence = timers_.now() - lastFrame_;
    const int allowed = shared_.network ? maxSilences : 1;
    if (silence >= allowed * times_.quiet) {
        Log::err("Select error.: %s (%d)", std::strerror(ETIMEDOUT), ETIMEDOUT);
        return fail(Error::InternalFatalError);
    }
    silence_.start(times_.quiet - silence % times_.quiet);
}

void Attempt::checkInactivity() {
    const auto allowed = settings_.inactivitySeconds * times_.second;
    const auto left = lastPacket_ + allowed - timers_.now();
    if (left > left.zero()) return inactivity_.start(left);
    Log::inf("ClientImpl::onTimer: deadline, call disconnect");
    node_.disconnect(Error::InactivityTimeout);
}

void Attempt::fail(Error error) {
    failed_ = true;
    onDisconnecting(error);
    Log::inf("PppNode: link down");
    node_.disconnect();
}

void Attempt::onConnecting(ConnectingStage stage) {
    Log::inf("ClientImpl::onConnecting");
    owner_.status.onConnecting(stage);
}

void Attempt::onConnected(const IpConfig& config) {
    Log::inf("ClientImpl::onConnected");
    connected_ = true;
    shared_.status = Status::StatusConnected;
    if (settings_.inactivitySeconds > 0) {
        Log::inf("ClientImpl: start deadline timer, period %d", settings_.inactivitySeconds);
        lastPacket_ = timers_.now();
        inactivity_.start(settings_.inactivitySeconds * times_.second);
    }
    owner_.status.onConnected(config);
}

void Attempt::onDisconnecting(Error error) {
    Log::inf("ClientImpl::onDisconnecting(%u), reason = %s", static_cast<unsigned>(error),
             enumToString(error));
    if (error_ == Error::UnknownError) error_ = error;
    if (node_.lacksKeys()) farewell_.start(farewell);
}

void Attempt::onNotify(Error error) {
    Log::inf("ClientImpl::onNotify(%u), reason = %s", static_cast<unsigned>(error),
             enumToString(error));
    owner_.status.onNotify(error);
}

void Attempt::onPacket(std::string_view packet) {
    shared_.traffic.received.count(packet.size());
    if (owner_.data) owner_.data->onData(packet.data(), packet.size());
}

}  // namespace K3Proto
