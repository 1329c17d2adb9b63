#include "k3proto/ppp/lcp.h"

#include <cstdlib>

#include "k3crypto/log.h"

namespace PPP {
namespace {

constexpr std::uint8_t receiveUnit = 1, controlCharacters = 2, authentication = 3, magicNumber = 5,
                       shortProtocol = 7, noAddress = 8;
constexpr OptionKind known[] = {{receiveUnit, 2}, {controlCharacters, 4}, {authentication, 2},
                                {magicNumber, 4}, {shortProtocol, 0},     {noAddress, 0}};

constexpr std::uint32_t largestPacket = 1500;
constexpr int maxEchoes = 3;
constexpr std::uint8_t echoId = 0;

}  // namespace

LcpNode::LcpNode(LcpObserver& observer, Proto authentication, Timers& timers, const Times& times)
    : Negotiation({"LCP", discardRequest, 3}, timers, times),
      observer_(observer),
      authentication_(authentication),
      times_(times),
      echo_(timers, [this] {
          if (echoes_ == 0) return close(K3Proto::Error::ServerNotResponding);
          --echoes_;
          sendMagic(echoRequest, echoId);
          echo_.start(times_.echo);
      }) {}

void LcpNode::open() {
    handle(Event::open);
    handle(Event::up);
}

void LcpNode::close(K3Proto::Error reason) {
    setReason(reason);
    handle(Event::close);
}

void LcpNode::startEcho() {
    echoes_ = maxEchoes;
    echo_.start(times_.echo);
}

std::optional<Options> LcpNode::readOptions(std::string_view bytes) const {
    auto options = unpackOptions(bytes, known);
    if (!options) return {};
    const auto wanted = options->find(authentication);
    if (wanted == options->end()) return options;
    const auto proto = static_cast<Proto>(wanted->second.value);
    const bool possible = proto == Proto::eap || proto == Proto::pap;
    if (!possible || authentication_ == Proto::none) return {};
    return options;
}

Options LcpNode::wishes() {
    magic_ = arc4random();
    return {{receiveUnit, u16(largestPacket)}, {magicNumber, u32(magic_)}};
}

Options LcpNode::corrections(const Options& theirs) {
    Options corrected;
    for (const auto& [type, option] : theirs) {
        if (type == magicNumber && option.value == magic_) {
            magic_ = arc4random();
            corrected[type] = u32(magic_);
        }
        const auto required = static_cast<std::uint32_t>(authentication_);
        if (type == authentication && option.value != required) corrected[type] = u16(required);
        if (type == shortProtocol || type == noAddress) corrected[type] = option;
    }
    return corrected;
}

void LcpNode::onRejected(const Options&) {
    Log::err("LCP: we cannot offer any better options, sorry");
}

void LcpNode::onDown() {
    echo_.stop();
    observer_.onLcpClosing(reason_);
}

void LcpNode::onFinished() {
    echo_.stop();
    observer_.onLcpClosed(reason_);
}

void LcpNode::onTerminated() {
    setReason(K3Proto::Error::DisconnectedByServer);
    handle(Event::terminateReq);
    // The gateway has left, whatever there was to negotiate.
    handle(Event::close);
}

void LcpNode::receiveOther(const Packet& packet) {
    if (packet.data.size() < (packet.code == protocolReject ? 2 : 4)) {
        Log::err("LCP: onBadSize (%d)", packet.id);
        return;
    }
    if (packet.code == protocolReject) {
        const std::uint32_t proto = number(packet.data, 2);
        if (!isKnown(static_cast<Proto>(proto))) {
            Log::err("LCP: onBadRejProto (%d)", packet.id);
            return;
        }
        Log::inf("LCP: onProtoRej (%d): proto %04x", packet.id, proto);
        handle(Event::hardReject);
    } else if (packet.code == echoReply) {
        if (packet.id == echoId) echoes_ = maxEchoes;
    } else {
        if (packet.code == discardRequest)
            Log::inf("LCP: onDiscardReq (%d), magic %08x", packet.id, number(packet.data, 4));
        handle(Event::echo);
    }
}

void LcpNode::sendMagic(std::uint8_t code, std::uint8_t id) {
    std::string magic;
    append(magic, magic_, 4);
    sendPacket({code, id, magic});
}

void LcpNode::setReason(K3Proto::Error reason) {
    if (reason_ == K3Proto::Error::UnknownError) reason_ = reason;
}

}  // namespace PPP
