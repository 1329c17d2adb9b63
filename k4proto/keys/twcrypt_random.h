// The GOST random generator. It runs once it has gathered enough entropy or taken a stored seed of
// 40 bytes, and every seed serves once: the generator hands out the next one when it takes a seed
// and, from time to time, while it generates. The caller stores it in place of the one before.
#pragma once

#include <twcrypt.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "common/api.h"
#include "k4proto/keys/scontainer.h"

namespace crypto {

inline constexpr std::size_t gost_seed_len = 40;

/// One sample of entropy.
struct Entropy {
    std::uint32_t kind;  // 0: a distance on the screen, 1: a time
    const void* data;
    std::uint32_t bits;  // at most 1024
};

using NewSeed = std::function<void(std::shared_ptr<K4SecContainer>)>;

/// Objects may be shared between threads.
class KVR_API randomInterface {
public:
    virtual ~randomInterface() = default;

    virtual bool isReady() const = 0;
    virtual int getReadyPercent() const = 0;
    virtual std::size_t getSeedSize() const = 0;

    /// Starts from a seed; false for one of another length. `next` receives the seed to store and
    /// stays as it is on failure.
    virtual bool setCustomSeed(const K4SecContainer& seed, K4SecContainer& next) const = 0;
    virtual bool setCustomSeed(const K4MaskedSecContainer<40>& seed,
                               K4MaskedSecContainer<40>& next) const = 0;

    /// Resizes `out` and fills it. `next` is written only when there is a new seed to store.
    virtual bool generate(K4SecContainer& out, std::size_t size, K4SecContainer& next) const = 0;
    /// `updated`, which may be null, becomes 1 when there is a new seed.
    virtual bool generate(K4MaskedSecContainer<32>& out, K4MaskedSecContainer<40>& next,
                          int* updated) const = 0;
    /// 0; 1 when the generator failed its own tests and is broken; 2 for any other failure.
    virtual int generate(K4SecContainer& out, std::size_t size, const NewSeed& store) const = 0;
    virtual int generate(unsigned char* out, std::size_t size, const NewSeed& store) const = 0;

    /// 0; 1 when the generator is locked after a failure; 2 for any other failure. `next` receives
    /// a seed once the generator is ready.
    virtual int addEntropy(const std::vector<Entropy>& samples,
                           K4MaskedSecContainer<40>& next) const = 0;
    virtual int revokeLastEntropy() const = 0;
    virtual int revokeAllEntropy() const = 0;
};

/// A generator of libtwcrypt.
class KVR_API twcryptRandom final : public randomInterface {
public:
    twcryptRandom();
    twcryptRandom(const twcryptRandom&) = delete;
    twcryptRandom& operator=(const twcryptRandom&) = delete;
    ~twcryptRandom() override;

    bool isReady() const override;
    int getReadyPercent() const override;
    std::size_t getSeedSize() const override { return gost_seed_len; }
    bool setCustomSeed(const K4SecContainer& seed, K4SecContainer& next) const override;
    bool setCustomSeed(const K4MaskedSecContainer<40>& seed,
                       K4MaskedSecContainer<40>& next) const override;
    bool generate(K4SecContainer& out, std::size_t size, K4SecContainer& next) const override;
    bool generate(K4MaskedSecContainer<32>& out, K4MaskedSecContainer<40>& next,
                  int* updated) const override;
    int generate(K4SecContainer& out, std::size_t size, const NewSeed& store) const override;
    int generate(unsigned char* out, std::size_t size, const NewSeed& store) const override;
    int addEntropy(const std::vector<Entropy>& samples,
                   K4MaskedSecContainer<40>& next) const override;
    int revokeLastEntropy() const override;
    int revokeAllEntropy() const override;

private:
    mutable random_t generator_;  // locks itself
};

/// The generator of this process for keys, requests and imports, which the user's entropy feeds.
/// `recreate` puts a new one in its place; whoever holds the old one keeps it.
KVR_API std::shared_ptr<randomInterface> getGostRandom(bool recreate);
/// The one for connections, which runs on stored seeds. OpenSSL draws from it.
KVR_API std::shared_ptr<randomInterface> getConnectionRandom();

}  // namespace crypto
