// HMAC (RFC 2104) for the functions built on it: one key, many messages.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <initializer_list>
#include <span>

#include "common/wipe.h"
#include "gostcrypt/include/twcrypt/hash.h"

/// A hash as HMAC needs it.
struct twcHMACOps_t {
    std::uint64_t digest_length, block_length;
    void (*init)(twcHMACState_t& state);
    void (*update)(twcHMACState_t& state, const void* data, std::uint64_t length);
    void (*finalize)(twcHMACState_t& state, void* digest);
};

namespace twc {

extern const twcHMACOps_t twcpHmacOpsGost94, twcpHmacOpsGost2012_256, twcpHmacOpsGost2012_512;

/// The one of them that belongs to a TWC_HMAC_*; null for anything else.
const twcHMACOps_t* hmacOps(std::uint32_t hmac);

class Hmac {
public:
    using Value = std::array<std::uint8_t, 64>;  // the longest; shorter ones fill its beginning
    using Bytes = std::span<const std::uint8_t>;

    Hmac(const twcHMACOps_t& ops, const binstr_t& key);

    /// The MAC of the parts as one message. `out` may be among them.
    Bytes operator()(Value& out, std::initializer_list<Bytes> parts);

    /// The hash states behind both padded keys.
    const twcHMACState_t& inner() const { return context_.inner; }
    const twcHMACState_t& outer() const { return context_.outer; }

private:
    kvr::Wiped<twcHMACCtx_t> context_;
};

/// Room for key material, which MACs fill one after another; the last one is cut.
class HmacOutput {
public:
    HmacOutput(void* out, std::uint64_t length) : rest_(static_cast<std::uint8_t*>(out), length) {}
    explicit operator bool() const { return !rest_.empty(); }
    void take(Hmac::Bytes mac) {
        const auto count = std::min(mac.size(), rest_.size());
        std::copy_n(mac.begin(), count, rest_.begin());
        rest_ = rest_.subspan(count);
    }

private:
    std::span<std::uint8_t> rest_;
};

}  // namespace twc
