#include "k3crypto/auth/prf.h"

#include <algorithm>

#include "k3crypto/core/crypto.h"

void K3CRYPTO::PRF_GOST(std::span<const std::uint8_t> secret, std::span<const std::uint8_t> seed,
                        K3Proto::ProtoVersion version, std::span<std::uint8_t> out) {
    constexpr std::size_t blockLength = 32;
    const auto type = version == K3Proto::ProtoVersion::Gost2012
                          ? Crypto::HashFunctionType::Gost2012_256
                          : Crypto::HashFunctionType::Gost94;
    const auto makeHmac = [&] {
        return Crypto::create_hmac_context(secret.data(), secret.size(),
                                           Crypto::StandartSbox::Hash94, type);
    };
    auto last = makeHmac();
    last->hash(seed.data(), seed.size());
    while (!out.empty()) {
        const auto next = makeHmac();
        next->hash(last->result(), blockLength);
        next->hash(seed.data(), seed.size());
        last = next;
        const std::size_t length = std::min(blockLength, out.size());
        std::copy_n(last->result(), length, out.begin());
        out = out.subspan(length);
    }
}
