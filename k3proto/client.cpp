#include "k3proto/client.h"

#include "common/require.h"
#include "k3crypto/log.h"
#include "k3proto/client_impl.h"
#include "k3proto/offline.h"

namespace K3Proto {
namespace {

ClientImplBase* create(bool fake, ICredProvider& credentials, IStatusMonitor& status,
                       IDataMonitor* data, int vpnServerHandle) {
    Log::create("k3proto.txt");
    kvr::logBrokenRequirement = [](const char* line) { Log::err("%s", line); };
    if (fake) return new ClientImplFake(credentials, status, data);
    return new ClientImpl(credentials, status, data, vpnServerHandle);
}

void destroy(ClientImplBase* impl) {
    delete impl;
    Log::destroy();
}

}  // namespace

Client::Client(bool fake, ICredProvider& credentials, IStatusMonitor& status)
    : impl_(create(fake, credentials, status, nullptr, 0), destroy) {}

Client::Client(bool fake, ICredProvider& credentials, IStatusMonitor& status, int vpnServerHandle)
    : impl_(create(fake, credentials, status, nullptr, vpnServerHandle), destroy) {}

Client::Client(bool fake, ICredProvider& credentials, IStatusMonitor& status, IDataMonitor* data)
    : impl_(create(fake, credentials, status, data, 0), destroy) {}

// Until the last report is over, the monitors may still ask this client.
Client::~Client() = default;

void Client::connect(const ConnectionParams& params, ClientId clientId,
                     const std::string& clientCert, const std::string& caChain,
                     const std::string& crls, int inactivitySeconds, int reconnectAttempts,
                     int reconnectIntervalSeconds) {
    impl_->connect({params, std::move(clientId), clientCert, caChain, crls, inactivitySeconds,
                    reconnectAttempts, reconnectIntervalSeconds});
}

void Client::disconnect() {
    impl_->disconnect();
}

Status Client::getStatus() const {
    return impl_->getStatus();
}

SessionStat Client::getSessionStat() const {
    return impl_->getSessionStat();
}

bool Client::sendData(const char* packet, std::size_t length) {
    return impl_->sendData({packet, length});
}

void Client::setNetworkFlag(bool available) {
    impl_->setNetworkAvailable(available);
}

}  // namespace K3Proto
