/*
 * Checks how GOST public keys are read from and written to X.509 structures, and how they sign and
 * verify, with the openssl tool as the counterpart. Object decodes DER and finds a part by its
 * type, and parse() turns that part into a validated key info. The KeyInfo tests run on
 * certificates that testbed provides for four key sets. The later tests need no certificates: one
 * controls the random generator to predict a signature, the other builds keys from a table of
 * algorithm parameters.
 */
#include "gostcrypt/pkix/keyinfo.h"

#include <fstream>
#include <regex>

#include "gostcrypt/lib/wide.h"
#include "gostcrypt/libasn/types/types.h"
#include "testbed/certificates/openssl.h"
#include "testbed/der.h"

using namespace vectors;
using namespace der;

namespace {

// Owns the decoded tree and frees it in the destructor, so it can't be copied. Input that doesn't
// decode throws, which ends the test early.
class Object {
public:
    Object(const twcASNType_t& type, const Bytes& der) {
        const binstr_t input = view(der);
        if (twcASNObjectDecodeBinary(&object_, &type, &input))
            throw std::runtime_error("does not decode");
    }
    Object(const Object&) = delete;
    ~Object() { twcASNObjectFree(&object_); }

    /// The first value of the type.
    twc::Members find(const twcASNType_t& type) const {
        // Types are compared by address. The wanted type has to occur in the object, because
        // nothing else ends the search.
        std::uint64_t i = 0;
        while (twcpASNObjectValue(&object_, i)->type != &type) ++i;
        return twc::Members(object_, i);
    }

private:
    twcASNObject_t object_{};
};

/// Reads the key, which has to be a GOST key.
twcStatus_t parse(const Object& object, twcGost3410KeyInfo_t& info) {
    // Parsing collects the identifiers and the public key; validation derives the curve and
    // S-boxes from them and checks the key length. A parse error is returned at once, without
    // validation.
    const auto status = twcpPKIXGost3410ParseSubjectPublicKeyInfo(
        object.find(twcASNTypeX509SubjectPublicKeyInfo), &info);
    return status ? status : twcpPKIXGost3410SubjectPublicKeyInfoValidate(&info);
}

// name selects the certificate folder and also names the test, digest is the option for openssl,
// and the rest is what parsing should find. The curve is a reference because tests compare its
// address.
struct KeySet {
    const char *name, *digest;
    std::uint32_t algorithm;
    const gost3410_param_t& curve;
    std::uint32_t hash_sbox, cipher_sbox;
};

class KeyInfo : public testing::TestWithParam<KeySet> {
protected:
    // Has to be declared before certificate, whose initializer reads from this folder; members are
    // initialized in order of declaration.
    std::filesystem::path folder = testbed::certificates(GetParam().name);
    Object certificate{twcASNTypeX509Certificate, testbed::read(folder / "root.cer")};
};

TEST_P(KeyInfo, ReadsKeysOfTheEngineAndChecksItsSignatures) {
    const auto& expected = GetParam();
    twcGost3410KeyInfo_t info;
    ASSERT_EQ(parse(certificate, info), TWC_STATUS_OK);
    EXPECT_EQ(twcpPKIXGost3410AlgorithmId(info.algorithm), expected.algorithm);
    // Compares addresses: the info has to point to the library's own parameter set.
    EXPECT_EQ(info.curve, &expected.curve);
    EXPECT_EQ(info.hashSbox, expected.hash_sbox);
    EXPECT_EQ(info.cipherSbox, expected.cipher_sbox);

    // The signature covers the complete encoding of the TBSCertificate, tag and length included.
    // The signature value is two members further on, behind the signature algorithm.
    twc::Members field = certificate.find(twcASNTypeX509TBSCertificate);
    const binstr_t data = field.take().encoding();
    field.next();
    binstr_t signature = field->content;
    // A root certificate is signed with its own key, so the key just read serves as the issuer's.
    // The other fields stay zero.
    twcX509Cert_st issuer{};
    issuer.keyInfo = info;
    const auto verify = [&] {
        return twcpPKIXGost3410CertSignVerifier(&issuer, &data, &signature);
    };
    EXPECT_EQ(verify(), TWC_STATUS_OK);
    // A short signature and a wrong one give different errors. The length is restored before the
    // bit flips, so that the second check fails for its value alone.
    --signature.length;
    EXPECT_EQ(verify(), TWC_STATUS_LENGTH_MISMATCH);
    ++signature.length;
    signature.data[0] ^= 1;
    EXPECT_EQ(verify(), TWC_STATUS_FAILED);
}

TEST_P(KeyInfo, WritesKeysAndSignaturesThatTheEngineAccepts) {
    twcGost3410KeyInfo_t info, again;
    ASSERT_EQ(parse(certificate, info), TWC_STATUS_OK);
    // The encoded key serves twice: it is parsed again here and compared with the original, and
    // later openssl verifies with it.
    const Bytes der = twcpX509SubjectPKInfoEncode(info);
    const Object object(twcASNTypeX509SubjectPublicKeyInfo, der);
    ASSERT_EQ(parse(object, again), TWC_STATUS_OK);
    EXPECT_EQ(again.publicKeyParamSet, info.publicKeyParamSet);
    EXPECT_EQ(again.digestParamSet, info.digestParamSet);
    EXPECT_EQ(again.encryptionParamSet, info.encryptionParamSet);
    EXPECT_TRUE(binstr_equals(&again.publicKey, &info.publicKey));

    const std::string text =
        testbed::run("openssl pkey -noout -text -in " + (folder / "root.key").string());
    std::smatch digits;
    ASSERT_TRUE(std::regex_search(text, digits, std::regex("Private key: ([0-9A-F]+)")));
    const std::size_t size = info.curve->bits / 8;
    std::string number = digits[1];
    // The printed number may lack leading zeros. A 256-bit key needs 64 digits, so one printed
    // with 62 gets two zeros in front.
    number.insert(0, 2 * size - number.size(), '0');
    Key secret(bytes("0x" + number), TWC_MASK_XOR, Bytes(size, 0x5C));

    const Bytes message{'m', 'e', 's', 's', 'a', 'g', 'e'};
    const binstr_t data = view(message);
    // A signature consists of two numbers, each as long as the private key.
    Bytes signature(2 * size), second(2 * size);
    binstr_t out = view(signature), second_out = view(second);
    ASSERT_EQ(twcpPKIXGost3410CreateSignature(&info, secret, &data, &out), TWC_STATUS_OK);
    testbed::TemporaryFolder files;
    // The stream is a temporary, which closes at the end of the statement, so the file is complete
    // before openssl reads it.
    const auto write = [&](const char* name, const Bytes& content) {
        std::ofstream(files.path() / name, std::ios::binary)
            .write(reinterpret_cast<const char*>(content.data()),
                   static_cast<std::streamsize>(content.size()));
    };
    write("key", der);
    write("message", message);
    write("signature", signature);
    // Runs inside the temporary folder so that bare file names suffice. The comparison takes in
    // the whole output, so any extra message fails the test too.
    EXPECT_EQ(
        testbed::run("cd " + files.path().string() + " && openssl dgst -" + GetParam().digest +
                     " -keyform DER -verify key -signature signature message"),
        "Verified OK\n");

    // Nobody has seeded the generator here, and k must be another one all the same.
    ASSERT_EQ(twcpPKIXGost3410CreateSignature(&info, secret, &data, &second_out), TWC_STATUS_OK);
    // Key and message are the same, so only a different k can make the signatures differ. Two
    // messages signed with one k would give away the private key.
    EXPECT_NE(signature, second);

    // An empty string makes the function allocate the signature; the caller then owns it and frees
    // it with binstr_free.
    binstr_t allocated{};
    ASSERT_EQ(twcpPKIXGost3410CreateSignature(&info, secret, &data, &allocated), TWC_STATUS_OK);
    EXPECT_EQ(twcpPKIXGost3410VerifySignature(&info, &info.publicKey, &data, &allocated),
              TWC_STATUS_OK);
    binstr_free(&allocated);
    // out still points into signature, now one byte short. The refused call must not write even
    // part of a signature.
    --out.length;
    const Bytes before = signature;
    EXPECT_EQ(twcpPKIXGost3410CreateSignature(&info, secret, &data, &out), TWC_STATUS_OVERFLOW);
    EXPECT_EQ(signature, before);
}

// The 2012 sets expect no hash S-box, because only the older GOST R 34.11-94 hash takes one as a
// parameter.
INSTANTIATE_TEST_SUITE_P(
    Sets, KeyInfo,
    testing::Values(KeySet{"2001", "md_gost94", TWC_KEY_GOSTR3410_2001,
                           gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet,
                           TWC_SBOX_GOSTR3411_94_CRYPTOPRO, TWC_SBOX_CRYPTOPRO_A},
                    KeySet{"2012-256", "md_gost12_256", TWC_KEY_GOSTR3410_2012_256,
                           gost3410_param_GostR3410_2001_CryptoPro_XchA_ParamSet, 0,
                           TWC_SBOX_TC26_Z},
                    KeySet{"2012-256-b", "md_gost12_256", TWC_KEY_GOSTR3410_2012_256,
                           gost3410_param_tc26_gost_3410_12_256_paramSetB, 0, TWC_SBOX_TC26_Z},
                    KeySet{"2012-512", "md_gost12_512", TWC_KEY_GOSTR3410_2012_512,
                           gost3410_param_tc26_gost_3410_12_512_paramSetA, 0, TWC_SBOX_TC26_Z}),
    [](const auto& info) {
        // GoogleTest allows only letters, digits and underscores in these names, so "2012-256-b"
        // becomes "2012256b".
        std::string name = info.param.name;
        std::erase(name, '-');
        return name;
    });

// On this curve two of five draws are too large for k.
TEST(Signatures, TakeTheFirstKBelowTheOrder) {
    // Looks for a seed whose first draw is no valid k, signs with the first later draw that is,
    // and expects CreateSignature to arrive at the same signature from the same seed.
    const gost3410_param_t& curve = gost3410_param_GostR3410_2001_CryptoPro_C_ParamSet;
    twcGost3410KeyInfo_t info{};
    info.algorithm = &twcASNOidid_GostR3410_2001;
    info.publicKeyParamSet = &twcASNOidid_GostR3410_2001_CryptoPro_C_ParamSet;
    info.digestParamSet = &twcASNOidid_GostR3411_94_CryptoProParamSet;
    // Validation looks at the length of the public key; its bytes aren't needed for signing and
    // stay unset.
    info.publicKey.length = 64;
    ASSERT_EQ(twcpPKIXGost3410SubjectPublicKeyInfoValidate(&info), TWC_STATUS_OK);

    random_seed_t seed{};
    Bytes k(32);
    // Draws the next 32 bytes into k and tells whether they are below the order q; cmp256 returns
    // 0 for less.
    const auto draw = [&k] {
        EXPECT_EQ(random_generate(nullptr, k.data(), k.size(), nullptr, nullptr), TWC_STATUS_OK);
        return twc::wide.cmp256(k.data(), curve.q) == 0;
    };
    // Tries the seeds 1, 2 and so on until the first draw is too large, so that the signing below
    // has to reject at least one.
    do {
        ++seed.key[0];
        ASSERT_EQ(random_set_custom_seed(nullptr, &seed, nullptr), TWC_STATUS_OK);
    } while (draw());
    // Goes on with the same generator until a draw fits. k then holds the value that the signature
    // has to use.
    while (!draw()) {
    }

    const Bytes message{1, 2, 3};
    const binstr_t data = view(message);
    Bytes digest(32), expected(64), signature(64);
    twcGostHash94Ctx_t hash;
    twcGostHash94Init(&hash, TWC_SBOX_GOSTR3411_94_CRYPTOPRO, nullptr);
    twcGostHash94Update(&hash, message.data(), message.size());
    twcGostHash94Finalize(&hash, digest.data());
    Key secret(Bytes(32, 5));
    // Copies the structure but not the key bytes, so both share the storage that secret owns, and
    // the pair must not be freed.
    genkey_pair_t keys{*secret.operator->(), {}};
    // The context receives k ready made, so this signature doesn't depend on the generator.
    sign2012_ctx_t context{&curve, &keys, view(k), TWC_SIGN_BIG_ENDIAN};
    ASSERT_EQ(sign2012_sign(&context, expected.data(), digest.data()), TWC_STATUS_OK);

    // Takes the generator back to its start, so that CreateSignature meets the same draws,
    // beginning with the one that is too large.
    ASSERT_EQ(random_set_custom_seed(nullptr, &seed, nullptr), TWC_STATUS_OK);
    binstr_t out = view(signature);
    EXPECT_EQ(twcpPKIXGost3410CreateSignature(&info, secret, &data, &out), TWC_STATUS_OK);
    EXPECT_EQ(signature, expected);
    // Drops the generator with the known seed, so that it doesn't carry over into other tests.
    random_cleanup(nullptr);
}

/// A SubjectPublicKeyInfo with the given encoding of its parameters.
Bytes keyWith(const twcASNOid_t& algorithm, const Bytes& parameters, std::size_t key_size) {
    // The key is a BIT STRING, whose first byte 0 says that no bits are unused, around an OCTET
    // STRING. Empty parameters leave the member out altogether, unlike an encoded NULL. The key
    // bytes are a filler, because the cases depend on their number alone.
    return sequence(sequence(twc::part(algorithm), parameters),
                    element(0x03, Bytes{0}, element(0x04, Bytes(key_size, 7))));
}

TEST(KeyParameters, DecideWhatTheKeyIsFor) {
    // These are complete encodings, so sequence() can line them up as members of the parameters.
    const Bytes exchange_a = bytes("06072a850302022400"), tc26_a = bytes("06092a8503070102010201");
    const Bytes hash_256 = bytes("06082a85030701010202"), hash_94 = bytes("06072a850302021e01");
    const Bytes unknown = bytes("06022a03"), cipher_c = bytes("06072a850302021f03");
    // Without a cipher the 2012 keys get TC26_Z. NULL parameters give a 2001 key its defaults, and
    // the system's own algorithm ends with the same values although its parameters name others. A
    // 2012 key may leave out the hash, while a 2001 key may not. An unknown identifier is a bad
    // argument and a known one in the wrong place mostly a bad format, but a curve in place of the
    // hash gives the same status as a missing hash. Failing cases leave the expected curve and
    // S-boxes at their defaults, which aren't compared.
    const struct {
        const char* name;
        const twcASNOid_t& algorithm;
        Bytes parameters;
        std::size_t key_size;
        twcStatus_t status;
        const gost3410_param_t* curve = nullptr;
        std::uint32_t hash_sbox = 0, cipher_sbox = 0;
    } cases[] = {
        {"no cipher", twcASNOidid_tc26_gost3410_12_256, sequence(exchange_a, hash_256), 64,
         TWC_STATUS_OK, &gost3410_param_GostR3410_2001_CryptoPro_XchA_ParamSet, 0, TWC_SBOX_TC26_Z},
        {"all three", twcASNOidid_GostR3410_2001, sequence(exchange_a, hash_94, cipher_c), 64,
         TWC_STATUS_OK, &gost3410_param_GostR3410_2001_CryptoPro_XchA_ParamSet,
         TWC_SBOX_GOSTR3411_94_CRYPTOPRO, TWC_SBOX_CRYPTOPRO_C},
        {"NULL", twcASNOidid_GostR3410_2001, bytes("0500"), 64, TWC_STATUS_OK,
         &gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet, TWC_SBOX_GOSTR3411_94_CRYPTOPRO,
         TWC_SBOX_CRYPTOPRO_A},
        {"the system's own", twcASNOidid_twcsp_gost3410_2012_key, sequence(tc26_a, hash_256), 64,
         TWC_STATUS_OK, &gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet,
         TWC_SBOX_GOSTR3411_94_CRYPTOPRO, TWC_SBOX_CRYPTOPRO_A},
        {"no hash", twcASNOidid_tc26_gost3410_12_512, sequence(tc26_a), 128, TWC_STATUS_OK,
         &gost3410_param_tc26_gost_3410_12_512_paramSetA, 0, TWC_SBOX_TC26_Z},
        {"no hash in an older key", twcASNOidid_GostR3410_2001, sequence(exchange_a), 64,
         TWC_STATUS_SHORT_INPUT},
        {"an unknown hash", twcASNOidid_tc26_gost3410_12_512, sequence(tc26_a, unknown), 128,
         TWC_STATUS_BAD_ARGUMENT},
        {"no parameters", twcASNOidid_GostR3410_2001, {}, 64, TWC_STATUS_SHORT_INPUT},
        {"key too long", twcASNOidid_GostR3410_2001, bytes("0500"), 128,
         TWC_STATUS_LENGTH_MISMATCH},
        {"unknown curve", twcASNOidid_GostR3410_2001, sequence(unknown, hash_94), 64,
         TWC_STATUS_BAD_ARGUMENT},
        {"a hash as curve", twcASNOidid_GostR3410_2001, sequence(hash_94, hash_94), 64,
         TWC_STATUS_BAD_FORMAT},
        {"a curve as hash", twcASNOidid_GostR3410_2001, sequence(exchange_a, exchange_a), 64,
         TWC_STATUS_SHORT_INPUT},
        {"a hash as cipher", twcASNOidid_GostR3410_2001, sequence(exchange_a, hash_94, hash_94), 64,
         TWC_STATUS_BAD_FORMAT},
        {"no GOST key", twcASNOidsha256WithRSAEncryption, bytes("0500"), 64, TWC_STATUS_BAD_FORMAT},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        const Object object(twcASNTypeX509SubjectPublicKeyInfo,
                            keyWith(test.algorithm, test.parameters, test.key_size));
        twcGost3410KeyInfo_t info;
        EXPECT_EQ(parse(object, info), test.status);
        // The algorithm is expected even when the key is refused, the RSA case included.
        EXPECT_EQ(info.algorithm, &test.algorithm);
        // info starts uninitialized, so after a failure its other fields can't be relied on.
        if (test.status) continue;
        EXPECT_EQ(info.curve, test.curve);
        EXPECT_EQ(info.hashSbox, test.hash_sbox);
        EXPECT_EQ(info.cipherSbox, test.cipher_sbox);
        EXPECT_EQ(info.publicKey.length, test.key_size);
    }
}

}  // namespace
