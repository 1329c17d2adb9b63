// ./dev bench k4: packets to a gateway on this machine, beside plain OpenSSL that sends the same
// frames, eight to a record.
#include <netinet/tcp.h>
#include <openssl/ssl.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <thread>

#include "k4proto/connection/outgoing_frames.h"
#include "k4proto/connection/websocket_connector.h"
#include "k4proto/crypto/osslwrap.h"
#include "testbed/program.h"

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using Packet = std::vector<unsigned char>;

constexpr auto duration = 1s;
constexpr int runs = 5;
constexpr int onTheirWay = 256;  // echoed packets at a time

void must(bool success, const char* what) {
    if (success) return;
    std::fprintf(stderr, "%s: %s\n", what, osslwrap::lastError().c_str());
    std::exit(1);
}

std::shared_ptr<crypto::credProvider> credentials() {
    const auto roots = testbed::read(testbed::certificates("2012-256") / "root.p7b");
    const auto provider =
        crypto::credProvider::createOneSide({roots.begin(), roots.end()}, {}, false);
    provider->onUpdateSeed = [](const K4SecContainer&) { return true; };
    const auto bundle = std::make_shared<k4proto::CryptoBundle_t>();
    bundle->seed.init(40);
    must(provider->extract(bundle) == crypto::cryptoError::NoError, "credentials");
    return provider;
}

/// Sends for a while. Answers how many packets.
using Sender = std::size_t (*)(std::uint16_t port, const Packet& packet, bool echoed);

std::size_t sendWithConnector(std::uint16_t port, const Packet& packet, bool echoed) {
    k4proto::ConnectionParams params;
    params.serverIp = "127.0.0.1";
    params.serverPort = port;
    k4proto::connection::websocketConnector connector(params, K4SecContainer("ivan"),
                                                      K4SecContainer("secret"), {});
    std::atomic<int> up = 0, waiting = 0;
    connector.onTextData = [&](const std::string&) {
        up = 1;
        up.notify_one();
    };
    connector.onBinaryData = [&](const unsigned char*, std::size_t) {
        if (--waiting == onTheirWay / 2) waiting.notify_one();
    };
    static const auto provider = credentials();
    connector.startConnect(provider);
    up.wait(0);
    std::size_t sent = 0;
    const std::size_t burst = echoed ? onTheirWay / 2 : 512;
    for (const auto end = Clock::now() + duration; Clock::now() < end; sent += burst) {
        for (std::size_t i = 0; i < burst; ++i) connector.sendBinary(packet);
        if (echoed) {
            waiting += static_cast<int>(burst);
            for (int now; (now = waiting) > onTheirWay / 2;) waiting.wait(now);
        } else {
            std::this_thread::sleep_for(1ms);  // more come than can be encrypted, and are dropped
        }
    }
    connector.doDisconnect();
    return sent;
}

std::size_t sendWithOpenssl(std::uint16_t port, const Packet& packet, bool echoed) {
    const osslwrap::Owned<SSL_CTX, SSL_CTX_free> context(SSL_CTX_new(TLS_client_method()));
    SSL_CTX_set_max_proto_version(context.get(), TLS1_2_VERSION);
    const osslwrap::Bio connection(BIO_new_ssl_connect(context.get()));
    BIO_set_conn_hostname(connection.get(), ("127.0.0.1:" + std::to_string(port)).c_str());
    must(BIO_do_handshake(connection.get()) == 1, "handshake");
    const int on = 1;
    setsockopt(static_cast<int>(BIO_get_fd(connection.get(), nullptr)), IPPROTO_TCP, TCP_NODELAY,
               &on, sizeof on);
    const auto write = [&](const auto& bytes) {
        const int length = static_cast<int>(bytes.size());
        must(BIO_write(connection.get(), bytes.data(), length) == length, "write");
    };
    char received[16384];
    write(k4proto::ws::generateHandShake("127.0.0.1", K4SecContainer("ivan"),
                                         K4SecContainer("secret"), false));
    for (std::string answer; !answer.ends_with("}]}");)
        answer.append(received, std::max(0, BIO_read(connection.get(), received, sizeof received)));

    Packet batch;
    for (int i = 0; i < 8; ++i) appendFrame(batch, k4proto::ws::OpCode::binary, packet);
    std::size_t sent = 0, bytesWaiting = 0;
    for (const auto end = Clock::now() + duration; Clock::now() < end; sent += 8) {
        write(batch);
        if (!echoed) continue;
        bytesWaiting += batch.size();
        while (bytesWaiting > batch.size() * onTheirWay / 8) {
            const int length = BIO_read(connection.get(), received, sizeof received);
            must(length > 0, "read");
            bytesWaiting -= length;
        }
    }
    return sent;
}

struct Result {
    std::size_t arrived, sent;
};

void measure(std::size_t size, bool echoed) {
    const auto files = testbed::certificates("2012-256");
    const testbed::Program gateway(
        "k4gateway", {"--certificate", files / "server.pem", "--key", files / "server.key",
                      "--user", "ivan:secret", "--ping", "0"});
    Packet packet(size);
    packet[0] = echoed ? 0 : 0x45;  // no IPv4, or a protocol that the gateway only counts
    int client = 0;
    std::vector<Result> results[2];
    for (int run = 0; run < runs; ++run)
        for (const Sender sender : {sendWithConnector, sendWithOpenssl}) {
            const std::size_t sent = sender(gateway.port(), packet, echoed);
            const auto line = gateway.waitFor("client " + std::to_string(++client) + " sent ");
            results[sender == sendWithOpenssl].push_back({std::stoul(line), sent});
        }
    for (auto& result : results)
        std::ranges::nth_element(result, result.begin() + runs / 2, {}, &Result::arrived);
    const auto [ours, sent] = results[0][runs / 2];
    const auto plain = results[1][runs / 2].arrived;
    const double megabits = static_cast<double>(size) * 8 / 1e6 / duration.count();
    std::printf("%5zu  %-8s %9zu %7.1f %9zu %7.1f %6.0f %%  %9zu\n", size,
                echoed ? "echoed" : "one way", ours, static_cast<double>(ours) * megabits, plain,
                static_cast<double>(plain) * megabits,
                100.0 * static_cast<double>(ours) / static_cast<double>(plain), sent - ours);
}

}  // namespace

int main() {
    std::printf("bytes            packets/s  Mbit/s    OpenSSL  Mbit/s   ratio    dropped\n");
    for (const bool echoed : {false, true})
        for (const std::size_t size : {64, 512, 1400}) measure(size, echoed);
}
