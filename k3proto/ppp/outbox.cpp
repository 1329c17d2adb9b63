#include "k3proto/ppp/outbox.h"

#include <utility>

#include "k3crypto/log.h"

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
    if (count_ < maxWaiting) add(proto, payload);
}

bool Outbox::sendPacket(std::string_view packet) {
    std::unique_lock lock(sending_);
    if (!open_) {
        lock.unlock();
        Log::err("PppNode: network is not yet opened to send IP packet, ignoring");
        return false;
    }
    if (networks_ && !networks_->take(packet)) return false;
    if (packet.size() > longestPayload || count_ >= maxPackets) return false;
    add(Proto::ip, packet);
    return true;
}

void Outbox::add(Proto proto, std::string_view payload) {
    next_.clear();
    pack({proto, payload}, next_);
    if (framing_ == Framing::line) {
        next_ = toLine(next_);
    } else {
        const bool encrypts = session_ && proto != Proto::eap;
        if (encrypts) session_->encryptFrame(next_);
        next_.insert(next_.begin(), encrypts ? encryptedFrame : plainFrame);
    }
    std::unique_lock lock(waiting_);
    if (count_ == frames_.size()) frames_.emplace_back();
    frames_[count_++].swap(next_);
    const bool wakes = std::exchange(asleep_, false);
    lock.unlock();
    if (wakes) wakeup_.call();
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
    taken_.clear();
    count_ = 0;
}

std::span<const std::string> Outbox::take() {
    const std::lock_guard lock(waiting_);
    frames_.swap(taken_);
    return {taken_.data(), count_.exchange(0)};
}

bool Outbox::sleep() {
    const std::lock_guard lock(waiting_);
    return asleep_ = count_ == 0;
}

}  // namespace PPP
