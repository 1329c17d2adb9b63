// The published curves. Numbers are written as in the standards, most significant digit first.
#include <algorithm>

#include "common/hex.h"
#include "gostcrypt/include/twcrypt/sign.h"

namespace {

using namespace kvr::literals;

struct Field {
    std::uint8_t bytes[64]{};  // as the parameter sets hold it
    // Size comes from the length of the literal, so a short a or x needs no leading zeros. The
    // constructor is implicit, which lets a braced literal stand for a Field. A literal of more
    // than 64 bytes would run past the array; since the curves below are constexpr, the compiler
    // rejects that.
    template <std::size_t Size>
    constexpr Field(const std::array<std::uint8_t, Size>& number) {
        // Turns the order round: the least significant byte goes to bytes[0], and what the number
        // doesn't reach stays zero. The two bytes 04 31 give bytes[0] = 0x31, bytes[1] = 0x04 and
        // 62 zeros.
        std::copy(number.rbegin(), number.rend(), bytes);
    }
};

// The input of set(). Designated initializers must follow the order of these members. A Field
// can't be left out, because it has no default constructor, but a forgotten `bits` would silently
// be 0.
struct Curve {
    std::uint32_t bits;
    Field p, a, q, x, y;
    int cofactor = 1;
};

// Runs while compiling and starts from all zeros. The lists below don't give m, as it follows from
// q and the cofactor.
constexpr gost3410_param_t set(const Curve& curve) {
    gost3410_param_t out{};
    out.bits = curve.bits;
    const auto put = [](const Field& from, std::uint8_t* to) { std::copy_n(from.bytes, 64, to); };
    put(curve.p, out.p);
    put(curve.a, out.a);
    put(curve.q, out.q);
    put(curve.x, out.x);
    put(curve.y, out.y);
    // m = q * cofactor, byte by byte from the least significant end. For tc26_256_a, q starts with
    // 0x67, 0x0c: 0x67 * 4 = 0x19c stores 0x9c and carries 1, then 0x0c * 4 + 1 = 0x31. Its top
    // byte 0x40 gives 0x100, so m[31] is 0 and m[32] is 1: m can be longer than `bits`. That is
    // why the loop covers all 64 bytes. With a cofactor of 1, m equals q.
    for (int i = 0, carry = 0; i < 64; ++i) {
        carry += out.q[i] * curve.cofactor;
        out.m[i] = static_cast<std::uint8_t>(carry);
        carry >>= 8;
    }
    return out;
}

// GOST R 34.10-2012, appendix A.1
constexpr auto test_256 = set({
    .bits = 256,
    .p = {"8000000000000000000000000000000000000000000000000000000000000431"_hex},
    .a = {"07"_hex},
    .q = {"8000000000000000000000000000000150fe8a1892976154c59cfc193accf5b3"_hex},
    .x = {"02"_hex},
    .y = {"08e2a8a0e65147d4bd6316030e16d19c85c97f0a9ca267122b96abbcea7e8fc8"_hex},
});
// RFC 4357, section 11.4
constexpr auto crypto_pro_a = set({
    .bits = 256,
    .p = {"fffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffd97"_hex},
    .a = {"fffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffd94"_hex},
    .q = {"ffffffffffffffffffffffffffffffff6c611070995ad10045841b09b761b893"_hex},
    .x = {"01"_hex},
    .y = {"8d91e471e0989cda27df505a453f2b7635294f2ddf23e3b122acc99c9e9f1e14"_hex},
});
// Here a is p - 3 (0xc99 - 0xc96 = 3), which lets Curve::twice() take its shorter formula. A wrong
// digit in a would still compile.
constexpr auto crypto_pro_b = set({
    .bits = 256,
    .p = {"8000000000000000000000000000000000000000000000000000000000000c99"_hex},
    .a = {"8000000000000000000000000000000000000000000000000000000000000c96"_hex},
    .q = {"800000000000000000000000000000015f700cfff1a624e5e497161bcc8a198f"_hex},
    .x = {"01"_hex},
    .y = {"3fa8124359f96680b83d1c3eb2c070e5c545c9858d03ecfb744bf8d717717efc"_hex},
});
// The base point has x = 0. It isn't taken for the neutral point (0, 0), because y isn't zero; a
// test for neutral points must therefore look at both coordinates.
constexpr auto crypto_pro_c = set({
    .bits = 256,
    .p = {"9b9f605f5a858107ab1ec85e6b41c8aacf846e86789051d37998f7b9022d759b"_hex},
    .a = {"9b9f605f5a858107ab1ec85e6b41c8aacf846e86789051d37998f7b9022d7598"_hex},
    .q = {"9b9f605f5a858107ab1ec85e6b41c8aa582ca3511eddfb74f02f3a6598980bb9"_hex},
    .x = {"00"_hex},
    .y = {"41ece55743711a8c3cbf3783cd08c0ee4d4dc440d4641a8f366e550dfdb3bb67"_hex},
});
// RFC 7836, appendix A.2
constexpr auto tc26_256_a = set({
    .bits = 256,
    .p = {"fffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffd97"_hex},
    .a = {"c2173f1513981673af4892c23035a27ce25e2013bf95aa33b22c656f277e7335"_hex},
    .q = {"400000000000000000000000000000000fd8cddfc87b6635c115af556c360c67"_hex},
    .x = {"91e38443a5e82c0d880923425712b2bb658b9196932e02c78b2582fe742daa28"_hex},
    .y = {"32879423ab1a0375895786c4bb46e9565fde0b5344766740af268adb32322e5c"_hex},
    .cofactor = 4,
});
// GOST R 34.10-2012, appendix A.2
constexpr auto test_512 = set({
    .bits = 512,
    .p = {"4531acd1fe0023c7550d267b6b2fee80922b14b2ffb90f04d4eb7c09b5d2d15d"
          "f1d852741af4704a0458047e80e4546d35b8336fac224dd81664bbf528be6373"_hex},
    .a = {"07"_hex},
    .q = {"4531acd1fe0023c7550d267b6b2fee80922b14b2ffb90f04d4eb7c09b5d2d15d"
          "a82f2d7ecb1dbac719905c5eecc423f1d86e25edbe23c595d644aaf187e6e6df"_hex},
    .x = {"24d19cc64572ee30f396bf6ebbfd7a6c5213b3b3d7057cc825f91093a68cd762"
          "fd60611262cd838dc6b60aa7eee804e28bc849977fac33b4b530f1b120248a9a"_hex},
    .y = {"2bb312a43bd2ce6e0d020613c857acddcfbf061e91e5f2c3f32447c259f39b2c"
          "83ab156d77f1496bf7eb3351e1ee4e43dc1a18b91b24640b6dbb92cb1add371e"_hex},
});
// RFC 7836, appendix A
constexpr auto tc26_512_a = set({
    .bits = 512,
    .p = {"ffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffff"
          "fffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffdc7"_hex},
    .a = {"ffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffff"
          "fffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffdc4"_hex},
    .q = {"ffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffff"
          "27e69532f48d89116ff22b8d4e0560609b4b38abfad2b85dcacdb1411f10b275"_hex},
    .x = {"03"_hex},
    .y = {"7503cfe87a836ae3a61b8816e25450e6ce5e1c93acf1abc1778064fdcbefa921"
          "df1626be4fd036e93d75e6a50e3a41e98028fe5fc235f5b889a589cb5215f2a4"_hex},
});
// q is above p here: p is 2^511 + 0x6f, while q also has bit 256 set. An x coordinate below p is
// then already below q.
constexpr auto tc26_512_b = set({
    .bits = 512,
    .p = {"8000000000000000000000000000000000000000000000000000000000000000"
          "000000000000000000000000000000000000000000000000000000000000006f"_hex},
    .a = {"8000000000000000000000000000000000000000000000000000000000000000"
          "000000000000000000000000000000000000000000000000000000000000006c"_hex},
    .q = {"8000000000000000000000000000000000000000000000000000000000000001"
          "49a1ec142565a545acfdb77bd9d40cfa8b996712101bea0ec6346c54374f25bd"_hex},
    .x = {"02"_hex},
    .y = {"1a8f7eda389b094c2c071e3647a8940f3c123b697578c213be6dd9e6c8ec7335"
          "dcb228fd1edf4a39152cbcaaf8c0398828041055f94ceeec7e21340780fe41bd"_hex},
});
// q has only 510 bits, and four times q still fits in 64 bytes: the top byte is 0x3f * 4 + 3 =
// 0xff, with no carry left over. A larger cofactor would lose its carry in set().
constexpr auto tc26_512_c = set({
    .bits = 512,
    .p = {"ffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffff"
          "fffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffdc7"_hex},
    .a = {"dc9203e514a721875485a529d2c722fb187bc8980eb866644de41c68e1430645"
          "46e861c0e2c9edd92ade71f46fcf50ff2ad97f951fda9f2a2eb6546f39689bd3"_hex},
    .q = {"3fffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffff"
          "c98cdba46506ab004c33a9ff5147502cc8eda9e7a769a12694623cef47f023ed"_hex},
    .x = {"e2e31edfc23de7bdebe241ce593ef5de2295b7a9cbaef021d385f7074cea043a"
          "a27272a7ae602bf2a7b9033db9ed3610c6fb85487eae97aac5bc7928c1950148"_hex},
    .y = {"f5ce40d95b5eb899abbccff5911cb8577939804d6527378b8c108c3d2090ff9b"
          "e18e2d33e3021ed2ef32d85822423b6304f726aa854bae07d0396e9a9addc40f"_hex},
    .cofactor = 4,
});

}  // namespace

