#include "k4proto/tls/ciphers/ciphers.h"

#include <openssl/engine.h>

#include <algorithm>

#include "k4proto/tls/ciphers/comparison.h"

namespace tls {
namespace {

constinit thread_local int wanted = 0;  // objects of this thread

ENGINE* gost() {
    static ENGINE* const engine = ENGINE_by_id("gost");
    return engine;
}

// ---- an engine with the GOST engine's ciphers, and ours for whoever wants them

template <int Suite::*number>
int list(const int** numbers) {
    static const auto all = [] {
        std::array<int, suites.size()> all;
        std::ranges::transform(suites, all.begin(), number);
        return all;
    }();
    *numbers = all.data();
    return static_cast<int>(all.size());
}

const Methods& ours(int number, int Suite::*field) {
    return methods()[std::ranges::find(suites, number, field) - suites.begin()];
}

int ciphers(ENGINE*, const EVP_CIPHER** cipher, const int** numbers, int number) {
    if (!cipher) return list<&Suite::cipher>(numbers);
    *cipher = wanted ? ours(number, &Suite::cipher).cipher : ENGINE_get_cipher(gost(), number);
    return *cipher != nullptr;
}

int macs(ENGINE*, const EVP_MD** mac, const int** numbers, int number) {
    if (!mac) return list<&Suite::mac>(numbers);
    *mac = wanted ? ours(number, &Suite::mac).mac : ENGINE_get_digest(gost(), number);
    return *mac != nullptr;
}

/// Contexts search all engines for the keys of MACs, by name.
int macKeys(ENGINE*, EVP_PKEY_ASN1_METHOD** format, const int** numbers, int number) {
    if (!format) return list<&Suite::mac>(numbers);
    *format = wanted ? ours(number, &Suite::mac).macKey : nullptr;
    return *format != nullptr;
}

/// Null when OpenSSL does not take it.
ENGINE* engine() {
    static ENGINE* const made = [] {
        ENGINE* const made = ENGINE_new();
        const bool taken = made && ENGINE_set_id(made, "kvr-tls-ciphers") &&
                           ENGINE_set_name(made, "Fast GOST ciphers for TLS") &&
                           ENGINE_set_ciphers(made, ciphers) && ENGINE_set_digests(made, macs) &&
                           ENGINE_set_pkey_asn1_meths(made, macKeys) &&
                           ENGINE_register_pkey_asn1_meths(made) &&
                           ENGINE_register_pkey_asn1_meths(gost());  // goes behind ours
        return taken ? made : nullptr;
    }();
    return made;
}

}  // namespace

constinit std::atomic<bool> OwnCiphers::allowed = true;

OwnCiphers::OwnCiphers() : asked_(allowed && work()) {
    if (!asked_) return;
    // Each time, as others may have put back the GOST engine.
    ENGINE_set_default_ciphers(engine());
    ENGINE_set_default_digests(engine());
    ++wanted;
}

OwnCiphers::~OwnCiphers() {
    wanted -= asked_;
}

bool OwnCiphers::work() {
    static const bool result =
        gost() && std::ranges::equal(suites, methods(), agreesWithEngine) && engine();
    return result;
}

}  // namespace tls
