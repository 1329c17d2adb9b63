#include "k3crypto/session.h"

#include "common/require.h"
#include "k3crypto/frames.h"

namespace {

std::span<std::uint8_t> bytes(std::string& frame) {
    return {reinterpret_cast<std::uint8_t*>(frame.data()), frame.size()};
}

}  // namespace

bool Session::init() {
    kvr::Wiped<MutualKeyInfo> keys;
    const auto start = [&](CRYPTO::enc_info& direction, const std::array<std::uint8_t, 8>& iv) {
        return CRYPTO::InitEncryptKey(direction, keys.key.data(), keys.mask.data(), iv.data(),
                                      keys.sbox.data());
    };
    ready_ =
        auth_.GenerateKI(keys) && start(sent_, keys.clientIv) && start(received_, keys.serverIv);
    return ready_;
}

bool Session::encryptFrame(std::string& frame) {
    KVR_REQUIRE(ready_, "the session has no keys");
    frame.resize(frame.size() + CRYPTO::frameOverhead);
    CRYPTO::EncryptFrame(sent_, bytes(frame));
    return true;
}

bool Session::decryptFrame(std::string& frame) {
    KVR_REQUIRE(ready_, "the session has no keys");
    frame.resize(CRYPTO::DecryptFrame(received_, bytes(frame)));
    return !frame.empty();
}

void Session::encryptFrames(std::span<const std::span<std::uint8_t>> frames) {
    KVR_REQUIRE(ready_, "the session has no keys");
    CRYPTO::EncryptFrames(sent_, frames);
}

void K3Proto::encryptFrames(Session& session, std::span<const std::span<std::uint8_t>> frames) {
    static_cast<::Session&>(session).encryptFrames(frames);
}

void Session::decryptFrames(std::vector<std::span<std::uint8_t>>& frames) {
    KVR_REQUIRE(ready_, "the session has no keys");
    CRYPTO::DecryptFrames(received_, frames);
}

void K3Proto::decryptFrames(Session& session, std::vector<std::span<std::uint8_t>>& frames) {
    static_cast<::Session&>(session).decryptFrames(frames);
}
