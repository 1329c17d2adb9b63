// The frame cipher of a connection, keyed by its handshake.
#pragma once

#include "k3crypto/cryptoauth.h"
#include "k3crypto/frame.h"

class Session final : public K3Proto::Session {
public:
    explicit Session(const CryptoAuth& auth) : auth_(auth) {}

    bool init() override;
    bool encryptFrame(std::string& frame) override;
    bool decryptFrame(std::string& frame) override;
    void encryptFrames(std::span<const std::span<std::uint8_t>> frames);
    void decryptFrames(std::vector<std::span<std::uint8_t>>& frames);

private:
    const CryptoAuth& auth_;
    CRYPTO::enc_info sent_, received_;
    bool ready_ = false;  // until then the ciphers have no keys
};
