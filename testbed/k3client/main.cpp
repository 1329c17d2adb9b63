/*
 * Runs a K3 client from the command line and joins it to a TUN device. main() reads the options,
 * and Connection::run() starts the client and then sleeps until a signal or the end of the
 * connection. All else happens in callbacks: the client reports its progress and hands over
 * received data, which goes to the device, while the device's packets go to the client. A signal
 * only asks the client to disconnect; onDisconnected() is what wakes run() for good, through an
 * eventfd.
 */
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <cstdio>
#include <set>
#include <stdexcept>

#include "k3proto/library.h"
#include "k3proto/services.h"
#include "testbed/gateway/packet.h"
#include "testbed/gateway/program.h"
#include "testbed/k3client/options.h"
#include "testbed/tunnel/device.h"

namespace k3client {
namespace {

using namespace K3Proto;

/// The key file's content as clients store it, with a seed for the next start.
std::string storedKey(const Options& options) {
    // Keeps only a success. After an error `key` stays empty, and that is what the check below
    // looks for.
    struct : KeyContainer::Observer {
        void onKeyContainerConvertSuccess(const std::string& converted) override {
            key = converted;
        }
        void onKeyContainerConvertError(Error) override {}
        std::string key;
    } result;
    std::string entropy(Random::getSeedSize(), '\0'), seed;
    testbed::checked(getentropy(entropy.data(), entropy.size()), "entropy");
    Random::setCustomSeed(entropy.data(), &seed);
    convertKeyContainer(result, {testbed::readFile(options.keyFile), options.password, seed});
    if (result.key.empty()) throw std::runtime_error("the key does not open");
    return result.key;
}

// Answers the client's questions about the user from memory. A key container that the client wants
// stored replaces the one held here, so later requests get the new one, while the key file stays
// as it was.
class User : public ICredProvider {
public:
    explicit User(const Options& options) : credentials_{storedKey(options), options.password} {}

private:
    bool getCredentials(const ClientId&, Credentials& out) override {
        out = credentials_;
        return true;
    }
    void afterCredentials() override {}
    bool storeKeyContainer(const void* data, std::size_t length) override {
        credentials_.keyContainer.assign(static_cast<const char*>(data), length);
        return true;
    }
    bool acceptServerCert(const std::string&, const std::string&, const std::vector<std::string>&,
                          bool verified) override {
        if (!verified) std::puts("the gateway's certificate is not trusted");
        return verified;
    }

    Credentials credentials_;
};

/// One connection, or several in a row that share a device.
class Connection : IStatusMonitor, IDataMonitor {
public:
    explicit Connection(const Options& options)
        : options_(options),
          device_(options.tun),
          user_(options),
          client_(false, user_, *this, this) {}

    /// Whether it ends without an error.
    bool run() {
        // Comes before connect(), so that a signal during the connecting already waits in the
        // descriptor.
        const int signals = testbed::openSignals({SIGINT, SIGTERM});
        client_.connect(options_.params, "", options_.certificate, options_.authorities, "", 0,
                        options_.reconnects, 1);
        pollfd polled[] = {{signals, POLLIN, 0}, {ended_, POLLIN, 0}};
        // Only the eventfd ends the loop. After a signal it goes round again, so the statistics
        // below are read once the client has reported its end.
        while (poll(polled, 2, -1) < 0 || !polled[1].revents) {
            if (!polled[0].revents) continue;
            testbed::takeSignal(signals);
            client_.disconnect();
        }
        const SessionStat stat = client_.getSessionStat();
        const testbed::Traffic sent{stat.sentPackets, stat.sentBytes},
            received{stat.receivedPackets, stat.receivedBytes};
        std::printf("sent %s, received %s\n", sent.print().c_str(), received.print().c_str());
        return !failed_;
    }

private:
    void onSocketCreated(int) override {}
    void onConnecting(ConnectingStage stage) override {
        std::printf("connecting: %s\n", enumToString(stage));
    }
    // The handler covers the whole body: an address that does not parse or a device that does not
    // open ends the connection as failed, and no std::exception leaves the callback.
    void onConnected(const IpConfig& config) override try {
        std::printf("connected, with the address %s\n", config.address.c_str());
        // A set, so a network that the gateway names twice is passed on once.
        std::set<testbed::Subnet> networks;
        for (const auto& [net, prefix] : config.protectedNetworks) networks.emplace(net, prefix);
        device_.connect(
            testbed::addressOf(config.address), networks,
            [this](const unsigned char* packet, std::size_t length) {
                client_.sendData(reinterpret_cast<const char*>(packet), length);
            },
            [this](const std::string& text) {
                std::printf("device %s: %s\n", options_.tun.c_str(), text.c_str());
                client_.disconnect();
            });
        std::puts("the device is up");
    } catch (const std::exception& error) {
        std::printf("no device: %s\n", error.what());
        failed_ = true;
        client_.disconnect();
    }
    void onReconnecting(Error error) override {
        // The next onConnected() connects the device again, with the address and networks it is
        // then given.
        device_.disconnect();
        std::printf("reconnecting after %s\n", enumToString(error));
    }
    void onFailed(Error error) override {
        failed_ = true;
        std::printf("failed: %s\n", enumToString(error));
    }
    void onNotify(Error error) override { std::printf("notice: %s\n", enumToString(error)); }
    void onDisconnected() override {
        device_.disconnect();
        std::puts("disconnected");
        // Comes last, because run() may return after it and the connection may be destroyed.
        eventfd_write(ended_, 1);
    }
    void onData(const char* data, std::size_t length) override {
        device_.write(reinterpret_cast<const unsigned char*>(data), length);
    }

    const Options& options_;
    const int ended_ = eventfd(0, EFD_CLOEXEC);
    // Set in callbacks and read by run(), which may be on different threads.
    std::atomic<bool> failed_ = false;
    testbed::TunDevice device_;
    User user_;
    // Declared last and so destroyed first, while the device and the user that it refers to still
    // exist.
    Client client_;
};

bool run(const Options& options) {
    setLogCallback(options.log ? [](const char* line) { std::puts(line); } : [](const char*) {});
    if (!initialize()) throw std::runtime_error("the library does not start");
    // The temporary lives until run() has returned.
    return Connection(options).run();
}

}  // namespace
}  // namespace k3client

int main(int argc, char** argv) try {
    // Whole lines come out at once even when the output goes to a pipe or a file.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    // Success is true for run() but 0 for the shell, hence the negation.
    return !k3client::run(k3client::readOptions(argc, argv));
} catch (const std::exception& error) {
    std::fprintf(stderr, "k3client: %s\n", error.what());
    return 1;
}
