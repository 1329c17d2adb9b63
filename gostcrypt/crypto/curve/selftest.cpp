/*
 * Runs known examples through the public calls for signing, verifying and key agreement. For a
 * signature, check() derives the public key from the secret, signs with a fixed k and compares
 * both results byte for byte, then verifies the printed signature in a second context that was
 * given only the public key. For an agreement, checkAgreement() compares the derived key with the
 * published one. The printed numbers must be turned into the byte order of the calls first, while
 * the agreement data are used as they stand.
 */
#include "gostcrypt/lib/selftest.h"
#include "common/hex.h"
#include "gostcrypt/crypto/calls.h"
#include "gostcrypt/crypto/checks.h"

using namespace kvr::literals;
using namespace twc;

namespace {

/// Numbers as the standards print them, most significant digit first.
template <std::size_t Size>
struct Example {
    using Number = std::array<std::uint8_t, Size>;
    // A reference, so an Example can be constexpr although the contents of the set aren't known in
    // this file; the address of a static object is enough.
    const gost3410_param_t& set;
    Number secret, x, y, digest, k, r, s;
};

// GOST R 34.10-2012, appendix A
constexpr Example<32> appendix_a1{
    .set = gost3410_param_GostR3410_2001_CryptoPro_TestParamSet,
    .secret = "7a9815e0a1f4dedf4d21c95bf226793db66c3fb84b9a5c24013b644bcb191516"_hex,
    .x = "7f2b49e270db6d90d8595bec458b50c58585ba1d4e9b788f6689dbd8e56fd80b"_hex,
    .y = "26f1b489d6701dd185c8413a977b3cbbaf64d1c593d26627dffb101a87ff77da"_hex,
    .digest = "2dfbc1b372d89a1188c09c52e0eec61fce52032ab1022e8e67ece6672b043ee5"_hex,
    .k = "77105c9b20bcd3122823c8cf6fcc7b956de33814e95b7fe64fed924594dceab3"_hex,
    .r = "41aa28d2f1ab148280cd9ed56feda41974053554a42767b83ad043fd39dc0493"_hex,
    .s = "01456c64ba4642a1653c235a98a60249bcd6d3f746b631df928014f6c5bf9c40"_hex,
};
// The 512-bit counterpart. Like the first example it uses a curve with a = 7, so doublings take
// the general formula.
constexpr Example<64> appendix_a2{
    .set = gost3410_param_tc26_gost_3410_12_512_paramSetTest,
    .secret =
        "0ba6048aadae241ba40936d47756d7c93091a0e8514669700ee7508e508b1020"
        "72e8123b2200a0563322dad2827e2714a2636b7bfd18aadfc62967821fa18dd4"_hex,
    .x = "115dc5bc96760c7b48598d8ab9e740d4c4a85a65be33c1815b5c320c854621dd"
         "5a515856d13314af69bc5b924c8b4ddff75c45415c1d9dd9dd33612cd530efe1"_hex,
    .y = "37c7c90cd40b0f5621dc3ac1b751cfa0e2634fa0503b3d52639f5d7fb72afd61"
         "ea199441d943ffe7f0c70a2759a3cdb84c114e1f9339fdf27f35eca93677beec"_hex,
    .digest =
        "3754f3cfacc9e0615c4f4a7c4d8dab531b09b6f9c170c533a71d147035b0c591"
        "7184ee536593f4414339976c647c5d5a407adedb1d560c4fc6777d2972075b8c"_hex,
    .k = "0359e7f4b1410feacc570456c6801496946312120b39d019d455986e364f3658"
         "86748ed7a44b3e794434006011842286212273a6d14cf70ea3af71bb1ae679f1"_hex,
    .r = "2f86fa60a081091a23dd795e1e3c689ee512a3c82ee0dcc2643c78eea8fcacd3"
         "5492558486b20f1c9ec197c90699850260c93bcbcd9c5c3317e19344e173ae36"_hex,
    .s = "1081b394696ffe8e6585e7a9362d26b6325f56778aadbc081c0bfbe933d52ff5"
         "823ce288e8c4f362526080df7f70ce406a6eeb1f56919cb92a9853bde73e5b4a"_hex,
};
// Computed; OpenSSL and libgcrypt agree.
constexpr Example<32> exchange_a{
    .set = gost3410_param_GostR3410_2001_CryptoPro_XchA_ParamSet,
    .secret = "acd1ce50c9cf1c5d18c4950c79bdae47da78fa9601759c47aa294a21b389f603"_hex,
    .x = "ac262a63fbb0a97cf831fdc0579d508102411f5afc9aa7f488865a768a1867a6"_hex,
    .y = "c1e0186f39028aab8df18b7d473e2569b97db76b9c0c2add4ccbcad4961618e0"_hex,
    .digest = "364b8916d665176b55dbe3c08e9d7acf443caa64d15f7a69535fdcf090722fba"_hex,
    .k = "478870093d1addf1eea91123afc088752926077978a703056d06d265e777100f"_hex,
    .r = "2e0941b59915ea1b428eb191c6b01d333a91b30e663070778243925b82f92a8c"_hex,
    .s = "662ed3e6f965be15245c4f771df53d166f83bc870251528c6817787a28da75ca"_hex,
};
// On this curve and on that of exchange_a, a is p - 3, the case with a formula of its own in
// Curve::twice(). The four examples thus cover both formulas in both sizes; dropping one leaves a
// combination without a signature test.
constexpr Example<64> tc26_b{
    .set = gost3410_param_tc26_gost_3410_12_512_paramSetB,
    .secret =
        "16abb689e24f806c8b87f7730d16ca2618ed984bdd18980fdfd6bc012c261d78"
        "29cd35231a7e60c906693cf1c6823e92b4dd4c3d8b67e9e92b936a4ce21d4395"_hex,
    .x = "64bcd0f68d14b584ca4b641cdf5b16db8a40ac3d07a620e308f6cb2771e4c7b0"
         "651bbdb0e4049c18b528a7a8907ce16be9a05fea9ab7cd9294dbfc73a72307e8"_hex,
    .y = "65a8dac0196ef7ccd0bcd18cde214d563f0c8f3cec969eba01d73beb1a7745e8"
         "c18bc676f9d63abd3716c0e7b3740b04ac27e6767ccb6d8654b4b15f7bcab54a"_hex,
    .digest =
        "7ad071c6c862e8b47d7b36d6f4b9915c8f677259ab3df8b9f21428899b3f1035"
        "1df766554bdeaa2748f49b5daf62ae7c37704531d026991b2d7f1ec1c7c7d837"_hex,
    .k = "2137d648b50fb553268ec401b88898b129fa77c3ca5144dab1e21d1a7ac9c00b"
         "5627de097fd03d6a3d44920bae4597bec2306e04b32fb17883a610fd9988333f"_hex,
    .r = "3f8904e9ee3c089fb91f85b1b372eef79c5dd2462875b9a365214c064d16bffa"
         "2702338455d6025e9aaab3d5c1f0f7fe61ac7cc0fac63fc6f0df50ecf3a189d7"_hex,
    .s = "33a33dee258870e10785d8f8068239fda9322a8d78a4eec89ac958d2456b8c63"
         "d67a1bb102a1a52abe51eb591ef6c0bd4fcd6fe5e75a9943565b5749b3bb98f6"_hex,
};

// R 50.1.113-2016 (RFC 7836, appendix B), on id-tc26-gost-3410-12-512-paramSetA. Byte strings.
constexpr auto ukm = "1d80603c8544c727"_hex;
// 64 bytes, least significant first, the order in which the calls take a secret. Passing it
// through littleEndian() would make it a different key.
constexpr auto alice =
    "c990ecd972fce84ec4db022778f50fcac726f46708384b8d458304962d7147f8"
    "c2db41cef22c90b102f2968404f9b9be6d47c79692d81826b32b8daca43cb667"_hex;
// x in the first 64 bytes and y in the other 64, each least significant byte first.
constexpr auto alice_public =
    "aab0eda4abff21208d18799fb9a8556654ba783070eba10cb9abb253ec56dcf5"
    "d3ccba6192e464e6e5bcb6dea137792f2431f6c897eb1b3c0cc14327b1adc0a7"
    "914613a3074e363aedb204d38d3563971bd8758e878c9db11403721b48002d38"
    "461f92472d40ea92f9958c0ffa4c93756401b97f89fdbe0b5e46e4a4631cdb5a"_hex;
constexpr auto bob =
    "48c859f7b6f11585887cc05ec6ef1390cfea739b1a18c0d4662293ef63b79e3b"
    "8014070b44918590b4b996acfea4edfbbbcccc8c06edd8bf5bda92a51392d0db"_hex;
constexpr auto bob_public =
    "192fe183b9713a077253c72c8735de2ea42a3dbc66ea317838b65fa32523cd5e"
    "fca974eda7c863f4954d1147f1f2b25c395fce1c129175e876d132e94ed5a651"
    "04883b414c9b592ec4dc84826f07d0b6d9006dda176ce48c391e3f97d102e03b"
    "b598bf132a228a45f7201aba08fc524a2d77e43a362ab022ad4028f75bde3b79"_hex;
// Not the beginning of key_512, though both come from the same secrets and the same ukm: the
// requested length changes the whole result, so each length needs its own expected value.
constexpr auto key_256 = "c9a9a77320e2cc559ed72dce6f47e2192ccea95fa648670582c054c0ef36c221"_hex;
constexpr auto key_512 =
    "79f002a96940ce7bde3259a52e015297adaad84597a0d205b50e3e1719f97bfa"
    "7ee1d2661fa9979a5aa235b558a7e6d9f88f982dd63fc35a8ec0dd5e242d3bdf"_hex;

// Takes the array by value and reverses the copy, so the constexpr example stays as printed.
template <std::size_t Size>
std::array<std::uint8_t, Size> littleEndian(std::array<std::uint8_t, Size> number) {
    std::ranges::reverse(number);
    return number;
}

// Owns one context from allocation to the end of the scope.
struct Context {
    sign2012_ctx_t* context = nullptr;

