// The gateway's side of the handshake with one client, on OpenSSL with its GOST engine.
//
// Clients need a key of the gateway's own kind, GOST R 34.10-2001 or 34.10-2012 with 256 bits on
// the parameter set A or XA. Whoever issued their certificate, they are welcome.
#pragma once

#include <openssl/evp.h>

#include <memory>

#include "testbed/k3gateway/frame.h"
#include "testbed/k3gateway/message.h"

namespace k3gateway {

struct Settings {
    std::string certificates;  // the gateway's and its issuers', a PKCS#7 bundle in DER
    std::string key;           // PEM file of the gateway's private key
    std::string mixKey;        // 32 bytes that all gateways and clients share

    // What clients are told. Networks have 8 bytes each: address and mask.
    char filterMode = 0;  // 0: only the protected networks; 1: all; 2: as the user likes
    std::string protectedNetworks, filterNetworks;
    std::string requirements;  // of software and hardware, a byte each; may be left out

    // Faults
    bool wrongValue = false;  // a wrong validation value, to be followed by success all the same
    int flipped = 0;          // type of a record that is sent with another first byte
    bool keyless = false;     // substitutions from which no frame gets a key
};

/// Loads OpenSSL's GOST engine when none has.
class Handshake {
public:
    explicit Handshake(const Settings& settings);

    // The three requests, in their order. Each takes the client's reply to the one before, and
    // throws std::runtime_error when the client is to be refused.
    std::string firstRequest();
    std::string secondRequest(std::string_view reply);
    std::string thirdRequest(std::string_view reply);
    /// The client is accepted, unless this throws.
    void finish(std::string_view reply);

    /// For frames to the client and from it, after the third request.
    FrameCipher sending() const { return cipher(40); }
    FrameCipher receiving() const { return cipher(32); }

private:
    struct FreeKey {
        void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
    };
    using Key = std::unique_ptr<EVP_PKEY, FreeKey>;

    std::string request(const Message& message);
    Key clientKey(std::string_view bytes) const;
    std::string agree(EVP_PKEY* other, const std::string& ukm) const;
    std::string value(std::string_view label) const;
    FrameCipher cipher(std::size_t start) const;

    Settings settings_;
    Key key_;
    const EVP_MD* digest_ = nullptr;  // goes with the client's key
    std::string transcript_;          // all messages, as they were meant
    std::string clientRandom_, serverRandom_, masterSecret_, table_, commonKey_;
};

}  // namespace k3gateway
