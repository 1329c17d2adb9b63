/*
 * Leads a client through identity, three handshake exchanges and success, one stage at a time.
 * next() builds the packet for the current stage and take() checks the answer and moves the stage
 * on, so the two are called in turn. They share the packet number, which ties an answer to its
 * request, and the unsent remainder of a message in fragments.
 */
#include "testbed/k3gateway/eap.h"

#include <stdexcept>

#include "testbed/k3gateway/ppp.h"

namespace k3gateway {
namespace {

constexpr unsigned char requestCode = 1, responseCode = 2, successCode = 3, failureCode = 4;

constexpr char identityType = 1, handshakeType = '\x97';
constexpr char firstFragment = 1, moreFragments = 2;

}  // namespace

Eap::Eap(const Options& options) : options_(options), handshake_(options) {}

std::string Eap::request() {
    // An error set for this stage goes out in place of the handshake's message.
    const auto error = options_.errors.find(stage_);
    if (error != options_.errors.end()) return pack(Message{{Record::error, error->second}});
    if (stage_ == Stage::auth1) return handshake_.firstRequest();
    if (stage_ == Stage::auth2) return handshake_.secondRequest(reply_);
    return handshake_.thirdRequest(reply_);
}

std::vector<std::string> Eap::next() {
    ++id_;
    if (stage_ == Stage::identity) return {pack(Packet{requestCode, id_, {identityType}})};
    if (stage_ == Stage::success) return {pack(Packet{successCode, id_, ""})};

    char flags = 0;
    // An empty remainder means that a new message is due. With fragments of 1000 bytes, a message
    // of 2500 goes out in three calls, with the flags 3, 2 and 0.
    if (rest_.empty()) {
        rest_ = request();
        flags = firstFragment;
    }
    const std::string fragment = rest_.substr(0, options_.fragment);
    rest_.erase(0, fragment.size());
    if (!rest_.empty()) flags |= moreFragments;
    std::vector<std::string> packets{
        pack(Packet{requestCode, id_, std::string{handshakeType, flags} + fragment})};
    if (options_.wrongValue && stage_ == Stage::auth3 && rest_.empty()) {
        stage_ = Stage::success;  // without the client's own value
        // The success takes a new number, so take() ignores an answer to the request before it.
        packets.push_back(next().front());
    }
    return packets;
}

bool Eap::take(std::string_view bytes) {
    const auto packet = unpackPacket(bytes);
    if (!packet || packet->id != id_) return false;
    if (stage_ == Stage::success) {
        if (packet->code != successCode) return false;
        stage_ = Stage::ipcp;
        return true;
    }
    if (packet->code != responseCode || packet->data.empty()) return false;
    if (stage_ == Stage::identity) {
        if (packet->data[0] != identityType) return false;
        stage_ = Stage::auth1;
        return true;
    }
    if (packet->data[0] != handshakeType) return false;
    // Data of the type alone acknowledges a fragment, which makes sense only while more are to
    // follow.
    if (packet->data.size() == 1) return !rest_.empty();
    // The client's own message has to arrive whole: any flag besides the first-fragment one turns
    // it down.
    if (!rest_.empty() || packet->data[1] != firstFragment) return false;
    reply_ = packet->data.substr(2);
    if (stage_ == Stage::auth3) handshake_.finish(reply_);
    // Relies on the order in which the stages are declared.
    stage_ = static_cast<Stage>(static_cast<int>(stage_) + 1);
    return true;
}

std::string Eap::refusal() {
    return pack(Packet{failureCode, ++id_, ""});
}

}  // namespace k3gateway