    Context(const gost3410_param_t& set, std::size_t size) {
        must(sign2012_ctx_alloc(&context, size, TWC_MASK_NONE, 2 * size, size));
        __sign2012_ctx_init(context, &set);
    }
    // A copy would hold the same pointer and free it a second time. Deleting it also keeps the
    // compiler from supplying a move.
    Context(const Context&) = delete;
    ~Context() { sign2012_ctx_free(context); }
};

// Size is the length of one number in bytes: 32 for 256 bits and 64 for 512. Keys and signatures
// are twice as long.
template <std::size_t Size>
void check(const Example<Size>& example) {
    std::array<std::uint8_t, 2 * Size> key, expected, signature;
    std::ranges::reverse_copy(example.x, key.begin());
    std::ranges::reverse_copy(example.y, key.begin() + Size);
    // The signature is s followed by r, each most significant byte first, so unlike the key it is
    // copied without reversing. createSignature() gives this layout when TWC_SIGN_BIG_ENDIAN is
    // set.
    std::ranges::copy(example.s, expected.begin());
    std::ranges::copy(example.r, expected.begin() + Size);
    const auto digest = littleEndian(example.digest), k = littleEndian(example.k);

    const Context signer(example.set, Size), verifier(example.set, Size);
    // The temporary array lives until the end of this statement, which is long enough for the
    // call.
    must(sign2012_generate_pair(signer.context, littleEndian(example.secret).data()));
    mustEqual({signer.context->keys->public_key.data, 2 * Size}, key);
    const binstr_t nonce = asString(k), public_key = asString(key);
    // Signing with a random k would give another valid signature each time; only the k of the
    // example leads to the printed r and s.
    must(sign2012_info_load(signer.context, nullptr, nullptr, nullptr, &nonce));
    must(sign2012_sign(signer.context, signature.data(), digest.data()));
    mustEqual(signature, expected);
    must(sign2012_info_load(verifier.context, nullptr, nullptr, &public_key, nullptr));
    // Checks the printed signature and not the computed one, so that verification is tested
    // against the published numbers themselves.
    must(sign2012_verify(verifier.context, expected.data(), digest.data()));
}

void checkAgreement(std::span<const std::uint8_t> secret, std::span<const std::uint8_t> peer,
                    std::span<const std::uint8_t> expected) {
    // Room for the longer of the two keys. Only the first expected.size() bytes are compared, and
    // `expected` may not be longer than 64 bytes.
    std::array<std::uint8_t, 64> key;
    must(sign2012_agree_key(ukm.data(), ukm.size(), secret.data(), peer.data(), expected.size(),
                            &gost3410_param_tc26_gost_3410_12_512_paramSetA, key.data()));
    mustEqual(std::span(key).first(expected.size()), expected);
}

}  // namespace

twcStatus_t twc::sign2012_self_test() {
    return firstFailure([] {
        check(appendix_a1);
        check(appendix_a2);
        check(exchange_a);
        check(tc26_b);
        // Each side combines its own secret with the other's public key, and both must arrive at
        // the same bytes. Testing one direction alone wouldn't show that they agree.
        checkAgreement(alice, bob_public, key_256);
        checkAgreement(bob, alice_public, key_256);
        checkAgreement(alice, bob_public, key_512);
        checkAgreement(bob, alice_public, key_512);
    });
}
