#include "gostcrypt/crypto/cipher/kuznyechik.h"

#include <cstring>

#include "gostcrypt/crypto/cipher/kuznyechik_layers.h"
#include "gostcrypt/crypto/processor.h"

namespace twc {
namespace kuznyechik {
namespace {

/// A block in two registers.
struct Halves {
    std::uint64_t first, second;
};

constexpr Halves operator^(const Halves& a, const Halves& b) {
    return {a.first ^ b.first, a.second ^ b.second};
}

constexpr Halves halves(const Block& block) {
    Halves x{};
    for (int i = 0; i < 8; ++i) {
        x.first |= std::uint64_t{block[i]} << 8 * i;
        x.second |= std::uint64_t{block[i + 8]} << 8 * i;
    }
    return x;
}

Halves load(const std::uint8_t* block) {
    Halves x;
    std::memcpy(&x, block, sizeof x);
    return x;
}
void store(std::uint8_t* block, const Halves& x) {
    std::memcpy(block, &x, sizeof x);
}

/// What one byte adds to the halves of a block that goes through substitution and linear layer.
struct Table {
    alignas(64) std::uint64_t first[16][256], second[16][256];  // [position][byte]
};

/// The additions are linear in the substituted byte, so those of the single bits give all others.
constexpr Table makeTable(const Map& substitution, Block (*layer)(Block)) {
    Table table{};
    for (int position = 0; position < 16; ++position) {
        Halves sums[256]{};
        for (int value = 1; value < 256; ++value) {
            const int rest = value & (value - 1);
            Block bit{};
            bit[position] = static_cast<std::uint8_t>(value);
            sums[value] = rest ? sums[rest] ^ sums[value ^ rest] : halves(layer(bit));
        }
        for (int byte = 0; byte < 256; ++byte) {
            table.first[position][byte] = sums[substitution[byte]].first;
            table.second[position][byte] = sums[substitution[byte]].second;
        }
    }
    return table;
}

/// What the steps of the key schedule add: the linear layer's answers to the numbers 1 to 32, and
/// zero after the last step.
constexpr auto constants = [] {
    std::array<Halves, 33> answers{};
    for (int i = 0; i < 32; ++i) {
        Block number{};
        number[15] = static_cast<std::uint8_t>(i + 1);
        answers[i] = halves(linear(number));
    }
    return answers;
}();

constexpr Table forward = makeTable(kPi, linear);
constexpr Table backward = makeTable(piInverse, linearInverse);

/// Substitution and linear layer, then `key` added.
[[gnu::always_inline]] inline Halves lookUp(const Table& table, const Halves& x,
                                            const Halves& key) {
    Halves a = key, b{};
#pragma GCC unroll 8
    for (int i = 0; i < 8; ++i) {
        const std::size_t left = x.first >> 8 * i & 0xFF, right = x.second >> 8 * i & 0xFF;
        a = a ^ Halves { table.first[i][left], table.second[i][left] };
        b = b ^ Halves { table.first[i + 8][right], table.second[i + 8][right] };
        // Four chains of additions, which the compiler would join to two longer ones.
        asm("" : "+r"(a.first), "+r"(a.second), "+r"(b.first), "+r"(b.second));
    }
    return a ^ b;
}

[[gnu::always_inline]] inline Halves substitute(const Map& substitution, const Halves& x) {
    Halves y{};
#pragma GCC unroll 8
    for (int i = 0; i < 64; i += 8) {
        y.first |= std::uint64_t{substitution[x.first >> i & 0xFF]} << i;
        y.second |= std::uint64_t{substitution[x.second >> i & 0xFF]} << i;
    }
    return y;
}

/// A block waits for its look-ups most of the time, so four go side by side.
template <class Cipher>
void run(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks, Cipher&& cipher) {
    for (; blocks >= 4; blocks -= 4, in += 64, out += 64) {
        Halves a = load(in), b = load(in + 16), c = load(in + 32), d = load(in + 48);
        cipher(a, b, c, d);
        store(out, a);
        store(out + 16, b);
        store(out + 32, c);
        store(out + 48, d);
    }
    for (; blocks; --blocks, in += 16, out += 16) {
        Halves x = load(in);
        cipher(x);
        store(out, x);
    }
}

}  // namespace

void runWithTables(const Kuznyechik& cipher, bool encrypt, const std::uint8_t* in,
                   std::uint8_t* out, std::size_t blocks) {
    const auto key = [&](int i) { return load(cipher.keys[i]); };
    const auto encryption = [&](auto&... x) {
        ((x = x ^ key(0)), ...);
        for (int i = 1; i < 10; ++i) ((x = lookUp(forward, x, key(i))), ...);
    };
    const auto decryption = [&](auto&... x) {
        ((x = lookUp(backward, substitute(kPi, x ^ key(9)), {})), ...);
        for (int i = 8; i > 0; --i) ((x = lookUp(backward, x, key(i))), ...);
        ((x = substitute(piInverse, x) ^ key(0)), ...);
    };
    encrypt ? run(in, out, blocks, encryption) : run(in, out, blocks, decryption);
}

}  // namespace kuznyechik

using namespace kuznyechik;

void Kuznyechik::setKey(const std::uint8_t* key, bool forDecryption) {
    std::memcpy(keys, key, 32);
    // Each look-up waits for the one before it, so the constant of the next is added beforehand.
    Halves a = load(key) ^ constants[0], b = load(key + 16);
    for (int i = 0; i < 32; ++i) {
        const Halves next = lookUp(forward, a, b ^ constants[i + 1]);
        b = a ^ constants[i];
        a = next;
        if (i % 8 == 7) {
            store(keys[i / 4 + 1], a ^ constants[i + 1]);
            store(keys[i / 4 + 2], b);
        }
    }
    // With these keys taken through the inverse linear layer, every round of decryption is a
    // look-up.
    if (forDecryption)
        for (int i = 1; i < 9; ++i)
            store(keys[i], lookUp(backward, substitute(kPi, load(keys[i])), {}));
}

/// Vectors take the same time for 1 block as for 4.
static auto* choose(std::size_t blocks) {
    return blocks > 2 && processor::hasAvx512WithGfni() ? runWithVectors : runWithTables;
}

void Kuznyechik::encrypt(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks) const {
    choose(blocks)(*this, true, in, out, blocks);
}

void Kuznyechik::decrypt(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks) const {
    choose(blocks)(*this, false, in, out, blocks);
}

}  // namespace twc
