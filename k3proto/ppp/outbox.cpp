#include "k3proto/ppp/outbox.h"

#include <utility>

#include "k3proto/log.h"

namespace PPP {
namespace {

constexpr std::size_t maxWaiting = 1024;

constexpr std::size_t cipherOverhead = 16;
constexpr std::size_t overhead = 1 + frameHeader + cipherOverhead;
constexpr std::size_t longestPayload = 65535 - overhead, longestPlain = 1498;

}  // namespace

void Outbox::send(Proto proto, std::string_view payload) {
    std::unique_lock lock(mutex_);
    const bool plain = !session_ && proto != Proto::eap;
    if (payload.size() <= (plain ? longestPlain : longestPayload))
        return add(proto, payload, std::move(lock));
    Log::err("PppNode: a frame of %zu bytes is too long", payload.size());
}

bool Outbox::sendPacket(std::string_view packet) {
    std::unique_lock lock(mutex_);
    if (!open_) {
        lock.unlock();
        Log::err("PppNode: network is not yet opened to send IP packet, ignoring");
        return false;
    }
    if (networks_ && !networks_->take(packet)) return false;
    if (packet.size() > longestPayload || frames_.size() >= maxWaiting) return false;
    add(Proto::ip, packet, std::move(lock));
    return true;
}

void Outbox::add(Proto proto, std::string_view payload, std::unique_lock<std::mutex> lock) {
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
    const bool first = frames_.empty();
    frames_.push_back(std::move(frame));
    lock.unlock();
    if (first) wakeup_.call();
}

void Outbox::encrypt(std::shared_ptr<K3Proto::Session> session) {
    const std::lock_guard lock(mutex_);
    session_ = std::move(session);
}

void Outbox::openNetwork(std::optional<Networks> networks) {
    const std::lock_guard lock(mutex_);
    open_ = true;
    networks_ = std::move(networks);
}

void Outbox::closeNetwork() {
    const std::lock_guard lock(mutex_);
    open_ = false;
}

void Outbox::reset() {
    const std::lock_guard lock(mutex_);
    frames_.clear();
    session_.reset();
    open_ = false;
}

void Outbox::take(std::vector<std::string>& frames) {
    frames.clear();
    const std::lock_guard lock(mutex_);
    frames_.swap(frames);
}

bool Outbox::isEmpty() const {
    const std::lock_guard lock(mutex_);
    return frames_.empty();
}

}  // namespace PPP
