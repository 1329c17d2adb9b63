// The key container for the K4 gateways: a PKCS #15 container of libxcont, and a record behind it
// that tells whether a password is the right one.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "k4proto/keys/pkey_container.h"

namespace crypto {

/// The record. The MAC behind it has 4 bytes, and a key that comes from the password and the salt.
struct [[gnu::packed]] StoredInfo {
    std::uint8_t version = 2;
    std::int64_t time = 0;            // when the password was set, in seconds of platform::time
    std::uint16_t iterations = 2000;  // of the MAC's key; readers take it for granted
    std::array<std::uint8_t, 24> salt{};
};
static_assert(sizeof(StoredInfo) == 35);

class KVR_API pkcs15Container : public pkeyContainer {
public:
    bool load(const std::vector<char>& bytes) override;
    const std::vector<char>& getBinary() const override { return stored_; }

    /// The password has at most 255 bytes, here and as the new one of changePassword.
    bool generate(const K4MaskedSecContainer<32>& pkey, const K4MaskedSecContainer<40>& seed,
                  const K4SecContainer& password, const K4SecContainer& salt,
                  unsigned long long time) override;
    cryptoError changePassword(const K4SecContainer& password,
                               const K4SecContainer& newPassword) override;
    cryptoError updateSeed(const K4MaskedSecContainer<40>& seed,
                           const K4SecContainer& password) override;
    cryptoError extractPkey(K4MaskedSecContainer<32>& pkey,
                            const K4SecContainer& password) const override;
    cryptoError extractSeed(K4MaskedSecContainer<40>& seed,
                            const K4SecContainer& password) const override;
    /// Adds the record to a bare container of libxcont's.
    cryptoError upgrage(const std::vector<char>& oldContainer, const K4SecContainer& password,
                        const K4SecContainer& salt) override;
    cryptoError passwordSetTime(const K4SecContainer& password, long& time) const override;

private:
    bool generateImpl(const K4MaskedSecContainer<32>& pkey, const K4MaskedSecContainer<40>& seed,
                      const K4SecContainer& password, const StoredInfo& info);
    /// Nothing for a wrong password.
    std::optional<StoredInfo> extractInfo(const K4SecContainer& password) const;

    std::vector<char> stored_;  // empty, or 905 bytes
};

}  // namespace crypto
