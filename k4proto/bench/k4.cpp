// ./dev bench k4: packets from a tunnel device up to a gateway on this machine, or down from it,
// beside plain OpenSSL with the same frames, which it sends eight to a record. The gateway can be
// slower than a client, so the processor time of ours is told, too. Then the same tunnel suite by
// suite, where client and gateway share one core, with the ciphers of OpenSSL's GOST engine and
// with our own.
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <openssl/rand.h>
#include <openssl/ssl.h>
#include <sched.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <thread>

#include "k4proto/client.h"
#include "k4proto/connection/ws_protocol.h"
#include "k4proto/keys/osslwrap.h"
#include "k4proto/tls/ciphers/ciphers.h"
#include "testbed/program.h"

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using Packet = std::vector<unsigned char>;

constexpr auto duration = 1s;
// An odd number, so that the run in the middle, at index runs / 2, is a real one.
constexpr int runs = 5;
// The limit keeps the gateway from being asked for more than the receiver can take in.
constexpr int onTheirWay = 512;  // answers at a time
constexpr int refill = 64;       // so many are asked for when as many have come
const K4SecContainer login("ivan"), password("secret");

// Ends the whole program at a failure, since figures from a broken run would mean nothing.
void must(bool success, const char* what) {
    if (success) return;
    std::fprintf(stderr, "%s: %s\n", what, osslwrap::lastError().c_str());
    std::exit(1);
}

/// UDP, which the gateway counts at port 9 and sends back from any other.
Packet packetOf(std::size_t size, int answers) {
    Packet packet(size);
    // Version 4 and a header of five words, so UDP begins at byte 20.
    packet[0] = 0x45;
    packet[9] = IPPROTO_UDP;
    // The low byte of the destination port, at 20 + 3; the high byte stays zero. A packet
    // therefore needs at least 24 bytes.
    packet[23] = answers ? 7 : 9;
    return packet;
}

/// Sends for a while, to a gateway with so many answers to each packet. Answers how many packets.
using Sender = std::size_t (*)(std::uint16_t port, const Packet& packet, int answers);

/// In place of a device.
struct Device : Tunnel, TunnelFactory, std::enable_shared_from_this<Device> {
    // Works only while a shared_ptr owns the device, as the one in sendWithClient() does.
    std::shared_ptr<Tunnel> create() override { return shared_from_this(); }
    bool open() override { return true; }
    bool up(const k4proto::IpConfig&, std::string&) override {
        // The value is set before the wake-up, because the waiting thread looks at it again.
        isUp = true;
        isUp.notify_one();
        return true;
    }
    void down() override {}
    void setFd(int) override {}
    void socketCreated(int, const std::string&) override {}
    int write(const unsigned char*, std::size_t) override {
        // Each packet out of the tunnel is one answer less to wait for. Only the step to 448 wakes
        // the sender, which saves a notification for every packet.
        if (--waiting == onTheirWay - refill) waiting.notify_one();
        return 0;
    }

    std::atomic<bool> isUp = false;
    std::atomic<int> waiting = 0;
};

std::size_t sendWithClient(std::uint16_t port, const Packet& packet, int answers) {
    // Read once and kept for all later runs.
    static const auto roots = testbed::read(testbed::certificates("2012-256") / "root.p7b");
    k4proto::ConnectionParams params;
    params.serverIp = "127.0.0.1";
    params.serverPort = port;
    const auto device = std::make_shared<Device>();
    k4proto::client client(params, {roots.begin(), roots.end()}, {}, login, password, device);
    client.setGetSeedOnly([] {
        const auto bundle = std::make_shared<k4proto::CryptoBundle_t>();
        bundle->seed.init(40);
        return bundle;
    });
    client.setOnUpdateSeed([](const K4SecContainer&) { return true; });
    client.setOnConnecting([](k4proto::ConnectingStage) {});
    client.setOnIdle([] {});
    // A connection that ends with an error ends the program too, so the wait for the device below
    // cannot last forever in that case.
    client.setOnDisconnected([](k4proto::Errors error) {
        must(error == k4proto::Errors::NoError, k4proto::errToStr(error).c_str());
    });
    client.startConnect();
    // Nothing can be measured before the tunnel is up. This returns as soon as up() has changed
    // the value from false.
    device->isUp.wait(false);

    std::size_t sent = 0;
    // Each burst asks for 64 answers: one packet with 64 answers, or 64 packets with one each.
    // Without answers it is 512 packets.
    const std::size_t burst = answers ? refill / answers : 512;
    for (const auto end = Clock::now() + duration; Clock::now() < end; sent += burst) {
        for (std::size_t i = 0; i < burst; ++i) device->onReadPacket(packet.data(), packet.size());
        if (answers) {
            // Answers may arrive before they are added here, so the count can fall below zero for
            // a moment; it has to be signed.
            device->waiting += refill;
            // Goes on at 448 or fewer. After eight bursts without an answer 512 are on their way,
            // and the ninth has to wait until 64 have come. The wait returns at once if the count
            // is no longer what was just read.
            for (int now; (now = device->waiting) > onTheirWay - refill;) device->waiting.wait(now);
        } else {
            std::this_thread::sleep_for(1ms);  // more come than can be encrypted, and are dropped
        }
    }
    client.disconnect();
    return sent;
}

