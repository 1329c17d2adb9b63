/*
 * Runs one session from start to end and prints what happens. main reads the options and turns the
 * result into the exit status; run builds the client, sets its callbacks, starts it and then
 * sleeps in poll. The callbacks refer to the options and to locals of run, so these have to live
 * as long as the callbacks can be called. A signal only asks the client to disconnect: the loop
 * ends when the disconnect callback has written to its eventfd.
 */
#include <poll.h>
#include <sys/eventfd.h>

#include <atomic>
#include <csignal>
#include <cstdio>
#include <stdexcept>

#include "k4proto/client.h"
#include "k4proto/keys/platform.h"
#include "testbed/gateway/packet.h"
#include "testbed/gateway/program.h"
#include "testbed/k4client/options.h"
#include "testbed/k4client/server.h"
#include "testbed/k4client/tunnel.h"

namespace k4client {
namespace {

using k4proto::errToStr;

// Makes a new bundle at each call, with 40 fresh random bytes as the seed, while the password and
// the container are those of the options again.
std::shared_ptr<k4proto::CryptoBundle_t> bundle(const Options& options) {
    const auto result = std::make_shared<k4proto::CryptoBundle_t>();
    result->password = K4SecContainer(options.keyPassword);
    result->keyContainer = options.keyContainer;
    result->seed.init(40);
    crypto::systemRandom(result->seed.data(), result->seed.size());
    return result;
}

void report(k4proto::client& client, const Options& options) {
    client.setOnConnecting([](k4proto::ConnectingStage stage) {
        std::printf("connecting: %s\n", k4proto::connection::StateToStr(stage).c_str());
    });
    client.setOnSocketCreated(
        [](int, const std::string& address) { std::printf("connected to %s\n", address.c_str()); });
    client.setOnServerVerify([](const Bytes&) {
        std::puts("the gateway's certificate is not trusted");
        return false;
    });
    client.setOnServerVerified([&options](const Bytes& der) {
        crypto::x509Cert certificate;
        certificate.load(der);
        const std::string& address = options.params.serverIp;
        // The address is compared only for certificates that don't belong to a CA, since a CA's
        // doesn't name the gateway.
        if (certificate.isCA() || isServerAt(certificate, address)) return true;
        std::printf("the gateway's certificate is not for %s\n", address.c_str());
        return false;
    });
    client.setOnConnected([](const k4proto::IpConfig& config) {
        std::printf("connected, with the address %s\n", config.clientAddress().c_str());
    });
    client.setOnReconnecting([](k4proto::Errors error) {
        std::printf("reconnecting after %s\n", errToStr(error).c_str());
    });
    client.setOnNetworkAvailable([] { return true; });
    client.setGetCryptoBundle([&options] { return bundle(options); });
    client.setGetSeedOnly([&options] { return bundle(options); });
    client.setOnWipe([] {});
    // The next session has a fresh seed, or the old container again.
    client.setOnUpdateCryptoContainer([](const Bytes&) { return true; });
    client.setOnUpdateSeed([](const K4SecContainer&) { return true; });
    client.setGetOTP([&options]() -> std::shared_ptr<K4SecContainer> {
        std::puts("the gateway asks for a one-time password");
        // There is no prompt: without a password on the command line the answer is nullptr, and
        // with one it is the same each time.
        if (options.oneTimePassword.empty()) return nullptr;
        return std::make_shared<K4SecContainer>(options.oneTimePassword);
    });
}

std::shared_ptr<k4proto::client> makeClient(const Options& options) {
    const auto tunnels = std::make_shared<DeviceTunnels>(options.tun);
    // readOptions lets either a login or a certificate through, not both, so an empty certificate
    // means that login and password are there.
    if (options.certificate.empty())
        return std::make_shared<k4proto::client>(options.params, options.authorities, Bytes(),
                                                 K4SecContainer(options.login),
                                                 K4SecContainer(options.password), tunnels);
    return std::make_shared<k4proto::client>(options.params, options.certificate,
                                             options.authorities, Bytes(), tunnels);
}

/// Whether the session ended without an error.
bool run(const Options& options) {
    // The descriptors and error are there before the client, because its disconnect callback uses
    // ended and error.
    const int signals = testbed::openSignals({SIGINT, SIGTERM}), ended = eventfd(0, EFD_CLOEXEC);
    std::atomic<k4proto::Errors> error = k4proto::Errors::NoError;
    if (options.log) k4proto::client::setOnLog([](const char* line) { std::puts(line); });
    const auto client = makeClient(options);
    report(*client, options);
    client->setOnDisconnected([&](k4proto::Errors why) {
        std::printf("disconnected: %s\n", errToStr(why).c_str());
        // Stored before the write that wakes the loop, since run reads it once the loop is over.
        error = why;
        eventfd_write(ended, 1);
    });
    client->setOnIdle([] { std::puts("idle"); });
    // Comes after all callbacks are set, so that no event of the session is missed.
    client->startConnect();

    pollfd polled[] = {{signals, POLLIN, 0}, {ended, POLLIN, 0}};
    // A poll that fails, for instance because it was interrupted, doesn't end the loop. Nor does a
    // signal: after disconnect the loop goes on waiting for the callback, so that the error and
    // the counts below are read after the end of the session.
    while (poll(polled, 2, -1) < 0 || !polled[1].revents) {
        if (!polled[0].revents) continue;
        testbed::takeSignal(signals);
        client->disconnect();
    }
    k4proto::SessionStat stat;
    client->getSessionStat(stat);
    const testbed::Traffic sent{stat.sentPackets, stat.sentBytes},
        received{stat.receivedPackets, stat.receivedBytes};
    std::printf("sent %s, received %s\n", sent.print().c_str(), received.print().c_str());
    return error == k4proto::Errors::NoError;
}

}  // namespace
}  // namespace k4client

int main(int argc, char** argv) try {
    // Writes line by line even into a pipe or a file, so that events show when they happen. It has
    // to come before anything is printed.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    // True becomes the exit status 0. A session with an error gives 1, and so does an exception,
    // such as one for wrong options.
    return !k4client::run(k4client::readOptions(argc, argv));
} catch (const std::exception& error) {
    std::fprintf(stderr, "k4client: %s\n", error.what());
    return 1;
}
