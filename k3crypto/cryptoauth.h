// The client's side of the handshake with an older gateway.
//
// The client signs an ephemeral public key with the key of its certificate. The gateway agrees on a
// key with it by the private key of its own certificate, and wraps a transit key under it; this
// encrypts the master secret and the substitution table of the frame cipher. Each side then proves
// by a validation value that it has the master secret and saw the same messages.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "common/wipe.h"
#include "k3crypto/interfaces.h"

/// What the frame cipher of a connection starts with.
struct MutualKeyInfo {
    std::array<std::uint8_t, 32> key;
    std::array<std::uint8_t, 8> clientIv;  // of the frames to the gateway
    std::array<std::uint8_t, 8> serverIv;  // of the frames from it
    std::array<std::uint8_t, 32> mask;     // random, only for this side's memory
    std::array<std::uint8_t, 64> sbox;
};

class CryptoAuth final : public K3Proto::Auth {
public:
    CryptoAuth();
    ~CryptoAuth() override;

    InitResult init(K3Proto::ClientId clientId, K3Proto::ICredProvider& credentials,
                    const std::string& userCert, const std::string& caBundle,
                    const std::string& crlBundle, K3Proto::ProtoVersion version) override;
    bool calcHash(const char* data, std::size_t length) override;
    bool generateClientRandom(std::string& clientRandom) override;
    bool setServerRandom(const std::string& serverRandom) override;
    bool setServerCertChain(const std::string& serverChain) override;
    bool verifyServerCertChain() override;
    void getServerCerts(std::string& cert, std::string& digest,
                        std::vector<std::string>& others) override;
    bool getClientVersion(std::string& version) override;
    bool createDH(std::string& publicKeyBlob, std::string& signature) override;
    bool getClientCert(std::string& cert) override;
    bool checkValidationValue(const std::string& commonKey, const std::string& transitKey,
                              const std::string& serverValue) override;
    bool createValidationValue(std::string& clientValue) override;
    bool decodeECB(char* data, std::size_t length) override;
    void handleServerError(const EAP::Record& record) override;

    /// The same keys each time, under another mask. False until the gateway has proven itself.
    bool GenerateKI(kvr::Wiped<MutualKeyInfo>& out) const;

private:
    struct Handshake;
    Handshake& handshake() const;

    std::unique_ptr<Handshake> handshake_;  // null until init() succeeds
};
