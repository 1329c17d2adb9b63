// The built-in substitution boxes, expanded by the compiler, and those that callers bring.
#include <algorithm>
#include <bit>
#include <mutex>
#include <string_view>

#include "common/hex.h"
#include "gostcrypt/crypto/cipher/gost89_rounds.h"

namespace {

// Turns S-box numbers and callers' objects into lookup tables that the cipher rounds can use
// directly. Built-in boxes are expanded at compile time; a caller's object is expanded once by
// twcGost89SboxInit under a lock. The mark below is written last and shows that the tables are
// complete, so preparedSbox can test it without locking.
constexpr uint32_t prepared = 'S' | 'B' << 8 | 'O' << 16 | 'X' << 24;

/// S1 to S8; digit x of each is its output for the input x.
using Substitutions = std::array<std::string_view, 8>;

// Joins two 4-bit substitutions into one byte lookup, already shifted into place and rotated by 11
// bits, so a round merely combines four table entries. A joined byte 0x24 in table 0 is stored as
// 0x24 << 11 = 0x12000.
constexpr void expand(twcGost89Sbox_t& sbox) {
    for (int k = 0; k < 4; ++k)
        for (int b = 0; b < 256; ++b) {
            // For b = 0x21 the low digit 1 selects packed[4 + k] and the high digit 2 selects
            // packed[8 + k].
            const uint32_t low = sbox.packed[4 * (b & 15) + k] & 0x0F;
            const uint32_t high = sbox.packed[4 * (b >> 4) + k] & 0xF0;
            sbox.table[k][b] = std::rotl((high | low) << 8 * k, 11);
        }
}

consteval twcGost89Sbox_t make(const Substitutions& s) {
    twcGost89Sbox_t sbox{};
    // Digit x of two neighbouring substitutions shares a byte, the first in the low half: for x =
    // 5 and j = 2, S5 and S6 go to packed[22].
    for (int x = 0; x < 16; ++x)
        for (int j = 0; j < 4; ++j)
            sbox.packed[4 * x + j] = static_cast<uint8_t>(kvr::hexDigit(s[2 * j][x]) |
                                                          kvr::hexDigit(s[2 * j + 1][x]) << 4);
    expand(sbox);
    sbox.mark = prepared;
    return sbox;
}

/// In the order of their numbers, from TWC_SBOX_GOSTR3411_94_TEST on.
constexpr twcGost89Sbox_t builtIn[] = {
    // id-GostR3411-94-TestParamSet
    make({"4a92d80e6b1c7f53", "eb4c6dfa23810759", "581da342efc7609b", "7da1089fe46cb253",
          "6c715fd84a9e03b2", "4ba0721d36859cfe", "db413f590ae7682c", "1fd057a4923e6b8c"}),
    // id-GostR3411-94-CryptoProParamSet
    make({"a4568137dce092bf", "5f402db91763cea8", "7fce94103b526a8d", "4a7c0f28e165db93",
          "764b9c2a180efd35", "7624d9f0a15b8ec3", "de41705a3c8f629b", "13a95b4f867ed02c"}),
    // id-Gost28147-89-TestParamSet
    make({"42f59108e3bcd7a6", "c9fe813a274d60b5", "d8ec739a15246f0b", "e9b25f710dc6a438",
          "3e59680dab7c21f4", "8f6b19c5d37a0e24", "9bc0367548ef1a2d", "c652b09d3e7af418"}),
    // id-Gost28147-89-CryptoPro-A-ParamSet
    make({"96328b17a4efc0d5", "37e98af0526cb4d1", "e462b3d8cf5a0719", "e7acd13902b4f856",
          "b5198df0e423c7a6", "3adc120b75948fe6", "1d297a608c45f3be", "baf50ce8623917d4"}),
    // id-Gost28147-89-CryptoPro-B-ParamSet
    make({"84b135092eacd67f", "012a4d5c973fb86e", "ec0a92db758f3614", "750db6123acf4e98",
          "27cf95ab140d68e3", "83264debc17fa095", "52ab91c374d06f8e", "04be8371a296fd5c"}),
    // id-Gost28147-89-CryptoPro-C-ParamSet
    make({"1bc29d0f458ea763", "017db4528efc9a63", "825049fa37cd6e1b", "36015da8b297efc4",
          "8db0451293ce6fa7", "c9b18e247365a0fd", "a968de20f35b41c7", "7405a2fec61bd938"}),
    // id-Gost28147-89-CryptoPro-D-ParamSet
    make({"fc2a645079ed1b83", "b634cfe27d805a91", "1cb0fe65ad489372", "15eca70d62b493f8",
          "0c89d2ab73654ef1", "80f325eb1a47c9d6", "306f1e92d8c4ba57", "1a68fb04c3597d2e"}),
    // id-tc26-gost-28147-param-Z, which is also Magma's
    make({"c462a5b9e8d703f1", "68239a5c1e47bd0f", "b3582fade174c960", "c821d4f670a53e9b",
          "7f5a816d093eb42c", "5df692cab78143e0", "8e25691cf4b0da37", "17ed05834fa69cb2"}),
    // RDP_A
    make({"3617ce9df425b0a8", "974d058b31cfea26", "c120de6ba358947f", "1f93cb0e54a68d27",
          "4b1d2ea75603c9f8", "86a0b1732ec5f9d4", "1c38b7f05694d2ae", "1743edf9cb58a260"}),
    // RDP_003
    make({"db7fc49620185ae3", "eb5f96a781c43d02", "1d8a4e96f370bc52", "d3e7fb1c824509a6",
          "a0c52e3fd89b7164", "019bc8f265473dea", "107ea425bc93f68d", "e21a64c7f0583b9d"}),
    // RDP_006
    make({"fc7db2e63a081594", "c7ef4513db9a2680", "0bdc4ae398652f17", "92a1d5c834067bfe",
          "70164de92b5f8ca3", "8d167e4b52c93fa0", "5ef2a8d163740bc9", "b9f3c1a72d40e568"}),
};
// The S-box number is the index into the array, so a missing or extra entry would lead to a wrong
// table or past the end. The order itself is not checked here.
static_assert(std::size(builtIn) == TWC_SBOX_RDP_006 - TWC_SBOX_GOSTR3411_94_TEST + 1);

constinit std::mutex preparing;

// A twcSbox_t is either one of the known numbers or the address of a caller's object.
const twcGost89Sbox_t* object(twcSbox_t sbox) {
    if (sbox == TWC_SBOX_DEFAULT) sbox = TWC_SBOX_TC26_Z;
    if (sbox >= TWC_SBOX_GOSTR3411_94_TEST && sbox <= TWC_SBOX_RDP_006)
        return &builtIn[sbox - TWC_SBOX_GOSTR3411_94_TEST];
    return reinterpret_cast<const twcGost89Sbox_t*>(sbox);
}

bool isPrepared(const twcGost89Sbox_t* sbox) {
    // Pairs with the release store in twcGost89SboxInit: a thread that sees the mark also sees the
    // finished tables.
    return __atomic_load_n(&sbox->mark, __ATOMIC_ACQUIRE) == prepared;
}

}  // namespace

