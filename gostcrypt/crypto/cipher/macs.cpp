/*
 * Computes the MACs of many messages under one key by letting each call of the cipher encrypt one
 * block of every message still open. makeMacs derives the two closing values once and passes on
 * groups of up to 32 messages. makeSome keeps a chaining state for each message and closes it
 * through MacCipher::addLast when the message ends.
 */
#include "gostcrypt/crypto/cipher/macs.h"

#include <functional>
#include <numeric>

#include "gostcrypt/crypto/cipher/modes.h"

namespace twc {
namespace {

using Message = std::span<const std::uint8_t>;
using Block = kvr::Wiped<MacValue>;

constexpr std::size_t atOnce = 32;

/// A cipher with the values that go into the last block of a message.
struct MacCipher : BlockCipher {
    Block forWhole, forPadded;

    MacCipher(std::uint32_t blockLength, const std::uint8_t* key) {
        setKey(blockLength, key);
        // This is to be E(0), so forWhole must start out as zeros. Doubling it once and twice
        // gives the two closing values.
        encrypt(forWhole.data(), forWhole.data(), 1);
        modes::twice(forWhole.data(), blockLength);
        forPadded = forWhole;
        modes::twice(forPadded.data(), blockLength);
    }

    /// The last 0 to n bytes of a message.
    void addLast(std::uint8_t* state, Message rest) const {
        // An empty message counts as padded too: 0x80 goes into byte 0, and after 5 bytes into
        // byte 5.
        const bool isWhole = rest.size() == blockLength;
        modes::exclusiveOr(state, state, rest.data(), rest.size());
        if (!isWhole) state[rest.size()] ^= 0x80;
        modes::exclusiveOr(state, state, (isWhole ? forWhole : forPadded).data(), blockLength);
    }
};

void makeSome(const MacCipher& cipher, std::span<const Message> messages, MacValue* macs) {
    // The longest come first, so that those that go on stay together when others end.
    std::array<std::size_t, atOnce> order;
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(std::span(order).first(messages.size()), std::greater(),
                      [&](std::size_t i) { return messages[i].size(); });

    const std::size_t n = cipher.blockLength;
    kvr::Wiped<std::array<std::uint8_t, 16 * atOnce>> states;
    for (std::size_t at = 0, open = messages.size(); open; at += n) {
        std::size_t goOn = 0;
        for (std::size_t i = 0; i < open; ++i) {
            // The offset lies within each open message, for only those with more than n bytes left
            // went on. With n = 16, lengths of 40, 16 and 0 leave one state open after the first
            // round and none after the third.
            const Message rest = messages[order[i]].subspan(at);
            std::uint8_t* const state = &states[i * n];
            if (rest.size() > n) {
                modes::exclusiveOr(state, state, rest.data(), n);
                ++goOn;
            } else {
                cipher.addLast(state, rest);
            }
        }
        cipher.encrypt(states.data(), states.data(), open);
        for (; open > goOn; --open)
            std::copy_n(&states[(open - 1) * n], n, macs[order[open - 1]].data());
    }
}

}  // namespace

void makeMacs(std::uint32_t blockLength, std::span<const std::uint8_t, 32> key,
              std::span<const Message> messages, MacValue* macs) {
    const MacCipher cipher(blockLength, key.data());
    for (std::size_t done = 0; done < messages.size(); done += atOnce)
        makeSome(cipher, messages.subspan(done, std::min(atOnce, messages.size() - done)),
                 macs + done);
}

}  // namespace twc
