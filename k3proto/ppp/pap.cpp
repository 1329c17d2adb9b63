#include "k3proto/ppp/pap.h"

#include <utility>

#include "common/require.h"
#include "k3crypto/log.h"
#include "k3proto/ppp/packet.h"

namespace PPP {
namespace {

constexpr std::uint8_t authenticateRequest = 1, authenticateAck = 2, authenticateNak = 3;
constexpr std::size_t longest = 255;

std::string counted(const std::string& text) {
    return static_cast<char>(text.size()) + text;
}

}  // namespace

PapNode::PapNode(PapObserver& observer, const std::string& name, const std::string& password)
    : observer_(observer), name_(name), password_(password) {
    KVR_REQUIRE(name.size() <= longest, "Peer id is too long");
    KVR_REQUIRE(password.size() <= longest, "Peer password it too long");
}

void PapNode::start() {
    ++id_;
    waits_ = true;
    Log::inf("PAP: sendRequest (%d)", id_);
    observer_.sendPap(pack({authenticateRequest, id_, counted(name_) + counted(password_)}));
}

void PapNode::receive(std::string_view bytes) {
    const auto unpacked = unpackPacket(bytes, authenticateNak);
    const auto* packet = std::get_if<Packet>(&unpacked);
    if (!packet || packet->code == authenticateRequest || packet->id != id_) return;
    // The message in it, which nobody reads.
    if (packet->data.empty() || number(packet->data, 1) != packet->data.size() - 1) return;
    if (!std::exchange(waits_, false)) return;
    const bool accepted = packet->code == authenticateAck;
    Log::inf("PAP: auth%s, notifying PppNode", accepted ? "Finished" : "Failed");
    observer_.onPapAnswer(accepted);
}

}  // namespace PPP
