// Opens a tunnel to a K4 gateway and logs what comes through it, until Enter ends it.
//     c++ -std=c++20 tunnel.cpp $(pkg-config --cflags --libs k4proto) -o tunnel
//     ./tunnel vpn.example.org 443 authorities.p7b ivan
#include <k4proto/certificates/cert.h>
#include <k4proto/client.h>
#include <k4proto/keys/platform.h>
#include <k4proto/log.h>
#include <openssl/x509v3.h>
#include <unistd.h>

#include <fstream>

using namespace k4proto;

/// In place of a TUN device.
struct Device : Tunnel, TunnelFactory, std::enable_shared_from_this<Device> {
    std::shared_ptr<Tunnel> create() override { return shared_from_this(); }
    bool open() override { return true; }
    bool up(const IpConfig&, std::string&) override { return true; }
    void down() override {}
    void setFd(int) override {}
    int write(const unsigned char*, std::size_t length) override {
        log::info("{} bytes for this machine", length);
        return 0;
    }
    void socketCreated(int, const std::string&) override {}
};

int main(int count, char** arguments) {
    if (count != 5) return 1;
    client::setOnLog([](const char* line) { std::fputs(line, stdout); });
    std::ifstream authorities(arguments[3], std::ios::binary);
    ConnectionParams params;
    params.serverIp = arguments[1];
    params.serverPort = std::stoi(arguments[2]);
    client session(params, {std::istreambuf_iterator<char>(authorities), {}}, {},
                   K4SecContainer(arguments[4]), K4SecContainer(getpass("Password: ")),
                   std::make_shared<Device>());
    session.setGetSeedOnly([] {
        const auto bundle = std::make_shared<CryptoBundle_t>();
        bundle->seed.init(40);
        crypto::systemRandom(bundle->seed.data(), bundle->seed.size());
        return bundle;
    });
    session.setOnUpdateSeed([](const K4SecContainer&) { return true; });  // the next is fresh, too
    session.setOnServerVerified([&](const client::Bytes& der) {  // the authorities know others, too
        crypto::x509Cert certificate;
        return certificate.load(der) &&
               (certificate.isCA() ||
                X509_check_host(certificate.record(), arguments[1], 0, 0, nullptr) == 1);
    });
    session.startConnect();
    std::getchar();
    session.disconnect();
}
