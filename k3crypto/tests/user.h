// A user of the older gateways, with the certificate maker's certificate.
#pragma once

#include <string>
#include <vector>

#include "k3crypto/interfaces.h"
#include "testbed/certificates/openssl.h"
#include "testbed/keys/keys.h"

// `set` picks the kind of key that the certificates were made with. The file comes back as raw
// bytes in a string, the form that the interfaces take.
inline std::string certificateFile(const std::string& name, const std::string& set = "2001") {
    const auto bytes = testbed::read(testbed::certificates(set) / name);
    return {bytes.begin(), bytes.end()};
}

/// 32 bytes.
inline std::string userKey(const std::string& set = "2001") {
    // The private key is taken from the end of the DER form that openssl writes.
    return testbed::run("openssl pkey -outform DER -in " +
                        (testbed::certificates(set) / "user.key").string() + " | tail -c 32");
}

/// Also knows the password, as long as nobody asks for another client than "client".
struct User : K3Proto::ICredProvider {
    explicit User(const std::string& set = "2001") : cert(certificateFile("user.cer", set)) {
        const std::string key = userKey(set);
        const auto record = testbed::storedKey(
            "a password of the user's", testbed::Bytes(32, 1),
            {reinterpret_cast<const std::uint8_t*>(key.data()), key.size()}, testbed::Bytes(40, 2));
        credentials = {{record.begin(), record.end()}, "a password of the user's"};
    }

    // Fills `out` for a wrong id too. By the interface's rule, false with both parts filled is a
    // failure and not the user's refusal.
    bool getCredentials(const K3Proto::ClientId& id, K3Proto::Credentials& out) override {
        out = credentials;
        return id == "client";
    }
    void afterCredentials() override {}
    // Records the container before answering, so a test can see it even when `stores` is false.
    bool storeKeyContainer(const void* data, std::size_t length) override {
        stored.emplace_back(static_cast<const char*>(data), length);
        return stores;
    }
    // Says yes whatever `verified` tells, so the outcome of a test does not hang on trust.
    bool acceptServerCert(const std::string&, const std::string&, const std::vector<std::string>&,
                          bool) override {
        return true;
    }

    std::string cert;
    K3Proto::Credentials credentials;
    // Set to false to play a store that fails.
    bool stores = true;
    std::vector<std::string> stored;
};
