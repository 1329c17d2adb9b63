/*
 * Computes each output block as the XOR of a chain of HMAC values. `pbkdf2` makes the first value
 * from the salt and the block number, then `iterate` goes on from the keyed states in `mac`, so
 * the password is processed just once.
 */
#include "gostcrypt/crypto/kdf/pbkdf2.h"

#include "gostcrypt/crypto/hash/second_block.h"
#include "gostcrypt/lib/util.h"

namespace twc {

namespace {

using Value = Hmac::Value;

/// U2 to the last U, each the HMAC of the one before, all added to `sum`.
template <class State>
void iterate(const State& inner, const State& outer, std::uint64_t iterations, Value& u,
             Value& sum) {
    // `u` already holds U1, so 3 iterations run this body twice, for U2 and U3.
    for (std::uint64_t i = 1; i < iterations; ++i) {
        digestSecondBlock(inner, u.data(), u.data());
        digestSecondBlock(outer, u.data(), u.data());
        for (std::size_t k = 0; k < sizeof inner.h; ++k) sum[k] ^= u[k];
    }
}

}  // namespace

void pbkdf2(const twcHMACOps_t& hash, const binstr_t& password, std::span<const std::uint8_t> salt,
            std::uint64_t iterations, std::span<std::uint8_t> out) {
    Hmac mac(hash, password);
    std::uint64_t number = 0;
    for (HmacOutput rest(out.data(), out.size()); rest;) {
        // Counting starts at 1, and the low four bytes go behind the salt: block 2 appends 00 00
        // 00 02.
        const auto index = bigEndian(++number);
        kvr::Wiped<Value> u;
        const auto length = mac(u, {salt, Hmac::Bytes(index).last(4)}).size();
        kvr::Wiped<Value> sum = u;
        if (&hash == &twcpHmacOpsGost94)
            iterate(mac.inner().hash94, mac.outer().hash94, iterations, u, sum);
        else
            iterate(mac.inner().hash2012, mac.outer().hash2012, iterations, u, sum);
        rest.take(Hmac::Bytes(sum).first(length));
    }
}

}  // namespace twc
