// Secrets of a fixed length.
#pragma once

#include <array>

#include "common/require.h"
#include "common/wipe.h"
#include "k4proto/keys/scontainer.h"

/// Bytes that other libraries may read in place: a public key.
template <std::size_t N>
class K4FixedSecContainer {
public:
    K4FixedSecContainer() { bytes_.init(N); }
    explicit K4FixedSecContainer(std::span<const unsigned char, N> bytes) : bytes_(bytes) {}

    /// The size must be N.
    void assign(const void* bytes, std::size_t size) {
        KVR_REQUIRE(size == N);
        bytes_.assign(bytes, size);
    }
    void assign(const K4SecContainer& other) { assign(other.data(), other.size()); }

    unsigned char* data() { return bytes_.data(); }
    const unsigned char* data() const { return bytes_.data(); }
    static constexpr std::size_t size() { return N; }
    bool operator==(const K4FixedSecContainer&) const = default;

private:
    K4SecContainer bytes_;
};

/// A secret that is never in memory as it is: beside a random mask it keeps secret XOR mask. What
/// was never assigned reads as N unpredictable bytes.
template <std::size_t N>
class K4MaskedSecContainer {
public:
    K4MaskedSecContainer() {
        crypto::systemRandom(mask_.data(), N);
        crypto::systemRandom(masked_.data(), N);
    }
    explicit K4MaskedSecContainer(std::span<const unsigned char, N> secret)
        : K4MaskedSecContainer() {
        assign(secret.data(), N);
    }
    K4MaskedSecContainer(const K4MaskedSecContainer&) = delete;
    K4MaskedSecContainer& operator=(const K4MaskedSecContainer&) = delete;
    ~K4MaskedSecContainer() {
        kvr::wipe(mask_.data(), N);
        kvr::wipe(masked_.data(), N);
    }

    /// The size must be N.
    void assign(const void* secret, std::size_t size) {
        KVR_REQUIRE(size == N);
        for (std::size_t i = 0; i < N; ++i)
            masked_[i] =
                static_cast<unsigned char>(static_cast<const unsigned char*>(secret)[i] ^ mask_[i]);
    }
    void assign(const K4SecContainer& secret) { assign(secret.data(), secret.size()); }

    /// The only way to the secret: a copy that the caller's container wipes.
    void body(K4SecContainer& out) const {
        out.init(N);
        for (std::size_t i = 0; i < N; ++i)
            out.data()[i] = static_cast<unsigned char>(masked_[i] ^ mask_[i]);
    }
    K4SecContainer body() const {
        K4SecContainer out;
        body(out);
        return out;
    }
    static constexpr std::size_t size() { return N; }

private:
    std::array<unsigned char, N> mask_, masked_;
};
