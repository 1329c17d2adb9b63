#include "k3proto/offline.h"

#include <thread>

#include "common/hex.h"
#include "common/require.h"
#include "common/wipe.h"
#include "k3crypto/log.h"

namespace K3Proto {
namespace {

using namespace kvr::literals;

std::atomic<bool> busy = false;  // with the connection of any client

// From 172.17.9.235 to 172.17.6.45.
constexpr auto echoRequest = "45000020000040004001d2a2ac1109ebac11062d0800e2e31317000100010203"_hex;

}  // namespace

void ClientImplFake::connect(const Settings& settings) {
    KVR_REQUIRE(!busy.exchange(true), "another offline connection runs");
    Log::inf("ClientImplFake::connect(%s, %s)", settings.params.serverAddress.c_str(),
             settings.clientId.c_str());
    leaves_ = false;
    worker_.run([this, settings] {
        const auto error = play(settings);
        busy = false;
        error ? status_.onFailed(*error) : status_.onDisconnected();
    });
}

void ClientImplFake::disconnect() {
    Log::inf("ClientImplFake::disconnect");
    {
        const std::lock_guard lock(mutex_);
        leaves_ = true;
    }
    left_.notify_all();
    worker_.wait();
}

SessionStat ClientImplFake::getSessionStat() const {
    Log::inf("ClientImplFake::getSessionStat");
    return {};
}

std::optional<Error> ClientImplFake::play(const Settings& settings) {
    const auto sleep = [this] {
        std::unique_lock lock(mutex_);
        left_.wait_for(lock, second_, [this] { return leaves_.load(); });
    };
    const int localPort = settings.params.localPort, serverPort = settings.params.serverPort;

    status_.onConnecting(ConnectingStage::InitialConnecting);
    sleep();
    if (localPort == 1) return Error::ServerNotResponding;
    status_.onConnecting(ConnectingStage::SearchingServer);
    sleep();
    status_.onConnecting(ConnectingStage::Authenticating);
    Credentials credentials;
    const bool given = credentials_.getCredentials(settings.clientId, credentials);
    kvr::wipe(credentials.password.data(), credentials.password.size());
    if (!given) {
        Log::inf("Could not get credentials, canceling");
        return Error::LoginFail;
    }
    if (localPort == 2) return Error::LoginFail;
    Log::inf("Got auth credentials for client '%s'", settings.clientId.c_str());
    sleep();
    credentials_.afterCredentials();
    status_.onConnecting(ConnectingStage::VerifyingServer);
    sleep();
    status_.onConnecting(ConnectingStage::ConfiguringNetwork);
    sleep();
    status_.onConnected({.address = "192.168.0.1",
                         .peerAddress = "192.168.0.253",
                         .dnsServers = {"192.168.0.100", "192.168.0.101"},
                         .protectedNetworks = {{"10.0.0.1", 8}},
                         .unprotectedNetworks = {{"11.0.0.2", 8}},
                         .filter = false});
    if (serverPort == 1) {
        sleep();
        return Error::DisconnectedByServer;
    }
    while (!leaves_) {
        sleep();
        if (data_)
            data_->onData(reinterpret_cast<const char*>(echoRequest.data()), echoRequest.size());
    }
    return {};
}

}  // namespace K3Proto
