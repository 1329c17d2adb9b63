// ./dev bench certs: what a table of 50 certificates waits for when the machine keeps five
// revocation lists of 100,000 entries each. Runs as root, in a root directory of its own.
#include <fcntl.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <numeric>

#include "core/certs/certprocessor.h"
#include "k4proto/keys/openssl.h"
#include "testbed/certificates/authority.h"

namespace fs = std::filesystem;
using UserInterface::CertProcessor;

namespace {

constexpr int authorities = 5, certificates = 50;

SecContainer bytes(const std::string& text) {
    return SecContainer(std::string_view(text));
}

void add(CertStorage::CertType type, const std::string& entry) {
    const std::unique_ptr<CertStorage> store(CertStorage::Open("", type));
    if (!store || store->Add(bytes(entry)) < 0) throw std::runtime_error("no store");
}

/// Fills the machine's stores, and answers certificates that are good.
std::vector<SecContainer> prepare() {
    std::vector<long> revoked(100'000);
    std::iota(revoked.begin(), revoked.end(), certificates);
    const testbed::Authority root("Root");
    add(CertStorage::CaCerts, testbed::bundle({root.certificate()}));
    std::vector<SecContainer> issued;
    for (int i = 0; i < authorities; ++i) {
        const testbed::Authority authority("Authority " + std::to_string(i), &root);
        add(CertStorage::CaCerts, testbed::bundle({authority.certificate()}));
        add(CertStorage::Crls, authority.revocationList(revoked));
        for (int serial = i; serial < certificates; serial += authorities)
            issued.push_back(bytes(authority.issue("User", serial)));
    }
    return issued;
}

void measure(const char* what, CertProcessor& processor, const std::vector<SecContainer>& items) {
    const auto start = std::chrono::steady_clock::now();
    for (const auto& item : items)
        if (processor.extendedVerify(item, true) != 0) throw std::runtime_error("not good");
    const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
    std::printf("%-20s %7.1f ms\n", what, time.count());
}

}  // namespace

int main() {
    osslwrap::ensureOpenssl();  // its files are outside
    char folder[] = "/tmp/bench-certs-XXXXXX";
    const int outside = open("/", O_PATH | O_DIRECTORY);
    if (!mkdtemp(folder) || chroot(folder) || chdir("/")) {
        std::puts("needs the right to change the root directory");
        return 1;
    }
    for (const char* store : {"ca", "crl"})
        fs::create_directories(fs::path("/etc/kvr/cert") / store);
    std::ofstream("/etc/passwd") << "root:x:0:0::/root:/bin/sh\n";

    const auto items = prepare();
    Context context;
    CertProcessor processor(&context, CertStorage::UserCerts);
    measure("first certificate", processor, {items.front()});
    measure("all 50, first look", processor, items);
    measure("all 50 again", processor, items);

    if (fchdir(outside) || chroot(".")) return 1;
    fs::remove_all(folder);
}