// A const at namespace scope is visible to other files only if it was declared extern before, so
// these definitions depend on the declarations from the included header. Each one is an object of
// its own, even where two hold the same numbers, so equal curves can't be recognised by their
// addresses.
const gost3410_param_t gost3410_param_GostR3410_2001_CryptoPro_TestParamSet = test_256;
const gost3410_param_t gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet = crypto_pro_a;
const gost3410_param_t gost3410_param_GostR3410_2001_CryptoPro_B_ParamSet = crypto_pro_b;
const gost3410_param_t gost3410_param_GostR3410_2001_CryptoPro_C_ParamSet = crypto_pro_c;
const gost3410_param_t gost3410_param_GostR3410_2001_CryptoPro_XchA_ParamSet = crypto_pro_a;
// The exchange sets don't follow the letters: XchA has the numbers of set A, but XchB has those of
// set C.
const gost3410_param_t gost3410_param_GostR3410_2001_CryptoPro_XchB_ParamSet = crypto_pro_c;
const gost3410_param_t gost3410_param_tc26_gost_3410_12_256_paramSetA = tc26_256_a;
// From here the letters are shifted by one against the CryptoPro sets: B, C and D of this family
// are A, B and C of that one, since its own A is a separate curve with cofactor 4.
const gost3410_param_t gost3410_param_tc26_gost_3410_12_256_paramSetB = crypto_pro_a;
const gost3410_param_t gost3410_param_tc26_gost_3410_12_256_paramSetC = crypto_pro_b;
const gost3410_param_t gost3410_param_tc26_gost_3410_12_256_paramSetD = crypto_pro_c;
const gost3410_param_t gost3410_param_tc26_gost_3410_12_512_paramSetTest = test_512;
const gost3410_param_t gost3410_param_tc26_gost_3410_12_512_paramSetA = tc26_512_a;
const gost3410_param_t gost3410_param_tc26_gost_3410_12_512_paramSetB = tc26_512_b;
const gost3410_param_t gost3410_param_tc26_gost_3410_12_512_paramSetC = tc26_512_c;
