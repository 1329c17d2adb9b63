#include "gostcrypt/crypto/cipher/kuznyechik.h"

#include <emmintrin.h>

#include <array>
#include <utility>

#include "gostcrypt/crypto/pi.h"

namespace twc {
namespace {

// ---- tables: what one byte adds to a block that goes through the linear layer

using Row = std::array<std::uint8_t, 16>;

/// In the field with x^8 + x^7 + x^6 + x + 1.
constexpr std::uint8_t times(std::uint8_t a, std::uint8_t b) {
    unsigned product = 0;
    for (unsigned factor = a; b; b >>= 1, factor = factor << 1 ^ (factor & 0x80 ? 0x1C3 : 0))
        if (b & 1) product ^= factor;
    return static_cast<std::uint8_t>(product);
}

constexpr Row coefficients = {148, 32, 133, 16, 194, 192, 1, 251, 1, 192, 194, 16, 133, 32, 148, 1};

/// 16 steps of the shift register.
constexpr Row linear(Row x) {
    for (int step = 0; step < 16; ++step) {
        std::uint8_t sum = 0;
        for (int i = 0; i < 16; ++i) sum ^= times(x[i], coefficients[i]);
        for (int i = 15; i > 0; --i) x[i] = x[i - 1];
        x[0] = sum;
    }
    return x;
}

constexpr Row linearInverse(Row x) {
    for (int step = 0; step < 16; ++step) {
        const std::uint8_t first = x[0];
        for (int i = 0; i < 15; ++i) x[i] = x[i + 1];
        x[15] = first;
        std::uint8_t sum = 0;
        for (int i = 0; i < 16; ++i) sum ^= times(x[i], coefficients[i]);
        x[15] = sum;
    }
    return x;
}

constexpr auto piInverse = [] {
    std::array<std::uint8_t, 256> inverse{};
    for (int b = 0; b < 256; ++b) inverse[kPi[b]] = static_cast<std::uint8_t>(b);
    return inverse;
}();

struct alignas(16) Table {
    std::uint64_t row[16][256][2];  // [position][byte]
};

/// The rows are linear in the substituted byte, so those of the single bits give all others.
constexpr Table makeTable(Row (*transform)(Row),
                          const std::array<std::uint8_t, 256>& substitution) {
    Table table{};
    for (int position = 0; position < 16; ++position) {
        std::uint64_t sums[256][2]{};
        for (int value = 1; value < 256; ++value) {
            const int rest = value & (value - 1);
            if (rest == 0) {
                Row single{};
                single[position] = static_cast<std::uint8_t>(value);
                single = transform(single);
                for (int i = 0; i < 16; ++i)
                    sums[value][i / 8] |= std::uint64_t{single[i]} << i % 8 * 8;
            } else {
                for (int half : {0, 1})
                    sums[value][half] = sums[rest][half] ^ sums[value ^ rest][half];
            }
        }
        for (int byte = 0; byte < 256; ++byte)
            for (int half : {0, 1})
                table.row[position][byte][half] = sums[substitution[byte]][half];
    }
    return table;
}

constexpr Table forward = makeTable(linear, kPi);
constexpr Table backward = makeTable(linearInverse, piInverse);

// ---- blocks

__m128i load(const void* block) {
    return _mm_loadu_si128(static_cast<const __m128i*>(block));
}
void store(void* block, __m128i x) {
    _mm_storeu_si128(static_cast<__m128i*>(block), x);
}

/// Substitution and linear layer of a table.
template <std::size_t... I>
[[gnu::always_inline]] inline __m128i lookUp(const Table& table, __m128i x,
                                             std::index_sequence<I...>) {
    const std::uint64_t half[] = {
        static_cast<std::uint64_t>(_mm_cvtsi128_si64(x)),
        static_cast<std::uint64_t>(_mm_cvtsi128_si64(_mm_unpackhi_epi64(x, x)))};
    return (load(table.row[I][half[I / 8] >> I % 8 * 8 & 0xFF]) ^ ...);
}
[[gnu::always_inline]] inline __m128i lookUp(const Table& table, __m128i x) {
    return lookUp(table, x, std::make_index_sequence<16>());
}

__m128i substitute(const std::array<std::uint8_t, 256>& substitution, __m128i x) {
    alignas(16) std::uint8_t bytes[16];
    store(bytes, x);
    for (auto& byte : bytes) byte = substitution[byte];
    return load(bytes);
}

/// A block waits for its look-ups most of the time, so four go side by side.
template <class Cipher>
void run(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks, Cipher&& cipher) {
    for (; blocks >= 4; blocks -= 4, in += 64, out += 64) {
        __m128i a = load(in), b = load(in + 16), c = load(in + 32), d = load(in + 48);
        cipher(a, b, c, d);
        store(out, a);
        store(out + 16, b);
        store(out + 32, c);
        store(out + 48, d);
    }
    for (; blocks; --blocks, in += 16, out += 16) {
        __m128i x = load(in);
        cipher(x);
        store(out, x);
    }
}

}  // namespace

void Kuznyechik::setKey(const std::uint8_t* key, bool forDecryption) {
    __m128i a = load(key), b = load(key + 16);
    store(keys[0], a);
    store(keys[1], b);
    for (int i = 1; i <= 32; ++i) {
        // The constants are the linear layer's answer to the numbers 1 to 32.
        const __m128i constant = load(forward.row[15][piInverse[i]]);
        const __m128i next = lookUp(forward, a ^ constant) ^ b;
        b = a;
        a = next;
        if (i % 8 == 0) {
            store(keys[i / 4], a);
            store(keys[i / 4 + 1], b);
        }
    }
    if (forDecryption)
        for (int i = 1; i < 9; ++i)
            store(keys[i], lookUp(backward, substitute(kPi, load(keys[i]))));
}

void Kuznyechik::encrypt(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks) const {
    run(in, out, blocks, [this](auto&... x) {
        for (int i = 0; i < 9; ++i) {
            const __m128i key = load(keys[i]);
            ((x = lookUp(forward, x ^ key)), ...);
        }
        ((x ^= load(keys[9])), ...);
    });
}

void Kuznyechik::decrypt(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks) const {
    // With the keys 2 to 9 taken through the inverse linear layer, every round is a look-up.
    run(in, out, blocks, [this](auto&... x) {
        ((x = lookUp(backward, substitute(kPi, x ^ load(keys[9])))), ...);
        for (int i = 8; i > 0; --i) {
            const __m128i key = load(keys[i]);
            ((x = lookUp(backward, x) ^ key), ...);
        }
        ((x = substitute(piInverse, x) ^ load(keys[0])), ...);
    });
}

}  // namespace twc
