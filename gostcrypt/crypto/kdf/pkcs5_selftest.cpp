/*
 * Checks PBKDF2 over both hashes against known keys, through the same request structure that
 * callers use. `checkAll` lists the cases; for each, `check` builds a request, derives a key as
 * long as the expected one and compares the two.
 */
#include <string_view>

#include "common/hex.h"
#include "gostcrypt/crypto/checks.h"
#include "gostcrypt/include/twcrypt/pkcs5.h"
#include "gostcrypt/lib/selftest.h"

using namespace kvr::literals;
using namespace std::string_view_literals;
using namespace twc;

namespace {

// Points into the text and copies nothing, so the text must outlive the result. The cast only fits
// the field's type: password and salt are just read.
binstr_t view(std::string_view text) {
    return {text.size(), reinterpret_cast<std::uint8_t*>(const_cast<char*>(text.data()))};
}

// Views carry their length, so zero bytes count: `pass\0word` has 9 bytes, not 4.
struct Input {
    std::string_view password, salt;
    std::uint64_t iterations;
};

// The inputs of RFC 6070, whose longest case is left out.
constexpr Input once{"password", "salt", 1}, twice{"password", "salt", 2},
    often{"password", "salt", 4096},
    longer{"passwordPASSWORDpassword", "saltSALTsaltSALTsaltSALTsaltSALTsalt", 4096},
    zeros{"pass\0word"sv, "sa\0lt"sv, 4096};

void check(std::uint32_t prf, const Input& input, Bytes expected) {
    // Room for the longest expected key, 100 bytes; a longer case needs a larger buffer.
    std::uint8_t bytes[100];
    genkey_t key{{expected.size(), bytes}, {}, {}, TWC_MASK_NONE};
    const binstr_t password = view(input.password), salt = view(input.salt);
    twcPKCS5Request_t request{};
    request.kdf = TWC_PBKDF2;
    request.prf = prf;
    request.iterations = input.iterations;
    request.password = &password;
    request.salt = &salt;
    // The checked call would refuse each of these inputs: four salts are shorter than 8 bytes, and
    // that of `longer` has 36, above the limit of 32.
    must(twcPKCS5DeriveKeyNoCheck(&request, &key));
    mustEqual(Bytes(bytes).first(expected.size()), expected);
}

void checkAll() {
    // Computed with libgcrypt.
    check(TWC_HMAC_94, once,
          "7314e7c04fb2e662c543674253f68bd0b73445d07f241bed872882da21662d58"_hex);
    check(TWC_HMAC_94, twice,
          "990dfa2bd965639ba48b07b792775df79f2db34fef25f274378872fed7ed1bb3"_hex);
    check(TWC_HMAC_94, often,
          "1f1829a94bdff5be10d0aeb36af498e7a97467f3b31116a5a7c1afff9deadafe"_hex);
    // 40 bytes need a second 32-byte digest, of which 8 bytes are used.
    check(TWC_HMAC_94, longer,
          "788358c69cb2dbe251a7bb17d5f4241f265a792a35becde8d56f326b49c85047b7638acb4764b1fd"_hex);
    check(TWC_HMAC_94, zeros, "43e06c5590b08c0225242373127edf9c8e9c3291"_hex);
    // R 50.1.111-2016, also in RFC 9337.
    check(TWC_HMAC_2012_512, once,
          "64770af7f748c3b1c9ac831dbcfd85c26111b30a8a657ddc3056b80ca73e040d"
          "2854fd36811f6d825cc4ab66ec0a68a490a9e5cf5156b3a2b7eecddbf9a16b47"_hex);
    check(TWC_HMAC_2012_512, twice,
          "5a585bafdfbb6e8830d6d68aa3b43ac00d2e4aebce01c9b31c2caed56f0236d4"
          "d34b2b8fbd2c4e89d54d46f50e47d45bbac301571743119e8d3c42ba66d348de"_hex);
    check(TWC_HMAC_2012_512, often,
          "e52deb9a2d2aaff4e2ac9d47a41f34c20376591c67807f0477e32549dc341bc7"
          "867c09841b6d58e29d0347c996301d55df0d34e47cf68f4e3c2cdaf1d9ab86c3"_hex);
    // 100 bytes are one digest of 64 and 36 bytes of the next.
    check(TWC_HMAC_2012_512, longer,
          "b2d8f1245fc4d29274802057e4b54e0a0753aa22fc53760b301cf008679e58fe"
          "4bee9addcae99ba2b0b20f431a9c5e50f395c89387d0945aedeca6eb4015dfc2"
          "bd2421ee9bb71183ba882ceebfef259f33f9e27dc6178cb89dc37428cf9cc52a"
          "2baa2d3a"_hex);
    check(TWC_HMAC_2012_512, zeros,
          "50df062885b69801a3c10248eb0a27ab6e522ffeb20c991c660f001475d73a4e"
          "167f782c18e97e92976d9c1d970831ea78ccb879f67068cdac1910740844e830"_hex);
}

}  // namespace

twcStatus_t twc::pbkdf2_self_test() {
    return firstFailure(checkAll);
}
