/*
 * Runs a session on a thread of its own: it starts attempts, reacts to the connector, the tunnel
 * and the credentials provider, and reconnects or ends when one of them fails. Work that starts or
 * ends an attempt belongs on the session's thread, and callbacks from elsewhere post it there. A
 * connector and a tunnel are made for each attempt, whereas the provider and the counters outlive
 * it. The stage machine ties the steps together, and a timer tick drives reconnecting and the
 * inactivity limit.
 */
#include "k4proto/connection/k4proto_impl.h"

#include <boost/asio/post.hpp>
#include <utility>

#include "common/require.h"
#include "k4proto/keys/platform.h"
#include "k4proto/log.h"

namespace k4proto {

using connection::Event;

namespace {

/// What the owner answers: null or "no" when there is nobody to ask.
template <typename Result, typename... Args>
Result ask(const char* name, const std::function<Result(Args...)>& callback,
           const auto&... arguments) {
    if (callback) return callback(arguments...);
    log::warning("k4proto_impl {} not set", name);
    return Result();
}

}  // namespace

client::details::details(const ConnectionParams& params, bool mutualTls,
                         const std::shared_ptr<TunnelFactory>& tunnelFactory,
                         const SessionTimes& times)
    : params_(params),
      mutualTls_(mutualTls),
      tunnelFactory_(tunnelFactory),
      times_(times),
      reconnectsLeft_(params.reconnectCount),
      lastTunAccess_(now()),
      timer_(ioContext_, times.tick) {
    log::debug("k4proto_impl {}", params_.toString());
    KVR_REQUIRE(tunnelFactory != nullptr);
    // A plain this is enough, as fsm_ is a member. A shared pointer here would make the session
    // own itself and never be freed.
    fsm_.setOnStateConnectionChange(
        [this](ConnectingStage now, ConnectingStage before) { onStage(now, before); });
}

bool client::details::startConnect() {
    // The pending wait gives run() work from the start; with an empty queue it would return at
    // once.
    waitForTick();
    // The thread's own shared pointer keeps the session alive until the loop has ended, even if
    // the owner lets go in a callback. Call this once: assigning to a std::thread that is still
    // joinable ends the program.
    thread_ = std::thread([self = shared_from_this()] { self->run(); });
    boost::asio::post(ioContext_, [this] { doConnect(); });
    return true;
}

// Only queues the request, so a callback on the connector's thread can call it too. True does not
// mean that the session has ended.
bool client::details::startDisconnect() {
    postTerminate(Errors::NoError);
    return true;
}

void client::details::release() {
    log::debug("k4proto_impl clear start");
    // Inside a callback on the session's thread a join would wait for itself. The thread is
    // detached instead, and run() cleans up after the loop.
    if (ioContext_.get_executor().running_in_this_thread()) {
        abandoned_ = true;
        thread_.detach();
    } else {
        // Returns after terminate has stopped the loop, so the session must be ending already.
        if (thread_.joinable()) thread_.join();
        letGo();
    }
    log::debug("k4proto_impl clear end");
}

// Checks the form of the packet only: the configured ranges don't apply, and the packet is not
// counted in the statistics.
void client::details::sendIpData(const std::vector<unsigned char>& packet) {
    if (!platform::isIpPacketValidPlatform(reinterpret_cast<const char*>(packet.data()),
                                           packet.size(), nullptr)) {
        log::error("k4proto_impl sendIpData, wrong ip packet");
        return;
    }
    lastTunAccess_ = now();
    if (const auto connector = currentConnector()) connector->sendBinary(packet);
}

bool client::details::setTunFd(int descriptor) {
    // Queued so that the tunnel is used on the session's thread. Before the first attempt there is
    // no tunnel, and the descriptor is dropped.
    boost::asio::post(ioContext_, [this, descriptor] {
        if (tunnel_) tunnel_->setFd(descriptor);
    });
    return true;
}

std::shared_ptr<Tunnel> client::details::getTunnel() const {
    const std::lock_guard lock(mutex_);
    return tunnel_;
}

// Hands out a shared pointer, so the connector lives through the caller's send even if a new
// attempt replaces it meanwhile.
std::shared_ptr<connection::connector> client::details::currentConnector() const {
    const std::lock_guard lock(mutex_);
    return connector_;
}

std::int64_t client::details::now() const {
    // Whole units of times_.second on a clock that never runs backwards, so changes of the system
    // time don't trigger the inactivity limit.
    return std::chrono::steady_clock::now().time_since_epoch() / times_.second;
}

void client::details::setAttempt(std::shared_ptr<connection::connector> connector,
                                 std::shared_ptr<Tunnel> tunnel) {
    // The old ones go with the arguments, after the lock: a tunnel may wait for its thread, which
    // sends packets.
    const std::lock_guard lock(mutex_);
    connector_.swap(connector);
    tunnel_.swap(tunnel);
}

void client::details::run() {
    log::info("k4proto loop start");
    ioContext_.run();
    log::info("k4proto loop finished");
    // In the callback itself it was too early: terminate still needed the session after
    // onDisconnected returned.
    if (abandoned_) letGo();
}

// Runs when the loop has ended or was never started, so nothing on the session's thread still uses
// the provider.
void client::details::letGo() {
    credProvider_.reset();
    setAttempt(nullptr, nullptr);
}

void client::details::waitForTick() {
    timer_.async_wait([this](const boost::system::error_code& error) {
        // A cancelled wait reports an error, and the chain of ticks ends here.
        if (error) return;
        // Counts from the previous expiry, not from now, so delays don't add up. After a callback
        // that lasted several ticks, the overdue ones follow at once.
        timer_.expires_at(timer_.expiry() + times_.tick);
        waitForTick();
        doReconnect();
    });
}

void client::details::doReconnect() {
    const auto stage = fsm_.getState();
    if (stage == ConnectingStage::Reconnecting) {
        const auto waited = (std::chrono::steady_clock::now() - reconnectStart_) / times_.second;
        log::debug("k4proto_impl doReconnect, wait sec  {}", waited);
        if (!onNetworkAvailable) log::debug("k4proto_impl doReconnect, onNetworkAvailable not set");
        // Asked on every tick of the wait, also before the delay is over, so the answer should
        // come quickly.
        const bool available = !onNetworkAvailable || onNetworkAvailable();
        log::debug("k4proto_impl doReconnect, onNetworkAvailable {}", available);
        // The wait is in whole units and must exceed the delay: with a delay of 5, a wait of 5 is
        // too short and 6 is enough.
        if (waited <= params_.reconnectDelaySec || !available) return;
        fsm_.reset();
        boost::asio::post(ioContext_, [this] { doConnect(); });
    } else if (stage == ConnectingStage::VpnConnectionUp && params_.inactiveTimeoutSec > 0) {
        // Other threads move lastTunAccess_ forward, so it is read before the clock; the other way
        // round, the difference could be negative.
        const std::int64_t last = lastTunAccess_, present = now();
        // With a limit of 60, a silence of 60 is allowed and 61 ends the attempt.
        if (present - last <= params_.inactiveTimeoutSec) return;
        log::debug("k4proto_impl last tun access  {} sec, now {} sec", last, present);
        postTerminate(Errors::InactivityTimeout);
    }
}

bool client::details::doConnect() {
    log::info("k4proto_impl doConnect");
    fsm_.onEvent(Event::doConnect);

    auto tunnel = tunnelFactory_->create();
    tunnel->onError = weakly(&details::onTunnelError);
    tunnel->onReadPacket = weakly(&details::onTunnelPacket);
    // Comes before the credentials, so that a failure there has this attempt's connector and
    // tunnel to stop, not those of the last.
    setAttempt(makeConnector(otp_), std::move(tunnel));
    if (!credProvider_ && !makeCredentials()) return false;

    // Consent to a certificate holds for one attempt. Clearing has to precede startConnect, after
    // which the connector's thread uses the set.
    approved_.clear();
    // Only the session's thread replaces connector_, so reading it on this thread needs no lock.
    connector_->onBinaryData = weakly(&details::onBinaryData);
    connector_->onTextData = weakly(&details::onTextData);
    connector_->onSocketCreated = weakly(&details::onSocket);
    connector_->onSocketConnected = weakly(&details::onSocketConnected);
    connector_->onConnected = weakly(&details::onWebsocketRequested);
    connector_->onDisconnecting = weakly(&details::onDisconnecting);
    connector_->onStartVerifyServer = weakly(&details::onStartVerifyServer);
    connector_->onFinishVerifyServer = weakly(&details::onFinishVerifyServer);
    // The callbacks above must be in place by now, as they may arrive on another thread before
    // this returns.
    const Errors error = connector_->startConnect(credProvider_);
    if (error == Errors::NoError) return true;
    terminate(error);
    return false;
}

/// False: the session has ended for want of them.
bool client::details::makeCredentials() {
    auto bundle =
        mutualTls_ ? ask("getCryptoBundle", getCryptoBundle) : ask("getSeedOnly", getSeedOnly);
    // Mutual TLS needs the user's key container, whereas a login is content with any bundle, and
    // the two failures are reported as different errors.
    if (mutualTls_ && (!bundle || bundle->keyContainer.empty())) {
        log::error("k4proto_impl doConnect getCryptoBundle retutn null");
        terminate(Errors::DecryptFail);
        return false;
    }
    if (!bundle) {
        log::error("k4proto_impl doConnect getSeedOnly retutn null");
        terminate(Errors::InternalFatalError);
        return false;
    }
    credProvider_ = makeProvider(*bundle);
    // Set before extract, which may already have to store a new seed and reports UpdateSeedFail if
    // it can't.
    credProvider_->onUpdateCryptoContainer = weakly(&details::onNewContainer);
    credProvider_->onUpdateSeed = weakly(&details::onNewSeed);
    credProvider_->onRandomFail = weakly(&details::onRandomFail);
    const auto result = credProvider_->extract(std::move(bundle));
    // Comes before the result is judged, so the owner is told to wipe after a failed extraction as
    // well.
    if (mutualTls_ && onWipe) onWipe();
    // On an error the session has been terminated by the time this returns false, so callers just
    // return.
    return handleCProviderError(result);
}

bool client::details::handleCProviderError(crypto::cryptoError result) {
    const auto error = [&] {
        using enum crypto::cryptoError;
        switch (result) {
            case NoError:
                return Errors::NoError;
            case InvalidData:
                return Errors::CrlOrRootFileParseFail;
            // Certificates that are expired, not yet valid or otherwise invalid share one error,
            // whether they are the user's or the authority's.
            case UserCertificateTimeExpired:
            case CaCertificateTimeExpired:
            case UserCertificateNotActive:
            case CaCertificateNotActive:
            case CertificateInvalid:
                return Errors::ClientCertExpired;
            case WrongPassword:
                return Errors::DecryptFail;
            case UpdateSeedFail:
                return Errors::UpdateSeedFail;
            case NoRootCert:
                return Errors::RootCertNotFound;
            case UserCertificateRevoke:
                return Errors::UserCertificateRevoke;
            case RootCertificateRevoke:
                return Errors::RootCertificateRevoke;
            default:
                return Errors::InternalFatalError;
        }
    }();
    if (error == Errors::NoError) return true;
    terminate(error);
    return false;
}

void client::details::terminate(Errors error) {
    const auto stage = fsm_.getState();
    if (stage == ConnectingStage::Disconnecting) {
        log::info("terminate in progress, state {} ", connection::StateToStr(stage));
        return;
    }
    log::info("terminate err code : {} desc: {} ", static_cast<std::uint32_t>(error),
              errToStr(error));
    // The old attempt is stopped first because the event runs askOtp before it returns, and that
    // may already start the next attempt, which a later stop would end.
    if (error == Errors::NeedOTP) {
        stopAttempt();
        fsm_.onEvent(Event::requestOtp);
        return;
    }
    // The stage changes first, so that configuration text arriving during the teardown is refused.
    // From OtpRequested and Idle this leads straight to Idle and calls onIdle.
    fsm_.onEvent(Event::DoDisconnect);
    // Returns when the connector's threads have ended, so none of its callbacks runs beyond this
    // point.
    stopAttempt();
    // A one-time password serves one attempt; a reconnect starts with the user's own password
    // again.
    otp_ = {};
    if (mayReconnect(error)) {
        log::info("k4proto_impl start reconnect");
        if (onReconnecting) onReconnecting(error);
        fsm_.onEvent(Event::DoReconnecting);
    } else {
        // The owner may destroy its handle in here; the thread's shared pointer keeps the members
        // valid for the lines below.
        if (onDisconnected) onDisconnected(error);
        fsm_.onEvent(Event::DisconnectComplite);
        // Makes run() return; handlers still in the queue are not run any more.
        ioContext_.stop();
    }
}

// The connector goes first, because its thread writes received packets to the tunnel. It waits for
// that thread, so this must not be called from a connector callback.
void client::details::stopAttempt() {
    if (connector_) connector_->doDisconnect();
    if (tunnel_) tunnel_->down();
}

// A yes uses up one reconnect unless the connection is persistent. With a count of 2, two failures
// in a row are retried and the third ends the session. An error that is not recoverable ends a
// persistent one too.
bool client::details::mayReconnect(Errors error) {
    if (!recoverable(error)) return false;
    if (params_.persistentConnect) return true;
    if (reconnectsLeft_ < 1) return false;
    --reconnectsLeft_;
    return true;
}

void client::details::askOtp() {
    log::error("NeedOtp before onGetOTP()");
    // Any gateway may ask, also when the owner knows no one-time passwords.
    if (const auto otp = ask("getOTP", getOTP)) {
        otp_ = *otp;
        // Runs inside the event that led to OtpRequested, which works because the stage machine
        // holds no lock during its callback.
        doConnect();
    } else {
        terminate(Errors::NoError);
    }
}

void client::details::bringUp() {
    // The attempt may have ended since, and then its tunnel stays down.
    if (fsm_.getState() != ConnectingStage::VpnConnectionUp) return;
    // The stage is VpnConnectionUp and onConnected has run before the tunnel is opened, so a
    // failure here comes after the owner was told of the connection.
    if (!tunnel_->open()) {
        log::error("k4proto_impl m_tunnel open fail");
        terminate(Errors::InternalFatalError);
        return;
    }
    std::string unused;
    if (!tunnel_->up(ipConfig_, unused)) {
        log::error("k4proto_impl m_tunnel up fail");
        terminate(Errors::InternalFatalError);
    }
}

// Callbacks of the connector must come through here: terminate waits for the connector's thread,
// and on that very thread it would never return.
void client::details::postTerminate(Errors error) {
    boost::asio::post(ioContext_, [this, error] { terminate(error); });
}

// Runs on whichever thread raised the event, often the connector's, so nothing here may wait for
// that thread.
void client::details::onStage(ConnectingStage now, ConnectingStage before) {
    log::info(" {} => {}", connection::StateToStr(before), connection::StateToStr(now));
    switch (now) {
        using enum ConnectingStage;
        case Initial:
        case Connecting:
        case VerifyServer:
        case WebsocketConnected:
        case ConfiguringNetwork:
            if (onConnecting) onConnecting(now);
            break;
        case OtpRequested:
            askOtp();
            break;
        case Reconnecting:
            // doReconnect measures the delay from this moment, when the old attempt has been torn
            // down.
            reconnectStart_ = std::chrono::steady_clock::now();
            break;
        case Idle:
            otp_ = {};
            if (onIdle) onIdle();
            break;
        case VpnConnectionUp:
        case Disconnecting:
            break;
    }
}

void client::details::onTunnelError(Errors error, const std::string& text) {
    log::error("k4proto_impl onTunnelError {} : {} ", errToStr(error), text);
    postTerminate(error);
}

void client::details::onTunnelPacket(const unsigned char* packet, std::size_t length) {
    // Counts as activity even if the packet is refused below.
    lastTunAccess_ = now();
    if (!ipConfig_.validateIpPacket(reinterpret_cast<const char*>(packet), length)) return;
    // Counts what is offered to the connector, which may still drop a packet when its queue is
    // full.
    stat_.sentBytes += length;
    ++stat_.sentPackets;
    if (const auto connector = currentConnector()) connector->sendBinary(packet, length);
}

bool client::details::onNewContainer(const std::vector<char>& container) {
    // Without a callback ask gives false, so a container that nobody stores ends the attempt. The
    // end is posted, since this can run in the middle of extract.
    if (ask("onUpdateCryptoContainer", onUpdateCryptoContainer, container)) return true;
    log::info("k4proto_impl onUpdateCryptoContainer fail");
    postTerminate(Errors::UpdateSeedFail);
    return false;
}

bool client::details::onNewSeed(const K4SecContainer& seed) {
    if (ask("onUpdateSeed", onUpdateSeed, seed)) return true;
    log::info("k4proto_impl onUpdateSeed fail");
    postTerminate(Errors::UpdateSeedFail);
    return false;
}

void client::details::onRandomFail(Errors error) {
    log::info("k4proto_impl onRandomFail");
    postTerminate(error);
}

void client::details::onBinaryData(const unsigned char* packet, std::size_t length) {
    lastTunAccess_ = now();
    if (!platform::isIpPacketValidPlatform(reinterpret_cast<const char*>(packet), length,
                                           nullptr)) {
        log::error("k4proto_impl onBinaryData,  wrong ip packet");
        // A malformed packet is counted and skipped, and the connection goes on; a failed write to
        // the tunnel ends the attempt.
        stat_.droppedBytes += length;
        ++stat_.droppedPackets;
        return;
    }
    // Needs no lock: tunnel_ is replaced only after stopAttempt has waited for this connector's
    // thread.
    if (const int result = tunnel_->write(packet, length); result < 0) {
        log::error("k4proto_impl writeData to tunnel ret {}", result);
        postTerminate(Errors::InternalNonfatalError);
        return;
    }
    // The owner gets a copy, and only of packets that the tunnel accepted.
    if (onIpPacket) onIpPacket({packet, packet + length});
    stat_.receivedBytes += length;
    ++stat_.receivedPackets;
}

void client::details::onTextData(const std::string& text) {
    // One configuration is accepted per connection. A second text ends the attempt, so ipConfig_
    // stays unchanged while the tunnel's packets are checked against it.
    if (const auto stage = fsm_.getState(); stage != ConnectingStage::WebsocketConnected) {
        log::error("k4proto_impl onTextData ignore proccessing in state {}",
                   connection::StateToStr(stage));
        log::error("k4proto_impl onData size {}\n{} ", text.size(), text);
        postTerminate(Errors::InternalNonfatalError);
        return;
    }
    log::debug("k4proto_impl onTextData size {}\n{} ", text.size(), text);
    fsm_.onEvent(Event::ReciveTextData);
    if (!ipConfig_.fromJsonString(text)) {
        postTerminate(Errors::InternalFatalError);
        return;
    }
    // Has to be set before onConnected and the tunnel receive the configuration.
    ipConfig_.setAllowedDomains({params_.serverIp, params_.proxyIp});
    lastTunAccess_ = now();  // before a tick can find the tunnel up, and long inactive
    fsm_.onEvent(Event::ConfiguringNetworkComplite);
    if (onConnected) onConnected(ipConfig_);
    // Posted after onConnected has returned, so the owner sees the configuration before the tunnel
    // comes up with it.
    boost::asio::post(ioContext_, [this] { bringUp(); });
    connector_->startHeartbeat();
}

void client::details::onSocket(int descriptor, const std::string& address) {
    log::info("k4proto_impl onSocketCreated FD = {} serverIp {}", descriptor, address);
    // The address is captured by value, as the reference may be gone when the handler runs. The
    // owner's callback below may therefore come before the tunnel's.
    boost::asio::post(ioContext_,
                      [this, descriptor, address] { tunnel_->socketCreated(descriptor, address); });
    if (onSocketCreated) onSocketCreated(descriptor, address);
}

void client::details::onSocketConnected(int descriptor) {
    log::info("k4proto_impl onSocketConnected FD = {}", descriptor);
    fsm_.onEvent(Event::SocketConnected);
}

void client::details::onWebsocketRequested() {
    log::info("k4proto_impl onConnected");
    fsm_.onEvent(Event::WebsocketOpen);
    // Reaching this point restores the full count, so the limit applies to failures in a row and
    // not to the whole session.
    reconnectsLeft_ = params_.reconnectCount;
}

void client::details::onDisconnecting(Errors error) {
    log::debug("k4proto_impl onDisconnecting {}", static_cast<std::uint32_t>(error));
    postTerminate(error);
}

bool client::details::onStartVerifyServer(crypto::x509Cert& certificate, bool needApprove) {
    log::debug("k4proto_impl onStartVerifyServer need_approve {}", needApprove);
    // The first certificate of the chain moves the stage, and the rest find it already there.
    if (fsm_.getState() != ConnectingStage::VerifyServer) {
        fsm_.onEvent(Event::VerifyServerChain);
        log::info("k4proto_impl TODO show server certs");
    }
    // One certificate may have several faults, and comes once for each.
    const auto& der = certificate.getDer();
    // True only passes the certificate on to onFinishVerifyServer. With two faults the owner is
    // asked once, because consent is kept under the certificate's bytes.
    if (!needApprove || approved_.contains(der)) return true;
    if (!onServerVerify) {
        log::warning("k4proto_impl verify callback not set");
        return false;
    }
    // A refusal is not remembered, so the same certificate would be asked about again.
    if (!onServerVerify(der)) return false;
    approved_.insert(der);
    return true;
}

bool client::details::onFinishVerifyServer(crypto::x509Cert& certificate) {
    log::debug("k4proto_impl onFinishVerifyServer");
    // Here an unset callback means yes, the opposite of what ask would answer.
    if (!onServerVerified) {
        log::debug(
            "k4proto_impl verified callback is not set; consider a result of its call as "
            "successful");
        return true;
    }
    return onServerVerified(certificate.getDer());
}

}  // namespace k4proto