const twcGost89Sbox_t* twc::gost89::preparedSbox(twcSbox_t sbox) {
    const twcGost89Sbox_t* found = object(sbox);
    return found && isPrepared(found) ? found : nullptr;
}

twcStatus_t twcGost89SboxInit(twcSbox_t sbox, const uint8_t* packed) {
    if (!sbox) return TWC_STATUS_BAD_ARGUMENT;
    // Built-in boxes are marked already and return here, so the cast to a writable object below is
    // reached just for callers' objects. A prepared object keeps its tables, whatever packed
    // holds.
    if (isPrepared(object(sbox))) return TWC_STATUS_OK;

    const std::lock_guard lock(preparing);
    auto* own = reinterpret_cast<twcGost89Sbox_t*>(sbox);
    // Another thread may have prepared the object while this one waited for the lock.
    if (isPrepared(own)) return TWC_STATUS_OK;
    // Without packed, the bytes that the object already holds are expanded.
    if (packed) std::copy_n(packed, sizeof own->packed, own->packed);
    expand(*own);
    __atomic_store_n(&own->mark, prepared, __ATOMIC_RELEASE);
    return TWC_STATUS_OK;
}

// Nothing to release: the object and its memory are the caller's.
void twcGost89SboxFree(twcSbox_t) {}
