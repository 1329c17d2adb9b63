#include <future>

/// Tries the client without a gateway.
struct Service : K3Proto::ICredProvider, K3Proto::IStatusMonitor {
    bool getCredentials(const K3Proto::ClientId&, K3Proto::Credentials&) override { return false; }
    void afterCredentials() override {}
    bool storeKeyContainer(const void*, std::size_t) override { return false; }
    bool acceptServerCert(const std::string&, const std::string&, const std::vector<std::string>&,
                          bool) override {
        return false;
    }
    void onSocketCreated(int) override {}
    void onDisconnected() override {}
    void onConnecting(K3Proto::ConnectingStage) override {}
    void onConnected(const K3Proto::IpConfig&) override {}
    void onReconnecting(K3Proto::Error) override {}
    void onFailed(K3Proto::Error error) override { failure.set_value(error); }
    void onNotify(K3Proto::Error) override {}

    std::promise<K3Proto::Error> failure;
};

int main() {
    const bool started = K3Proto::initialize();
    Service service;
    K3Proto::ConnectionParams params;
    params.localPort = 1;
    K3Proto::Client client(true, service, service);
    client.connect(params, "client", "", "", "", 0, 0, 0);
    const auto error = service.failure.get_future().get();
    K3Proto::deinitialize();
    return !(started && error == K3Proto::Error::ServerNotResponding);
}
