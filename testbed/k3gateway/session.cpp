/*
 * Plays the gateway's side of a connection: LCP, then EAP, then encrypted IPCP, then IP packets.
 * Input comes through receive and is sorted by protocol in takeFrame; output gathers in outgoing_
 * until take fetches it. enter moves to a stage and sends the faults planned for it, and ask sends
 * a request that serve may repeat until request_ is cleared. Once ciphers_ is set, send encrypts
 * everything it gets. The caller supplies the time, and should call serve when deadline is
 * reached.
 */
#include "testbed/k3gateway/session.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <stdexcept>

namespace k3gateway {
namespace {

using namespace std::chrono_literals;
using namespace std::string_literals;

constexpr char plainFlag = 0, encryptedFlag = 1;
constexpr std::size_t macAndCounter = 16, frameHeader = 4;
// The shortest encrypted frame with an IP packet. Those of LCP are shorter.
constexpr std::size_t shortestPacket = 1 + frameHeader + 20 + macAndCounter;

// Our requests have fixed identifiers: nothing changes when they are repeated.
constexpr unsigned char configureId = 1, terminateId = 2, echoId = 3;
const std::string magic = "K3gw";

// Needs magic, which therefore has to be defined above it: both are filled in at start-up, in the
// order of the file.
const std::string lcpWishes =
    pack(Wishes{{1, "\x05\xdc"}, {3, "\xc2\x27"}, {5, magic}});  // 1500 bytes, EAP

constexpr unsigned char addressWish = 3, firstDns = 0x81, secondDns = 0x83;

constexpr int answersAtOnce = 16;

constexpr std::chrono::milliseconds repeatAfter = 1s, heldFor = 100ms;

}  // namespace

Session::Session(int number, const Options& options, bool repeats, Clock::time_point now)
    : number_(number), options_(options), repeats_(repeats), now_(now) {
    begin();
}

// Also serves a client that starts again. seen_ and the counters stay as they are, so a stage's
// added faults don't go out twice and the totals run on.
void Session::begin() {
    eap_.reset();
    ciphers_.reset();
    // options_ is this session's own copy, so the count falls only with its own starts. With
    // keylessClients at 2, client 1 is keyless twice (1 <= 2, then 1 <= 1) but not a third time,
    // and client 2 only once.
    options_.keyless = number_ <= options_.keylessClients--;  // starting again counts as well
    ended_ = agreed_ = clientAgreed_ = false;
    nextEcho_ = Clock::time_point::max();
    if (enter(Stage::lcp))
        ask(Protocol::lcp, pack(Packet{configureRequest, configureId, lcpWishes}));
}

bool Session::enter(Stage stage) {
    stage_ = stage;
    // A request of the stage before must not be repeated in this one.
    request_.reset();
    log("reaches "s + stageNames[static_cast<std::size_t>(stage)]);
    // These faults go out before the stage's own request, and before silence or the end takes
    // effect, so that a stage can send them and then fall silent.
    if (seen_.insert(stage).second) {
        const auto each = [stage](const auto& faults, const auto& action) {
            const auto [first, last] = faults.equal_range(stage);
            for (auto fault = first; fault != last; ++fault) action(fault->second);
        };
        each(options_.frames, [this](const std::string& frame) { deliver(frame); });
        each(options_.raw, [this](const std::string& raw) { outgoing_.push_back({raw, true}); });
        each(options_.lcpCodes, [this](unsigned char code) { sendLcp(code); });
    }
    if (stage == options_.closeAt) end("is dismissed");
    silent_ = stage == options_.silentAt;
    return !silent_ && !ended_;
}

void Session::receive(std::string_view bytes, Clock::time_point now) {
    now_ = now;
    if (silent_ || bytes.empty()) return;
    const std::string_view content = bytes.substr(1);
    if (bytes[0] == plainFlag) {
        if (const auto frame = unpackFrame(content)) takeFrame(*frame, false);
        return;
    }
    // An encrypted frame shows that the client got the success message, so it stands in for the
    // missing answer. configure makes the ciphers that the lines below need.
    if (stage_ == Stage::success && !ciphers_) configure();  // the client's answer got lost
    if (!ciphers_) return log("sends an encrypted frame too early");
    // Counted by length alone, without decrypting. The smallest such frame has 1 + 4 + 20 + 16 =
    // 41 bytes, of which 40 are content, and adds 20. Each one lets up to 16 prepared answers go,
    // and these bypass deliver with its faults.
    if (options_.countOnly && stage_ == Stage::tunnel && bytes.size() >= shortestPacket) {
        if (received_.packets == 0) encryptAnswers();
        received_.add(content.size() - frameHeader - macAndCounter);
        for (int i = 0; i < answersAtOnce && !answers_.empty(); ++i) {
            outgoing_.push_back({std::move(answers_.back()), false});
            answers_.pop_back();
            delivered_.add(options_.answerLength);
        }
        return;
    }
    // The frame points into plain, which has to live until takeFrame returns.
    const auto plain = ciphers_->receiving.decrypt(content);
    const auto frame = plain ? unpackFrame(*plain) : std::nullopt;
    if (frame)
        takeFrame(*frame, true);
    else
        ++refused_;
}

void Session::takeFrame(const Frame& frame, bool encrypted) {
    if (frame.protocol == Protocol::ip && encrypted && stage_ == Stage::tunnel)
        return takePacket(frame.content);
    const auto packet = unpackPacket(frame.content);
    if (!packet) return log("sends a frame that makes no sense");
    // Comes before the check of ended_, because a client may start again after the end.
    if (frame.protocol == Protocol::lcp) return takeLcp(*packet, encrypted);
    if (ended_) return;
    if (frame.protocol == Protocol::ipcp && encrypted) return takeIpcp(*packet);
    // There is no eap_ before LCP is agreed, nor after configure, so EAP frames that come too
    // early or too late are dropped.
    if (frame.protocol != Protocol::eap || !eap_) return;
    try {
        if (eap_->take(frame.content)) authenticate();
    } catch (const std::runtime_error& error) {
        log("is refused: "s + error.what());
        // The refusal goes out by send and not by ask, so nothing is repeated after it.
        request_.reset();
        send(Protocol::eap, eap_->refusal());
    }
}

void Session::takeLcp(const Packet& packet, bool encrypted) {
    if (ended_ && packet.code != configureRequest && packet.code != terminateRequest) return;
    switch (packet.code) {
        case configureRequest:
            lastLcp_ = packet;
            // Whoever starts again without keys has forgotten everything.
            if (!encrypted && (stage_ != Stage::lcp || ended_)) {
                log("starts again");
                begin();
            }
            // begin may have fallen silent or ended at once, when silentAt or closeAt is lcp.
            if (silent_ || ended_) return;
            agreed_ = true;
            send(Protocol::lcp, pack(Packet{configureAck, packet.id, packet.data}));
            break;
        case configureAck:
            // An answer that arrives twice would otherwise clear the request of a later stage.
            if (packet.id != configureId || stage_ != Stage::lcp) return;
            request_.reset();
            clientAgreed_ = true;
            break;
        case terminateRequest:
            send(Protocol::lcp, pack(Packet{terminateAck, packet.id, ""}));
            return end("has left");
        case terminateAck:
            return end("agrees to leave");
        case echoRequest:
            return send(Protocol::lcp, pack(Packet{echoReply, packet.id, magic}));
        case echoReply:
            // The echo requests of sendLcp have the identifier 0, so replies to them don't count.
            echoReplies_ += packet.id == echoId;
            return;
        default:
            return log("sends LCP code " + std::to_string(packet.code));
    }
    // Either side may be the last to agree, so a request and an Ack both lead here.
    if (stage_ == Stage::lcp && agreed_ && clientAgreed_) {
        eap_.emplace(options_);
        authenticate();
    }
}

void Session::authenticate() {
    if (eap_->stage() == Stage::ipcp) return configure();
    // A stage can take several rounds; it is entered only in the first.
    if (eap_->stage() != stage_ && !enter(eap_->stage())) return;
    // Each ask replaces request_, so of several packets only the last is repeated.
    for (const auto& packet : eap_->next()) ask(Protocol::eap, packet);
}

void Session::configure() {
    // The keys come from eap_, which may be reset only afterwards. The ciphers have to exist
    // before enter and ask, so that what these send is encrypted.
    ciphers_.emplace(eap_->handshake().sending(), eap_->handshake().receiving());
    eap_.reset();
    // IPCP uses the same two flags as LCP, and must not start with its results.
    agreed_ = clientAgreed_ = false;
    if (!enter(Stage::ipcp)) return;
    const Wishes wishes{{addressWish, options_.ownAddress}};
    ask(Protocol::ipcp, pack(Packet{configureRequest, configureId, pack(wishes)}));
}

/// Refuses what it doesn't know, then corrects what is wrong, then agrees.
void Session::takeIpcp(const Packet& packet) {
    if (packet.code == configureAck && packet.id == configureId && stage_ == Stage::ipcp) {
        request_.reset();
        clientAgreed_ = true;
    } else if (packet.code == configureRequest) {
        const auto wishes = unpackWishes(packet.data);
        if (!wishes) return log("sends a frame that makes no sense");
        Wishes unknown, corrected;
        // secondDns selects server 1, any other type 0. A type for which we have no value is
        // refused, such as secondDns when dns has one entry. A client that asks for four zero
        // bytes as its address is told clientAddress, and gets its Ack once it asks for that.
        for (const auto& [type, value] : *wishes) {
            std::string right;
            const std::size_t server = type == secondDns;
            if (type == addressWish) right = options_.clientAddress;
            if ((type == firstDns || type == secondDns) && server < options_.dns.size())
                right = options_.dns[server];
            if (right.empty())
                unknown.emplace_back(type, value);
            else if (value != right || options_.endlessNaks)
                corrected.emplace_back(type, right);
        }
        const unsigned char code = !unknown.empty()     ? configureReject
                                   : !corrected.empty() ? configureNak
                                                        : configureAck;
        const Wishes& answer = !unknown.empty()     ? unknown
                               : !corrected.empty() ? corrected
                                                    : *wishes;
        send(Protocol::ipcp, pack(Packet{code, packet.id, pack(answer)}));
        // A later Nak doesn't take the agreement back. With endlessNaks known types are corrected
        // even when they are right, so only an empty request is agreed to.
        agreed_ |= code == configureAck;
    } else {
        return log("sends IPCP code " + std::to_string(packet.code));
    }
    if (stage_ == Stage::ipcp && agreed_ && clientAgreed_) openNetwork();
}

void Session::openNetwork() {
    if (!enter(Stage::tunnel)) return;
    opened_ = now_;
    // With echo at 0, nextEcho_ keeps the maximum that begin gave it and is never due.
    if (options_.echo > 0ms) nextEcho_ = now_ + options_.echo;
}

/// Not before the client is connected: it would lose its patience.
void Session::encryptAnswers() {
    std::string packet(options_.answerLength, '\0');
    // 0x45 means IPv4 with a header of 20 bytes; the third and fourth byte are the total length,
    // so 1400 gives 0x05 and 0x78. The rest stays zero.
    packet.replace(
        0, 4, {'\x45', 0, static_cast<char>(packet.size() >> 8), static_cast<char>(packet.size())});
    // replace leaves at least 4 bytes, even when answerLength is smaller.
    packet.resize(options_.answerLength);
    answers_.clear();
    for (std::size_t i = 0; i < options_.answers; ++i)
        answers_.push_back(encryptedFlag +
                           ciphers_->sending.encrypt(pack(Frame{Protocol::ip, packet})));
    // receive takes the answers from the back, so now they leave in the order in which they were
    // encrypted.
    std::ranges::reverse(answers_);
}

// Sent once and not repeated. The session isn't over yet: ended_ is set when the client's
// Terminate-Ack arrives.
void Session::dismiss() {
    if (!silent_ && !ended_) sendLcp(terminateRequest);
}

void Session::takePacket(std::string_view packet) {
    received_.add(packet.size());
    if (options_.countOnly) return;
    if (options_.tun < 0) {
        if (const auto answer = testbed::answerPacket(packet)) sendPacket(*answer);
    } else if (::write(options_.tun, packet.data(), packet.size()) < 0) {
        log("sent a packet that the device refuses");
    }
}

void Session::sendPacket(std::string_view packet) {
    if (!isOpen()) return;
    // Counted before deliver applies its faults, so lost packets are included.
    delivered_.add(packet.size());
    send(Protocol::ip, packet);
}

/// Content that passes as far as the code allows it.
void Session::sendLcp(unsigned char code) {
    const auto packet = [&]() -> Packet {
        switch (code) {
            case configureRequest:
                return {code, configureId, lcpWishes};
            case configureAck:
            case configureNak:
            case configureReject:
                // Until the client has sent a request, these are 0 and empty.
                return {code, lastLcp_.id, lastLcp_.data};
            case protocolReject:
                return {code, terminateId, "\x80\x21"};
            case echoRequest:
            case echoReply:
            case discardRequest:
                return {code, 0, magic};
            default:
                return {code, terminateId, ""};
        }
    };
    send(Protocol::lcp, pack(packet()));
}

void Session::ask(Protocol protocol, const std::string& packet) {
    send(protocol, packet);
    // Kept unencrypted, since send encrypts each repetition anew. Without repeats_, nextRepeat_
    // stays at its maximum and serve never finds it due.
    request_ = {protocol, packet};
    if (repeats_) nextRepeat_ = now_ + repeatAfter;
}

void Session::send(Protocol protocol, std::string_view content) {
    const std::string frame = pack(Frame{protocol, content});
    deliver(ciphers_ ? encryptedFlag + ciphers_->sending.encrypt(frame) : plainFlag + frame);
}

// With lost at 3, the frames 3, 6 and 9 vanish, counted from lossyFrom on. With late at 2, frame 2
// waits and follows frame 3, or goes alone when serve finds that 100 ms are over. Only one frame
// is held at a time, and a frame that is to be lost is neither held nor doubled.
void Session::deliver(std::string frame) {
    if (stage_ >= options_.lossyFrom) ++frames_;
    const auto concerns = [this](unsigned every) {
        return every && frames_ && frames_ % every == 0;
    };
    if (concerns(options_.lost)) return;
    if (concerns(options_.late) && !held_) {
        held_ = std::move(frame);
        heldUntil_ = now_ + heldFor;
        return;
    }
    if (concerns(options_.doubled)) outgoing_.push_back({frame, false});
    outgoing_.push_back({std::move(frame), false});
    if (held_) outgoing_.push_back({*std::exchange(held_, {}), false});
}

void Session::serve(Clock::time_point now) {
    now_ = now;
    // A held frame was sent before the session fell silent or ended, so it still goes out.
    if (held_ && now >= heldUntil_) outgoing_.push_back({*std::exchange(held_, {}), false});
    if (silent_ || ended_) return;
    if (request_ && now >= nextRepeat_) {
        nextRepeat_ = now + repeatAfter;
        send(request_->protocol, request_->packet);
    }
    if (now >= nextEcho_) {
        // Counts from the time that was planned and not from now, so that delays don't add up.
        nextEcho_ += options_.echo;
        ++echoes_;
        send(Protocol::lcp, pack(Packet{echoRequest, echoId, magic}));
    }
}

// Has to consider what serve does, under the same conditions, or the caller would sleep too long
// or wake for nothing. The maximum means that nothing is due.
Session::Clock::time_point Session::deadline() const {
    auto next = held_ ? heldUntil_ : Clock::time_point::max();
    if (silent_ || ended_) return next;
    if (request_) next = std::min(next, nextRepeat_);
    return std::min(next, nextEcho_);
}

void Session::end(const std::string& reason) {
    if (ended_) return;
    ended_ = true;
    log(reason);
    // Told from the client's side: what the session received is what the client sent.
    log("sent " + received_.print() + ", received " + delivered_.print() + ", answered " +
        std::to_string(echoReplies_) + " of " + std::to_string(echoes_) + " echoes, " +
        std::to_string(refused_) + " frames were refused");
}

void Session::log(const std::string& text) const {
    std::printf("client %d %s\n", number_, text.c_str());
}

}  // namespace k3gateway