std::size_t sendWithOpenssl(std::uint16_t port, const Packet& packet, int answers) {
    // With its own random generator.
    const std::unique_ptr<const RAND_METHOD, decltype(&RAND_set_rand_method)> libraryRandom(
        RAND_get_rand_method(), RAND_set_rand_method);
    // Null brings back OpenSSL's default generator.
    RAND_set_rand_method(nullptr);
    const osslwrap::Owned<SSL_CTX, SSL_CTX_free> context(SSL_CTX_new(TLS_client_method()));
    SSL_CTX_set_max_proto_version(context.get(), TLS1_2_VERSION);
    const osslwrap::Bio connection(BIO_new_ssl_connect(context.get()));
    BIO_set_conn_hostname(connection.get(), ("127.0.0.1:" + std::to_string(port)).c_str());
    must(BIO_do_handshake(connection.get()) == 1, "handshake");
    // Without this the kernel may hold back a small segment until earlier ones are acknowledged.
    const int on = 1;
    setsockopt(static_cast<int>(BIO_get_fd(connection.get(), nullptr)), IPPROTO_TCP, TCP_NODELAY,
               &on, sizeof on);
    const auto write = [&](const auto& bytes) {
        const int length = static_cast<int>(bytes.size());
        must(BIO_write(connection.get(), bytes.data(), length) == length, "write");
    };
    char received[16384];
    // The login goes with the WebSocket handshake. What the gateway says up to the end of its
    // configuration is read here, so that it is not counted among the answers.
    write(k4proto::ws::generateHandShake("127.0.0.1", login, password, false));
    for (std::string answer; !answer.ends_with("}]}");)
        answer.append(received, std::max(0, BIO_read(connection.get(), received, sizeof received)));

    Packet batch;
    // Eight frames of 1400 bytes are a little over 11200, which still fits into one TLS record of
    // 16384.
    for (int i = 0; i < 8; ++i) appendFrame(batch, k4proto::ws::OpCode::binary, packet);
    std::size_t sent = 0, bytesWaiting = 0;
    for (const auto end = Clock::now() + duration; Clock::now() < end; sent += 8) {
        write(batch);
        // Counts in bytes, taking an answer to be as long as a frame sent. The limit below is the
        // length of 512 frames, the same as for the client. With no answers the count stays zero
        // and nothing is read.
        bytesWaiting += batch.size() * answers;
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
    double processor;  // microseconds that a packet took the sender
};

void measure(std::size_t size, bool down) {
    // Downwards each packet sent brings 64 back, so the receiving side has nearly all the work.
    const int answers = down ? refill : 0;
    const auto files = testbed::certificates("2012-256");
    const testbed::Program gateway(
        "k4gateway",
        {"--certificate", files / "server.pem", "--key", files / "server.key", "--user",
         "ivan:secret", "--ping", "0", "--own-ciphers", "--answers", std::to_string(answers)});
    const Packet packet = packetOf(size, answers);
    // The gateway serves all runs and numbers its clients, so this count has to advance once with
    // each sender.
    int client = 0;
    std::vector<Result> results[2];
    for (int run = 0; run < runs; ++run)
        for (const Sender sender : {sendWithClient, sendWithOpenssl}) {
            // Processor time of all threads of this process, connecting included. The gateway is a
            // process of its own and does not count.
            const auto start = std::clock();
            const std::size_t sent = sender(gateway.port(), packet, answers);
            const double processor = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
            const auto line = gateway.waitFor("client " + std::to_string(++client) + " sent ");
            // The gateway tells how many packets it got; downwards each stands for 64 answers.
            // 1000 packets are then 64000.
            const std::size_t each = std::max(answers, 1), arrived = std::stoul(line) * each;
            // The comparison is the index: 0 for our client, 1 for OpenSSL.
            results[sender == sendWithOpenssl].push_back(
                {arrived, sent * each, processor * 1e6 / static_cast<double>(arrived)});
        }
    // Puts the median by arrived packets in the middle, which is less moved by a single bad run
    // than a mean.
    for (auto& result : results)
        std::ranges::nth_element(result, result.begin() + runs / 2, {}, &Result::arrived);
    // Sent packets and processor time are those of the same median run, so the columns belong
    // together.
    const auto [ours, sent, processor] = results[0][runs / 2];
    const auto plain = results[1][runs / 2].arrived;
    // Turns packets in a run into megabits per second: 0.0112 for each packet of 1400 bytes.
    const double megabits = static_cast<double>(size) * 8 / 1e6 / duration.count();
    std::printf("%5zu  %-4s %9zu %7.1f %6.2f %9zu %7.1f %6.0f %%  %9zu\n", size,
                down ? "down" : "up", ours, static_cast<double>(ours) * megabits, processor, plain,
                static_cast<double>(plain) * megabits,
                100.0 * static_cast<double>(ours) / static_cast<double>(plain), sent - ours);
}

/// Megabits of packets that come back in a second.
double speed(const char* suite, bool ownCiphers) {
    constexpr std::size_t size = 1400;
    // Holds for the whole process and so has to be set before the client connects. The gateway
    // gets the same choice as an option.
    tls::OwnCiphers::allowed = ownCiphers;
    const auto files = testbed::certificates("2012-256");
    std::vector<std::string> options = {"--certificate", files / "server.pem",
                                        "--key",         files / "server.key",
                                        "--user",        "ivan:secret",
                                        "--ping",        "0",
                                        "--suite",       suite};
    if (ownCiphers) options.push_back("--own-ciphers");
    const testbed::Program gateway("k4gateway", options);
    std::vector<std::size_t> results;
    for (int run = 0; run < 3; ++run)
        results.push_back(sendWithClient(gateway.port(), packetOf(size, 1), 1));
    std::ranges::sort(results);
    // The middle one of three sorted runs.
    return static_cast<double>(results[1] * size) * 8 / 1e6 / duration.count();
}

void compareCiphers() {
    // Threads and processes started later inherit this one core, so each gateway that speed()
    // starts shares it with the client.
    cpu_set_t one;
    CPU_ZERO(&one);
    CPU_SET(sched_getcpu(), &one);
    must(sched_setaffinity(0, sizeof one, &one) == 0, "one core");
    std::printf("\n%-36s  engine     ours   Mbit/s there and back, on one core\n", "");
    for (const char* suite :
         {"GOST2012-MAGMA-MAGMAOMAC", "GOST2012-KUZNYECHIK-KUZNYECHIKOMAC",
          "LEGACY-GOST2012-GOST8912-GOST8912", "IANA-GOST2012-GOST8912-GOST8912"}) {
        const double engines = speed(suite, false), ours = speed(suite, true);
        std::printf("%-36s %7.1f  %7.1f   x %.1f\n", suite, engines, ours, ours / engines);
    }
}

}  // namespace

int main() {
    // Whatever else the machine does has to wait, or it would decide the figures.
    const sched_param urgent{1};
    if (sched_setscheduler(0, SCHED_RR, &urgent)) std::puts("not undisturbed: that needs root");
    std::printf("bytes        packets/s  Mbit/s CPU µs   OpenSSL  Mbit/s   ratio    dropped\n");
    for (const std::size_t size : {64, 512, 1400})
        for (const bool down : {false, true}) measure(size, down);
    // Comes last, since the bond to one core is not undone.
    compareCiphers();
}
