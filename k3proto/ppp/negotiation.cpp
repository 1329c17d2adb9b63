#include "k3proto/ppp/negotiation.h"

#include "k3crypto/log.h"

namespace PPP {
namespace {

// Two sides can go on answering each other for ever.
constexpr int maxDisagreements = 10;

}  // namespace

Negotiation::Negotiation(const Protocol& protocol, Timers& timers, const Times& times)
    : protocol_(protocol), times_(times), fsm_(protocol.name, *this), timer_(timers, [this] {
          Log::inf("%s: onTimer: restart count = %d", protocol_.name, tries_);
          if (tries_ > 0)
              handle(Event::timeout);
          else
              giveUp();
      }) {}

void Negotiation::receive(std::string_view bytes) {
    const auto unpacked = unpackPacket(bytes, protocol_.lastCode);
    if (const auto* error = std::get_if<PacketError>(&unpacked)) {
        Log::err("%s: onHeaderError: %d", protocol_.name, static_cast<int>(*error));
        return;
    }
    const Packet& packet = std::get<Packet>(unpacked);
    switch (packet.code) {
        case configureRequest:
            return takeRequest(packet);
        case configureAck:
        case configureNak:
        case configureReject:
            return takeAnswer(packet);
        case terminateRequest:
            Log::inf("%s: onTermReq (%d)", protocol_.name, packet.id);
            theirId_ = packet.id;
            return onTerminated();
        case terminateAck:
            Log::inf("%s: onTermAck (%d)", protocol_.name, packet.id);
            if (packet.id == id_) handle(Event::terminateAck);
            return;
        case codeReject:
            Log::inf("%s: onCodeRej (%d)", protocol_.name, packet.id);
            return handle(Event::hardReject);
        default:
            theirId_ = packet.id;
            return receiveOther(packet);
    }
}

void Negotiation::takeRequest(const Packet& request) {
    Log::inf("%s: onConfReq (%d)", protocol_.name, request.id);
    theirId_ = request.id;
    // The gateway missed our answer, or the network sent this twice. Taken for a new request, it
    // would end the connection.
    if (isOpened() && pack(request) == agreedRequest_) return act(Action::sca);

    const auto options = readOptions(request.data);
    rejects_ = !options;
    if (rejects_) {
        Log::err("%s: onBadOptions (%d), will send ConfRej", protocol_.name, request.id);
        refused_ = request.data;
        return handle(Event::badRequest);
    }
    const Options corrected = corrections(*options);
    if (!corrected.empty()) {
        refused_ = pack(corrected);
        return handle(Event::badRequest);
    }
    agreedRequest_ = pack(request);
    agreed_ = pack(*options);
    handle(Event::goodRequest);
}

void Negotiation::takeAnswer(const Packet& answer) {
    // A second answer to one request is the network's doing.
    if (!waits_ || answer.id != id_) {
        Log::inf("%s: discarded by id!", protocol_.name);
        return;
    }
    const auto options = readOptions(answer.data);
    if (!options || (answer.code == configureAck && *options != wishes_)) {
        Log::err("%s: discarded, it answers something else", protocol_.name);
        return;
    }
    waits_ = false;
    timer_.stop();
    if (++disagreements_ == maxDisagreements) return giveUp();
    if (answer.code == configureAck) {
        Log::inf("%s: onConfAck (%d)", protocol_.name, answer.id);
        handle(Event::ack);
        // The gateway's own request may never come.
        if (state() == State::ackRcvd) timer_.start(times_.restart);
        return;
    }
    const bool nak = answer.code == configureNak;
    Log::inf("%s: onConf%s (%d)", protocol_.name, nak ? "Nak" : "Rej", answer.id);
    nak ? onCorrected(*options) : onRejected(*options);
    handle(Event::nak);
}

void Negotiation::giveUp() {
    onNoAnswer();
    handle(Event::lastTimeout);
}

void Negotiation::act(Action action) {
    switch (action) {
        case Action::tlu:
            timer_.stop();
            disagreements_ = 0;
            return onUp();
        case Action::tld:
            return onDown();
        case Action::tlf:
            timer_.stop();
            return onFinished();
        case Action::irc:
            tries_ = protocol_.tries;
            return;
        case Action::zrc:
            tries_ = 0;
            return timer_.start(times_.restart);
        case Action::scr:
            wishes_ = wishes();
            return ask("ConfReq", configureRequest, pack(wishes_));
        case Action::sca:
            return answer("ConfAck", configureAck, agreed_);
        case Action::scn:
            if (rejects_) return answer("ConfRej", configureReject, refused_);
            return answer("ConfNak", configureNak, refused_);
        case Action::str:
            return ask("TermReq", terminateRequest);
        case Action::sta:
            return answer("TermAck", terminateAck);
        case Action::scj:
            return answer("CodeRej", codeReject);
        case Action::ser:
            return sendEchoReply();
        case Action::tls:
        case Action::none:
            return;
    }
}

void Negotiation::ask(const char* what, std::uint8_t code, const std::string& data) {
    ++id_;
    waits_ = code == configureRequest;
    Log::inf("%s: send%s (%d), restart count = %d", protocol_.name, what, id_, tries_);
    --tries_;
    timer_.start(times_.restart);
    sendPacket({code, id_, data});
}

void Negotiation::answer(const char* what, std::uint8_t code, const std::string& data) {
    Log::inf("%s: send%s (%d)", protocol_.name, what, theirId_);
    sendPacket({code, theirId_, data});
}

}  // namespace PPP
