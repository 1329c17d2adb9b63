#include "k3proto/ppp/node.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "common/wipe.h"
#include "k3crypto/frames.h"
#include "k3crypto/log.h"

namespace PPP {
namespace {

using K3Proto::ConnectingStage;
using K3Proto::Error;

constexpr std::size_t shortestEncrypted = 16;

template <class Byte>
std::string_view textOf(std::span<Byte> bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

/// Empty for 0, which is none.
std::string toText(std::uint32_t address) {
    std::string text;
    if (!address) return text;
    for (const int shift : {24, 16, 8, 0})
        text += (text.empty() ? "" : ".") + std::to_string(address >> shift & 0xff);
    return text;
}

}  // namespace

PppNode::PppNode(NodeObserver& observer, Outbox& outbox, Timers& timers, const Times& times,
                 const Certificates& login)
    : observer_(observer),
      outbox_(outbox),
      times_(times),
      lcp_(*this, Proto::eap, timers, times),
      ipcp_(*this, timers, times),
      login_(timers, [this] { refuse(Error::ServerNotResponding); }) {
    eap_.emplace(static_cast<EapObserver&>(*this), login.clientId, login.credentials,
                 login.clientCert, login.caChain, login.crls, login.version,
                 [&timers] { return timers.now(); });
}

PppNode::PppNode(NodeObserver& observer, Outbox& outbox, Timers& timers, const Times& times,
                 const std::optional<Password>& login)
    : observer_(observer),
      outbox_(outbox),
      times_(times),
      lcp_(*this, login ? Proto::pap : Proto::none, timers, times),
      ipcp_(*this, timers, times),
      login_(timers, [this] { refuse(Error::ServerNotResponding); }),
      line_(std::in_place) {
    if (login) pap_.emplace(static_cast<PapObserver&>(*this), login->name, login->password);
}

PppNode::Readiness PppNode::init() {
    Log::inf("PppNode::init");
    switch (eap_->init()) {
        case K3Proto::Auth::Ready:
            return Readiness::ready;
        case K3Proto::Auth::NoCredentials:
            return Readiness::cancelled;
        case K3Proto::Auth::BadAuthorities:
            observer_.onDisconnecting(Error::CrlOrRootFileParseFail);
            break;
        case K3Proto::Auth::SeedNotStored:
            observer_.onDisconnecting(Error::UpdateSeedFail);
            break;
        default:
            observer_.onDisconnecting(Error::DecryptFail);
    }
    return Readiness::failed;
}

void PppNode::connect() {
    phase_ = Phase::establish;
    lcp_.open();
    observer_.onConnecting(ConnectingStage::SearchingServer);
}

void PppNode::disconnect(Error reason) {
    if (phase_ == Phase::over) return;
    phase_ = Phase::terminate;
    login_.stop();
    outbox_.closeNetwork();
    lcp_.close(reason);
}

void PppNode::receive(std::string_view bytes) {
    line_->add(bytes, [this](std::string_view frame) { receiveFrame(frame, false); });
}

void PppNode::receive(std::span<const std::span<char>> records) {
    while (!records.empty()) {
        // A plain one may bring the keys for those behind it.
        const auto plain = std::ranges::find_if_not(records, [](std::span<char> record) {
            return textOf(record).starts_with(encryptedFrame);
        });
        if (plain != records.begin()) receiveEncrypted({records.begin(), plain});
        if (plain == records.end()) return;
        if (const auto record = textOf(*plain); record.starts_with(plainFrame))
            receiveFrame(record.substr(1), false);
        records = {plain + 1, records.end()};
    }
}

void PppNode::receiveEncrypted(std::span<const std::span<char>> records) {
    if (!session_) {
        // The gateway still holds the session of the connection before.
        Log::inf("Too fast reconnection. Try again");
        observer_.onDisconnecting(Error::DisconnectedByServer);
        return disconnect();
    }
    std::vector<std::span<std::uint8_t>> frames;
    frames.reserve(records.size());
    for (const auto record : records)
        if (record.size() > shortestEncrypted)
            frames.emplace_back(reinterpret_cast<std::uint8_t*>(record.data()) + 1,
                                record.size() - 1);
    const std::size_t all = frames.size();
    K3Proto::decryptFrames(*session_, frames);
    for (std::size_t i = frames.size(); i < all; ++i) Log::err("error decrypting packet");
    for (const auto frame : frames) receiveFrame(textOf(frame), true);
    for (const auto record : records) kvr::wipe(record.data(), record.size());
}

void PppNode::receiveFrame(std::string_view bytes, bool encrypted) {
    if (observer_.givenUp()) disconnect();
    const auto frame = unpackFrame(bytes);
    if (!frame || phase_ == Phase::dead || phase_ == Phase::over) return;
    // A line can't encrypt anything. Elsewhere the network takes nothing that a stranger may have
    // sent.
    const bool network = phase_ == Phase::network && (encrypted || line_);
    switch (frame->proto) {
        case Proto::lcp:
            return lcp_.receive(frame->payload);
        case Proto::eap:
            // Later, too: the last answer may have got lost.
            if ((phase_ == Phase::authenticate || phase_ == Phase::network) && eap_)
                eap_->receive(frame->payload);
            return;
        case Proto::pap:
            if (phase_ == Phase::authenticate && pap_) pap_->receive(frame->payload);
            return;
        case Proto::ipcp:
            if (network) ipcp_.receive(frame->payload);
            return;
        case Proto::ip:
            if (network && ipcp_.isOpened()) observer_.onPacket(frame->payload);
            return;
        case Proto::none:
            return;
    }
}

void PppNode::refuse(Error error) {
    Log::err("PppNode: authentication failed");
    observer_.onDisconnecting(error);
    disconnect();
}

void PppNode::startNetwork() {
    Log::inf("PppNode: start networking");
    phase_ = Phase::network;
    login_.stop();
    observer_.onConnecting(ConnectingStage::ConfiguringNetwork);
    ipcp_.open();
}

void PppNode::onLcpOpened() {
    phase_ = Phase::authenticate;
    if (!eap_ && !pap_) {
        Log::inf("PppNode: LCP is up, start networking");
        return startNetwork();
    }
    Log::inf("PppNode: LCP is up, authenticating over %s", eap_ ? "EAP" : "PAP");
    // A session is for one login. The next connection gets another.
    if (session_) return refuse(Error::DisconnectedByServer);
    observer_.onConnecting(ConnectingStage::Authenticating);
    if (!login_.isRunning()) login_.start(times_.login);  // a link that starts anew gains no time
    if (pap_) pap_->start();
}

void PppNode::onLcpClosing(Error reason) {
    Log::inf("PppNode: LCP is going down");
    phase_ = Phase::terminate;
    outbox_.closeNetwork();
    observer_.onDisconnecting(reason);
    ipcp_.down();
}

void PppNode::onLcpClosed(Error reason) {
    phase_ = Phase::over;
    login_.stop();
    observer_.onDisconnecting(reason);
}

void PppNode::sendEap(std::string_view packet) {
    outbox_.send(Proto::eap, packet);
    login_.start(times_.login);
}

void PppNode::onAuthSuccess(std::shared_ptr<K3Proto::Session> session) {
    session_ = std::move(session);
    outbox_.encrypt(session_);
    Log::inf("PppNode: authenticated successfully");
    startNetwork();
}

void PppNode::onNotify(Error error) {
    Log::inf("PppNode: EAP layer notification with code %u", static_cast<unsigned>(error));
    observer_.onNotify(error);
}

void PppNode::onPapAnswer(bool accepted) {
    if (!accepted) return refuse(Error::LoginFail);
    Log::inf("PppNode: authenticated successfully");
    startNetwork();
}

void PppNode::onIpcpOpened() {
    Log::inf("PppNode: network is opened");
    K3Proto::IpConfig config;
    config.address = toText(ipcp_.address());
    config.peerAddress = toText(ipcp_.peerAddress());
    for (const auto server : {ipcp_.primaryDns(), ipcp_.secondaryDns()})
        if (server) config.dnsServers.push_back(toText(server));
    if (eap_) {
        config.protectedNetworks = eap_->protectedNetworks();
        config.unprotectedNetworks = eap_->filterNetworks();
        config.filter = eap_->filterMode() == EapNode::FilterMode::forbidUnprotected;
        if (!config.filter && !config.unprotectedNetworks.empty())
            Log::inf("Warning: received unprotected nets when filter is off");
    }
    outbox_.openNetwork(config.filter ? std::optional(Networks(config.protectedNetworks))
                                      : std::nullopt);
    observer_.onConnected(config);
    lcp_.startEcho();
}

void PppNode::onIpcpClosing() {
    Log::inf("PppNode: network is closing");
    outbox_.closeNetwork();
}

void PppNode::onIpcpClosed() {
    Log::inf("PppNode: IPCP is closing");
    if (phase_ == Phase::terminate) return;
    observer_.onDisconnecting(Error::IpNegotiationFail);
    // A link without a network is of no use, but its echoes would keep it.
    disconnect();
}

}  // namespace PPP
