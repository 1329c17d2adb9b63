/*
 * Checks key derivation, wrapping, export and generation against fixed examples. Where a function
 * takes a genkey_t, the key comes from a small class that keeps it masked, and recovered keys are
 * unmasked again for the comparison. Wrapping and export go both ways: the output is compared with
 * the expected bytes, then fed back, and the key that comes out has to equal the one that went in.
 * checkAll runs the checks one after another, and firstFailure turns the run into the returned
 * status.
 */
#include "common/hex.h"
#include "gostcrypt/crypto/checks.h"
#include "gostcrypt/include/twcrypt/extra.h"
#include "gostcrypt/lib/selftest.h"

using namespace kvr::literals;
using namespace twc;

namespace {

using Bytes32 = std::array<std::uint8_t, 32>;

// Owns a 32-byte key, its mask and a genkey_t that points at both. The wrap functions refuse a key
// without a mask. One made from {} holds zeros and serves as the target that unwrapping and import
// write to.
class MaskedKey {
public:
    explicit MaskedKey(const Bytes32& plain) : bytes_(plain) {
        // The mask has to be filled in before genkey_mask works on key_, whose bytes are still
        // plain at this point.
        mask_.fill(0x5A);
        genkey_mask(&key_);
    }
    // The key_ of a copy would still point into the arrays of the object it came from.
    MaskedKey(const MaskedKey&) = delete;
    MaskedKey& operator=(const MaskedKey&) = delete;

