#include "k3proto/ppp/outbox.h"

#include <algorithm>
#include <utility>

#include "common/wipe.h"
#include "k3crypto/frames.h"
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
    std::unique_lock lock(mutex_);
    const bool plain = !session_ && proto != Proto::eap;
    if (payload.size() > (plain ? longestPlain : longestPayload))
        return Log::err("PppNode: a frame of %zu bytes is too long", payload.size());
    // A gateway may ask without end and never read the answers.
    if (count_ < maxWaiting) add(std::move(lock), proto, payload);
}

bool Outbox::sendPacket(std::string_view packet) {
    std::unique_lock lock(mutex_);
    if (!open_) {
        const bool isNews = !std::exchange(toldClosed_, true);
        lock.unlock();
        if (isNews) Log::err("PppNode: network is not yet opened to send IP packet, ignoring");
        return false;
    }
    if (networks_ && !networks_->take(packet)) return false;
    if (packet.size() > longestPayload || count_ >= maxPackets) return false;
    add(std::move(lock), Proto::ip, packet);
    return true;
}

void Outbox::add(std::unique_lock<std::mutex> lock, Proto proto, std::string_view payload) {
    if (count_ == frames_.size()) frames_.emplace_back();
    std::string& frame = frames_[count_++];
    frame.clear();
    frame.reserve(overhead + payload.size());  // growing later would leave a copy behind
    if (framing_ == Framing::line) {
        pack({proto, payload}, frame);
        frame = toLine(frame);
    } else {
        const bool encrypts = session_ && proto != Proto::eap;
        frame += encrypts ? encryptedFrame : plainFrame;
        pack({proto, payload}, frame);
        if (encrypts) frame.append(cipherOverhead, '\0');
    }
    const bool wakes = std::exchange(asleep_, false);
    lock.unlock();
    if (wakes) wakeup_.call();
}

void Outbox::encrypt(std::span<std::string> frames) {
    if (!session_) return;
    std::vector<std::span<std::uint8_t>> plain;
    for (std::string& frame : frames)
        if (frame[0] == encryptedFrame)
            plain.emplace_back(reinterpret_cast<std::uint8_t*>(frame.data()) + 1, frame.size() - 1);
    K3Proto::encryptFrames(*session_, plain);
}

void Outbox::encrypt(std::shared_ptr<K3Proto::Session> session) {
    const std::lock_guard lock(mutex_);
    encrypt(std::span(frames_).subspan(encrypted_, count_ - encrypted_));
    encrypted_ = count_;
    session_ = std::move(session);
}

void Outbox::openNetwork(std::optional<Networks> networks) {
    const std::lock_guard lock(mutex_);
    open_ = true;
    toldClosed_ = false;
    networks_ = std::move(networks);
}

void Outbox::closeNetwork() {
    const std::lock_guard lock(mutex_);
    open_ = false;
}

void Outbox::reset() {
    const std::lock_guard lock(mutex_);
    session_.reset();
    open_ = false;
    std::ranges::for_each(frames_, [](std::string& frame) { kvr::wipe(frame); });
    frames_.clear();
    taken_.clear();
    count_ = encrypted_ = 0;
}

std::span<const std::string> Outbox::take() {
    std::unique_lock lock(mutex_);
    frames_.swap(taken_);
    const std::span frames(taken_.data(), std::exchange(count_, 0));
    const std::size_t done = std::exchange(encrypted_, 0);
    lock.unlock();
    encrypt(frames.subspan(done));
    return frames;
}

bool Outbox::sleep() {
    const std::lock_guard lock(mutex_);
    return asleep_ = count_ == 0;
}

}  // namespace PPP
