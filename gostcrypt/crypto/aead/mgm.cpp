#include "gostcrypt/crypto/aead/mgm.h"

#include <algorithm>

#include "gostcrypt/crypto/cipher/modes.h"

namespace twc {
namespace {

/// As many blocks as the ciphers like to take at once.
constexpr std::size_t step = 32;
using Blocks = kvr::Wiped<std::array<std::uint8_t, 16 * step>>;

template <class Word>
Word load(const std::uint8_t* bytes) {
    Word word = 0;
    for (std::size_t i = 0; i < sizeof(Word); ++i) word = word << 8 | bytes[i];
    return word;
}

template <class Word>
void store(std::uint8_t* bytes, Word word) {
    for (std::size_t i = sizeof(Word); i-- > 0; word >>= 8)
        bytes[i] = static_cast<std::uint8_t>(word);
}

/// sum += a * b, as polynomials modulo x^bits + `reduction`. Takes the same time for all of them.
template <class Word>
void addProduct(std::uint8_t* sum, const std::uint8_t* a, const std::uint8_t* b, Word reduction) {
    constexpr int top = 8 * sizeof(Word) - 1;
    const Word factor = load<Word>(b);
    Word bits = load<Word>(a), product = 0;
    for (int i = 0; i <= top; ++i, bits <<= 1) {
        product = product << 1 ^ (-(product >> top) & reduction);
        product ^= -(bits >> top) & factor;
    }
    store<Word>(sum, load<Word>(sum) ^ product);
}

void addProduct(std::size_t blockLength, std::uint8_t* sum, const std::uint8_t* a,
                const std::uint8_t* b) {
    if (blockLength == 16)
        addProduct<unsigned __int128>(sum, a, b, 0x87);
    else
        addProduct<std::uint64_t>(sum, a, b, 0x1B);
}

/// Writes the next counters. Only one half of the block counts, so it never runs into the other.
void count(std::uint8_t* counter, std::size_t blockLength, bool firstHalf, std::uint8_t* out,
           std::size_t blocks) {
    const auto run = [&]<class Half>(Half) {
        std::uint8_t* half = counter + (firstHalf ? 0 : sizeof(Half));
        auto value = load<Half>(half);
        for (; blocks; --blocks, out += blockLength) {
            std::copy_n(counter, blockLength, out);
            store<Half>(half, ++value);
        }
    };
    if (blockLength == 16)
        run(std::uint64_t{});
    else
        run(std::uint32_t{});
}

}  // namespace

Mgm::Mgm(MgmState& state, std::size_t blockLength, const genkey_t& key) : state(state) {
    PlainKey256 plain;
    unmask(key, plain);
    cipher.setKey(blockLength, plain.data());
}

void Mgm::authenticate(const std::uint8_t* data, std::size_t blocks) {
    const std::size_t n = cipher.blockLength;
    Blocks factors;
    while (blocks) {
        const std::size_t now = std::min(blocks, step);
        count(state.authentication.data(), n, true, factors.data(), now);
        cipher.encrypt(factors.data(), factors.data(), now);
        for (std::size_t i = 0; i < now; ++i, data += n)
            addProduct(n, state.sum.data(), &factors[i * n], data);
        blocks -= now;
    }
}

void Mgm::crypt(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks) {
    const std::size_t n = cipher.blockLength;
    Blocks gamma;
    while (blocks) {
        const std::size_t now = std::min(blocks, step);
        count(state.encryption.data(), n, false, gamma.data(), now);
        cipher.encrypt(gamma.data(), gamma.data(), now);
        modes::exclusiveOr(out, in, gamma.data(), now * n);
        in += now * n;
        out += now * n;
        blocks -= now;
    }
}

void Mgm::finish(std::uint64_t associated, std::uint64_t text) {
    const std::size_t n = cipher.blockLength;
    MgmState::Block lengths;
    if (n == 16) {
        store<std::uint64_t>(lengths.data(), 8 * associated);
        store<std::uint64_t>(lengths.data() + 8, 8 * text);
    } else {
        store<std::uint32_t>(lengths.data(), static_cast<std::uint32_t>(8 * associated));
        store<std::uint32_t>(lengths.data() + 4, static_cast<std::uint32_t>(8 * text));
    }
    authenticate(lengths.data(), 1);
    cipher.encrypt(state.sum.data(), state.sum.data(), 1);
}

}  // namespace twc
