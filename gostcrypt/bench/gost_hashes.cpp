/*
 * Measures the hashes GOST R 34.11-2012 and GOST R 34.11-94, and PBKDF2 over them, against the
 * GOST engine and libgcrypt. Factories return calls that hash one buffer of zeros or derive one
 * key; the lambda at the end sets the calls of the three libraries side by side in rows.
 */
#include <gcrypt.h>
#include <openssl/evp.h>
#include <openssl/objects.h>

#include "gostcrypt/include/twcrypt.h"
#include "testbed/peers/peers.h"

namespace {

using bench::must;
using bench::Row;
using Call = std::function<void()>;
using Buffer = std::vector<std::uint8_t>;

Call engineDigest(const char* name, std::size_t size) {
    const EVP_MD* const digest = ENGINE_get_digest(bench::gostEngine(), OBJ_sn2nid(name));
    must(digest);
    return [digest, data = Buffer(size)] {
        // Room for the longest digest, 512 bits; a shorter one fills just the front.
        std::uint8_t out[64];
        must(EVP_Digest(data.data(), data.size(), out, nullptr, digest, bench::gostEngine()));
    };
}

Call gcryptDigest(int algorithm, std::size_t size) {
    return [algorithm, data = Buffer(size)] {
        std::uint8_t out[64];
        // Returns nothing, so there is no result to check.
        gcry_md_hash_buffer(algorithm, out, data.data(), data.size());
    };
}

Call streebog(std::uint32_t bits, std::size_t size) {
    return [bits, data = Buffer(size)] {
        std::uint8_t out[64];
        // Lives on the stack and is set up for each message, so the measured time includes start
        // and finish.
        twcGostHash2012Ctx_t context;
        must(!twcGostHash2012Init(&context, bits) &&
             !twcGostHash2012Update(&context, data.data(), data.size()) &&
             !twcGostHash2012Finalize(&context, out));
    };
}

Call hash94(std::size_t size) {
    return [data = Buffer(size)] {
        std::uint8_t out[32];
        twcGostHash94Ctx_t context;
        must(!twcGostHash94Init(&context, 0, nullptr) &&
             !twcGostHash94Update(&context, data.data(), data.size()) &&
             !twcGostHash94Finalize(&context, out));
    };
}

// Arrays, not pointers, so that sizeof gives the length: 14 for the password with its closing
// zero, hence 13 bytes after the subtraction below.
constexpr char password[] = "correct horse", salt[] = "saltsalt";
constexpr int iterations = 2000;

Call pbkdf2(std::uint32_t prf) {
    return [prf] {
        std::uint8_t bytes[32];
        // The key structure wraps the local buffer and its length, 32 bytes, which is also what
        // the peers derive.
        genkey_t key{{sizeof bytes, bytes}, {}, {}, TWC_MASK_NONE};
        binstr_t secret, seasoning;
        __binstr_init(&secret, password, sizeof password - 1);
        __binstr_init(&seasoning, salt, sizeof salt - 1);
        // Starts with zeros in the fields that are not set below.
        twcPKCS5Request_t request{};
        request.kdf = TWC_PBKDF2;
        request.prf = prf;
        request.iterations = iterations;
        request.password = &secret;
        request.salt = &seasoning;
        must(!twcPKCS5DeriveKey(&request, &key));
    };
}

Call enginePbkdf2(const char* name) {
    const EVP_MD* const digest = ENGINE_get_digest(bench::gostEngine(), OBJ_sn2nid(name));
    return [digest] {
        std::uint8_t key[32];
        // 32 bytes are half an output block of the 512-bit hash and exactly one of the 256-bit
        // hash, so the 2000 iterations run once in either case.
        must(PKCS5_PBKDF2_HMAC(password, sizeof password - 1,
                               reinterpret_cast<const std::uint8_t*>(salt), sizeof salt - 1,
                               iterations, digest, sizeof key, key));
    };
}

Call gcryptPbkdf2(int algorithm) {
    return [algorithm] {
        std::uint8_t key[32];
        must(!gcry_kdf_derive(password, sizeof password - 1, GCRY_KDF_PBKDF2, algorithm, salt,
                              sizeof salt - 1, iterations, sizeof key, key));
    };
}

const bench::Rows rows([] {
    std::vector<Row> list;
    for (const std::size_t size : bench::sizes)
        list.push_back({"GOST R 34.11-2012, 512 bits", size, streebog(512, size),
                        engineDigest("md_gost12_512", size),
                        gcryptDigest(GCRY_MD_STRIBOG512, size)});
    for (const std::size_t size : bench::sizes)
        list.push_back({"GOST R 34.11-94", size, hash94(size), engineDigest("md_gost94", size),
                        gcryptDigest(GCRY_MD_GOSTR3411_CP, size)});
    // Size 0 makes the table show microseconds for a whole derivation, not a throughput.
    list.push_back({"PBKDF2, GOST R 34.11-2012, 2000 x", 0, pbkdf2(TWC_HMAC_2012_512),
                    enginePbkdf2("md_gost12_512"), gcryptPbkdf2(GCRY_MD_STRIBOG512)});
    list.push_back({"PBKDF2, GOST R 34.11-94, 2000 x", 0, pbkdf2(TWC_HMAC_94),
                    enginePbkdf2("md_gost94"), gcryptPbkdf2(GCRY_MD_GOSTR3411_CP)});
    return list;
});

}  // namespace