    operator genkey_t*() { return &key_; }
    Bytes32 plain() const {
        // Unmasks into an array of its own, so the bytes behind key_ stay masked.
        Bytes32 plain;
        binstr_t out{plain.size(), plain.data()};
        genkey_unmask_to(&key_, &out);
        return plain;
    }

private:
    Bytes32 bytes_, mask_;
    genkey_t key_{{32, bytes_.data()}, {}, {32, mask_.data()}, TWC_MASK_XOR};
};

// R 50.1.113-2016 (RFC 7836, appendix B).
constexpr auto kek = "000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f"_hex;
constexpr auto seed = "af21434145656378"_hex;

void checkDerivation() {
    constexpr auto label = "26bdb878"_hex;
    MaskedKey key(kek);
    std::array<std::uint8_t, 64> out;
    // The message under the MAC is 01 | label | 00 | seed | 0100: counter, label, separator, seed
    // and the length of 256 bits.
    must(twcKDF256(key, label.data(), label.size(), seed.data(), seed.size(), out.data()));
    mustEqual(Bytes(out).first(32),
              "a1aa5f7de402d7b3d323f2991c8d4534013137010a83754fd0af6d7cd4922ed9"_hex);
    // Asking for 512 bits changes the length field to 0200 in both blocks, so even the first 32
    // bytes differ from those above.
    must(twcKDFTree256(key, label.data(), label.size(), seed.data(), seed.size(), 1, 512,
                       out.data()));
    mustEqual(out,
              "22b6837845c6bef65ea71672b265831086d3c76aebe6dae91cad51d83f79d16b"
              "074c9330599d7f8d712fca54392f4ddde93751206b3584c8f43f9e6dc51531f9"_hex);
}

void checkWrap() {
    constexpr auto plain = "202122232425262728292a2b2c2d2e2f303132333435363738393a3b3c3d3e3f"_hex;
    MaskedKey wrapping(kek), key(plain), unwrapped({});
    // 8 bytes of UKM, 32 of encrypted key and 4 of MAC.
    std::array<std::uint8_t, 44> wrapped;
    // Has to hold the size of the buffer; zero would only ask for the size needed.
    std::uint64_t length = wrapped.size();
    must(twcKeyWrapTC26(seed.data(), seed.size(), wrapping, key, wrapped.data(), &length));
    mustEqual(wrapped,
              "af21434145656378d15547f8ee85121bc87d4b1027d26027ecc071bba6e72f3f"
              "ec6f620f56834c5abe33f052"_hex);
    must(twcKeyUnwrapTC26(wrapping, wrapped.data(), wrapped.size(), unwrapped));
    mustEqual(unwrapped.plain(), plain);
}

// R 1323565.1.017-2018, appendix B.
void checkExport(Bytes iv, Bytes expected) {
    constexpr auto plain = "8899aabbccddeeff0011223344556677fedcba98765432100123456789abcdef"_hex;
    MaskedKey key(plain), imported({});
    MaskedKey mac_key("08090a0b0c0d0e0f0001020304050607101112131415161718191a1b1c1d1e1f"_hex);
    MaskedKey encryption_key(
        "202122232425262728292a2b2c2d2e2f38393a3b3c3d3e3f3031323334353637"_hex);
    // The IV is half a block long: 4 bytes go with blocks of 8, 8 bytes with blocks of 16.
    const auto block = static_cast<std::uint32_t>(2 * iv.size());
    std::uint8_t out[48];
    binstr_t length{};
    // Without a buffer the first call only fills in the length, 32 + 8 = 40 or 32 + 16 = 48. The
    // second call insists on exactly that value.
    must(twcKExp15(key, encryption_key, mac_key, iv.data(), iv.size(), block, nullptr, &length));
    must(twcKExp15(key, encryption_key, mac_key, iv.data(), iv.size(), block, out, &length));
    mustEqual(Bytes(out).first(length.length), expected);
    must(twcKImp15(out, length.length, encryption_key, mac_key, iv.data(), iv.size(), block,
                   imported));
    mustEqual(imported.plain(), plain);
}

// R 1323565.1.020-2018 (RFC 9189, appendix A).
void checkGeneration(const gost3410_param_t& params, Bytes secret, Bytes peer, Bytes expected) {
    constexpr auto h = "c3ef0428d4b7a1f4c5025f2e65dd2b2ea583aeefdb67c7f4214a6a298e99e325"_hex;
    std::uint8_t out[64];
    must(twcKEG(secret.data(), peer.data(), h.data(), &params, out));
    mustEqual(out, expected);
}

void checkAll() {
    checkDerivation();
    checkWrap();
    checkExport("67bed654"_hex,
                "cfd5a12d5b81b6e1e99c916d07900c6ac12703fb3abded55567bf3742c899c75"
                "5dafe7b42e3a8bd9"_hex);
    checkExport("0909472dd9f26be8"_hex,
                "e36184e84e8d736ff36cc2e5ae065dc656b23c20f549b02fdff88e1f3f30d8c2"
                "9a53f3ca554dbad80de152b9a4625b32"_hex);
    // On a 256-bit curve the 32 agreed bytes pass through the KDF tree to become 64.
    checkGeneration(gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet,
                    "1e6c5ea2e8c906b7b809072cff931447787fce3cf7a6e46ce13d3782747cc7a5"_hex,
                    "6781bfe0608c1466739bc4d510bffa820207263b2994fb9dfc5b652ea7d43165"
                    "b8a553b5773e36d46cc266c2ffb470825027e726786fa6c47f915ddc71ccf837"_hex,
                    "2d8ba8c84cb232ff41f10c3ad924134223254f71e5696d3d29c3e4c9daa6b293"
                    "849eb6340bffae6928a3c3e4ff92eccb1e8f0cf7a188368e6b748e52ea378b0c"_hex);
    // On a 512-bit curve the 64 bytes of the key agreement are the result themselves, without the
    // tree.
    checkGeneration(gost3410_param_tc26_gost_3410_12_512_paramSetC,
                    "31486e5af98ca42292689d8417ea267e4b2f87ebf7fcb020e192301dd0a03adc"
                    "fab15b17e36e82bcaa3645a2dc297e6b63dca2a78f4118ad95d66db611cd0a15"_hex,
                    "3a83eb1df1b839fde4d25bb352272dc210337e7c0d9f234e9b3c7067b206977a"
                    "24973e13c3f69fcd47f48b280aa3e69280f53f9b666365c672d99a47da8945f1"
                    "eaf4117a58be6ab1eb67d5b3e3e178bde62b611da0a70141cb1c5e6ae6dff299"
                    "f213043bb5dddfb1042c3a7f72957cfc0bb30ab29f05a1604e2d50365be905f3"_hex,
                    "7dac56e48a4dc170faa8fcbae20db845450cccc4c6328bdc8d01157cefa2a5f1"
                    "1f1cbad8866166f01ffaab0152e24bf4609d5f46a5c899c787900d08b9fcad24"_hex);
}

}  // namespace

twcStatus_t twc::KeyDistribution_self_test() {
    return firstFailure(checkAll);
}
