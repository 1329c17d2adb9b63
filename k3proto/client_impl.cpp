#include "k3proto/client_impl.h"

#include <poll.h>

#include "common/require.h"
#include "k3crypto/log.h"
#include "k3proto/library.h"

namespace K3Proto {
namespace {

using Clock = PPP::Timers::Clock;

constexpr std::chrono::milliseconds longestPoll = std::chrono::hours(1);  // fits in its int

/// Whether the same may end otherwise another time.
bool isPassing(Error error) {
    switch (error) {
        case Error::PortUnreach:
        case Error::UserAccessDeniedByTime:
        case Error::UserBlocked:
        case Error::InvalidServerCert:
        case Error::UnknownClient:
        case Error::ServerBlocked:
        case Error::NoFreeLicenses:
        case Error::TooManyConnections:
        case Error::VerifyServerCertChain:
        case Error::CheckValidationValue:
        case Error::RootCertNotFound:
        case Error::ClientCertExpired:
        case Error::ClientCertRevoked:
        case Error::DecryptFail:
        case Error::UpdateSeedFail:
        case Error::InactivityTimeout:
        case Error::InternalFatalError:
        case Error::CrlOrRootFileParseFail:
        case Error::LoginFailOnProxy:
        case Error::TimeOutOnProxy:
            return false;
        default:
            return true;
    }
}

/// The library's cryptography, for as long as this lives.
class Started {
public:
    ~Started() {
        if (started_) deinitialize();
    }
    explicit operator bool() const { return started_; }

private:
    const bool started_ = initialize();
};

}  // namespace

ClientImpl::ClientImpl(ICredProvider& credentials, IStatusMonitor& status, IDataMonitor* data,
                       int vpnServerHandle, const PPP::Times& times)
    : owner_{credentials, status, data}, vpnServerHandle_(vpnServerHandle), times_(times) {}

ClientImpl::~ClientImpl() {
    KVR_REQUIRE(shared_.status == Status::StatusIdle, "destroying when not idle");
}

void ClientImpl::connect(const Settings& settings) {
    Log::inf("ClientImpl::connect");
    {
        const std::lock_guard lock(calls_);
        KVR_REQUIRE(shared_.status == Status::StatusIdle, "connect when not idle");
        shared_.leaves = false;
        shared_.status = Status::StatusConnecting;
    }
    reconnectAttempts_ = settings.reconnectAttempts;
    worker_.run([this, settings] { run(settings); });
}

void ClientImpl::disconnect() {
    Log::inf("ClientImpl::disconnect");
    const std::lock_guard lock(calls_);
    if (shared_.status == Status::StatusIdle)
        return Log::inf("ClientImpl::disconnect, already disconnect, idle state");
    shared_.leaves = true;
    shared_.wakeup.call();
}

bool ClientImpl::sendData(std::string_view packet) {
    if (shared_.status == Status::StatusIdle) {
        Log::err("Ignoring %zu bytes of data while not active", packet.size());
        return false;
    }
    const bool sent = shared_.outbox.sendPacket(packet);
    (sent ? shared_.traffic.sent : shared_.traffic.dropped).count(packet.size());
    return sent;
}

void ClientImpl::setNetworkAvailable(bool available) {
    shared_.network = available;
    // The only attempt that was allowed would find no network.
    int one = 1;
    if (!available) reconnectAttempts_.compare_exchange_strong(one, 0);
}

void ClientImpl::run(const Settings& settings) {
    if (vpnServerHandle_) {
        Log::err("VpnServer for this platform is a stub");
        return end(Error::BindVpnFail);
    }
    // Its owner may have started the library in vain, or not at all. The log tells what is missing.
    const Started library;
    if (!library) return end(Error::InternalFatalError);
    for (int failures = 0, unlucky = 0;;) {
        Log::inf("ClientImpl::doConnect");
        const auto [error, connected, lackedKeys] = attempt(settings);
        Log::inf("ClientImpl::onDisconnected(%d)", shared_.leaves.load());
        if (connected) failures = unlucky = 0;
        if (shared_.leaves) return end();
        // Bad luck counts for nothing, but a gateway may never do better.
        const bool atOnce = lackedKeys && ++unlucky < 3;
        if (!atOnce && !mayReconnect(error, failures)) return end(error);
        shared_.status = Status::StatusConnecting;
        owner_.status.onReconnecting(error);
        if (!wait((atOnce ? 0 : settings.reconnectIntervalSeconds) * times_.second)) return end();
        Log::inf("ClientImpl::onTimer: reconnecting");
    }
}

ClientImpl::Outcome ClientImpl::attempt(const Settings& settings) {
    if (shared_.network) {
        Log::inf("Network is up, calling normal m_connector->start.");
        Attempt attempt(settings, owner_, shared_, times_);
        const Error error = attempt.run();
        return {error, attempt.wasConnected(), attempt.lackedKeys()};
    }
    Log::err("No network, calling m_connector->fakeStart.");
    owner_.status.onConnecting(ConnectingStage::InitialConnecting);
    wait(times_.noNetwork);
    return {Error::ServerUnreach};
}

bool ClientImpl::mayReconnect(Error error, int& failures) const {
    const int allowed = reconnectAttempts_;
    if (!isPassing(error) || allowed == 0) return false;
    // Attempts without a network don't count.
    return shared_.network ? failures++ < allowed : failures <= allowed;
}

bool ClientImpl::wait(std::chrono::milliseconds time) {
    const auto end = Clock::now() + time;
    while (!shared_.leaves) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now());
        if (left.count() <= 0) return true;
        pollfd event{shared_.wakeup.descriptor(), POLLIN, 0};
        poll(&event, 1, static_cast<int>(std::min(left, longestPoll).count()));
        shared_.wakeup.clear();
    }
    return false;
}

void ClientImpl::end(std::optional<Error> error) {
    shared_.status = Status::StatusIdle;
    if (error) owner_.status.onFailed(*error);
    owner_.status.onDisconnected();
}

}  // namespace K3Proto
