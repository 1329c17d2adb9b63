#include "k3proto/ppp/outbox.h"

#include <utility>

#include "k3proto/log.h"

namespace PPP {
namespace {

// Where packets find no more place, what keeps the connection up still does.
constexpr std::size_t maxPackets = 1024, maxWaiting = 2 * maxPackets;

constexpr std::size_t cipherOverhead = 16;
constexpr std::size_t overhead = 1 + frameHeader + cipherOverhead;
constexpr std::size_t longestPayload = 65535 - overhead, longestPlain = 1498;

}  // namespace

void Outbox::send(Proto proto, std::string_view payload) {
    const std::lock_guard lock(sending_);
    const bool plain = !session_ && proto != Proto::eap;
    if (payload.size() > (plain ? longestPlain : longestPayload))
        return Log::err("PppNode: a frame of %zu bytes is too long", payload.size());
    // A gateway may ask without end and never read the answers.
    if (countWaiting() < maxWaiting) add(proto, payload);
}

bool Outbox::sendPacket(std::string_view packet) {
    std::unique_lock lock(sending_);
    if (!open_) {
        lock.unlock();
        Log::err("PppNode: network is not yet opened to send IP packet, ignoring");
        return false;
    }
    if (networks_ && !networks_->take(packet)) return false;
    if (packet.size() > longestPayload || countWaiting() >= maxPackets) return false;
    add(Proto::ip, packet);
    return true;
}

void Outbox::add(Proto proto, std::string_view payload) {
    std::string frame;
    frame.reserve(overhead + payload.size());
    pack({proto, payload}, frame);
    if (framing_ == Framing::line) {
        frame = toLine(frame);
    } else {
        const bool encrypts = session_ && proto != Proto::eap;
        if (encrypts) session_->encryptFrame(frame);
        frame.insert(frame.begin(), encrypts ? encryptedFrame : plainFrame);
    }
    std::unique_lock lock(waiting_);
    frames_.push_back(std::move(frame));
    const bool wakes = std::exchange(asleep_, false);
    lock.unlock();
    if (wakes) wakeup_.call();
}

std::size_t Outbox::countWaiting() {
    const std::lock_guard lock(waiting_);
    return frames_.size();
}

void Outbox::encrypt(std::shared_ptr<K3Proto::Session> session) {
    const std::lock_guard lock(sending_);
    session_ = std::move(session);
}

void Outbox::openNetwork(std::optional<Networks> networks) {
    const std::lock_guard lock(sending_);
    open_ = true;
    networks_ = std::move(networks);
}

void Outbox::closeNetwork() {
    const std::lock_guard lock(sending_);
    open_ = false;
}

void Outbox::reset() {
    const std::scoped_lock lock(sending_, waiting_);
    session_.reset();
    open_ = false;
    frames_.clear();
}

void Outbox::take(std::vector<std::string>& frames) {
    frames.clear();
    const std::lock_guard lock(waiting_);
    frames_.swap(frames);
}

bool Outbox::sleep() {
    const std::lock_guard lock(waiting_);
    return asleep_ = frames_.empty();
}

}  // namespace PPP
