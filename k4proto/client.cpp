/*
 * Forwards the public interface to a session object that the handle shares with the session's own
 * thread. Connecting, disconnecting and setting the descriptor are queued for that thread, while
 * sending and the getters work on the caller's. The setters store callbacks without a lock, so
 * they have to run before startConnect lets other threads read them.
 */
#include "k4proto/client.h"

#include <utility>

#include "k4proto/connection/k4proto_impl.h"
#include "k4proto/log.h"

namespace k4proto {

client::client(std::shared_ptr<details> session) : details_(std::move(session)) {}

// Off the session's thread this blocks until the session has ended, so disconnect has to come
// first. Without a startConnect there is no thread to wait for.
client::~client() {
    details_->release();
}

bool client::startConnect() {
    return details_->startConnect();
}
bool client::disconnect() {
    return details_->startDisconnect();
}
void client::sendIpData(const std::vector<unsigned char>& packet) {
    details_->sendIpData(packet);
}
bool client::setTunFd(int descriptor) {
    return details_->setTunFd(descriptor);
}
ConnectingStage client::getConnectingStage() const {
    return details_->getConnectingStage();
}
std::shared_ptr<Tunnel> client::getTunnel() const {
    return details_->getTunnel();
}

// Copies field by field, since atomics can't be copied as a whole. Each counter is read by itself,
// so packets and bytes may be a packet apart while traffic flows.
void client::getSessionStat(SessionStat& stat) const {
    const SessionStat& own = details_->stat();
    stat.sentPackets = own.sentPackets.load();
    stat.receivedPackets = own.receivedPackets.load();
    stat.droppedPackets = own.droppedPackets.load();
    stat.sentBytes = own.sentBytes.load();
    stat.receivedBytes = own.receivedBytes.load();
    stat.droppedBytes = own.droppedBytes.load();
}

void client::setOnLog(std::function<void(const char*)> function) {
    log::setReceiver(std::move(function));
}

void client::setOnIdle(std::function<void()> function) {
    details_->onIdle = std::move(function);
}
void client::setOnReconnecting(std::function<void(Errors)> function) {
    details_->onReconnecting = std::move(function);
}
// Usually comes before onIdle. When the session ends from OtpRequested or Idle, onIdle comes
// first, because DoDisconnect leads straight to Idle there.
void client::setOnDisconnected(std::function<void(Errors)> function) {
    details_->onDisconnected = std::move(function);
}
// Asked while the session has no credentials provider; reconnects reuse the one built from the
// answer.
void client::setGetCryptoBundle(std::function<std::shared_ptr<CryptoBundle_t>()> function) {
    details_->getCryptoBundle = std::move(function);
}
void client::setGetSeedOnly(std::function<std::shared_ptr<CryptoBundle_t>()> function) {
    details_->getSeedOnly = std::move(function);
}
void client::setOnNetworkAvailable(std::function<bool()> function) {
    details_->onNetworkAvailable = std::move(function);
}
void client::setOnWipe(std::function<void()> function) {
    details_->onWipe = std::move(function);
}
// A null answer ends the attempt with NoError, as disconnect does.
void client::setGetOTP(std::function<std::shared_ptr<K4SecContainer>()> function) {
    details_->getOTP = std::move(function);
}
void client::setOnConnecting(std::function<void(ConnectingStage)> function) {
    details_->onConnecting = std::move(function);
}
// Runs before the tunnel is opened, which is queued only after the callback returns.
void client::setOnConnected(std::function<void(const IpConfig&)> function) {
    details_->onConnected = std::move(function);
}
void client::setOnIpPacket(std::function<void(std::vector<unsigned char>)> function) {
    details_->onIpPacket = std::move(function);
}
void client::setOnSocketCreated(std::function<void(int, const std::string&)> function) {
    details_->onSocketCreated = std::move(function);
}
void client::setOnServerVerify(std::function<bool(const Bytes&)> function) {
    details_->onServerVerify = std::move(function);
}
void client::setOnServerVerified(std::function<bool(const Bytes&)> function) {
    details_->onServerVerified = std::move(function);
}
void client::setOnUpdateCryptoContainer(std::function<bool(const Bytes&)> function) {
    details_->onUpdateCryptoContainer = std::move(function);
}
void client::setOnUpdateSeed(std::function<bool(const K4SecContainer&)> function) {
    details_->onUpdateSeed = std::move(function);
}

}  // namespace k4proto
