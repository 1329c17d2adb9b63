/*
 * Reads certificate requests made by OpenSSL, and writes requests that are then read back,
 * verified and, where OpenSSL knows the algorithms, shown to it. Maker is itself the library's
 * request structure with a key pair beside it: a test adds names and attributes, then create()
 * signs and encodes. The table of kinds supplies matching algorithms, curves and digests. The last
 * tests cover what writing refuses and how reading copes with damaged input.
 */
#include <gmock/gmock.h>

#include "gostcrypt/pkix/keyinfo.h"
#include "gostcrypt/tests/records.h"
#include "testbed/certificates/openssl.h"
#include "testbed/der.h"

using namespace der;
using namespace kvr::literals;
using namespace records;
using vectors::view;

namespace {

TEST(PKCS10, ReadsRequestsOfOpenssl) {
    for (const char* set : {"2001", "2012-256", "2012-512"}) {
        const auto folder = testbed::certificates(set);
        const Request request(testbed::read(folder / "user.csr"));
        const Certificate cert(testbed::read(folder / "user.cer"));
        ASSERT_EQ(request.status, TWC_STATUS_OK) << set;
        EXPECT_EQ(twcX509NameCompare(&request.subject, &cert.subject), 0);
        // This compares addresses: equal algorithms are found as the same identifier object, not
        // as equal copies.
        EXPECT_EQ(request.signatureAlgorithm, cert.signatureAlgorithm);
        EXPECT_TRUE(binstr_equals(&request.keyInfo.publicKey, &cert.keyInfo.publicKey));
        // The certificate holds the same public key, so it can check the request's signature. That
        // succeeds only if body is exactly the range of bytes that was signed.
        EXPECT_EQ(twcX509CertVerifyBlob(&cert, &request.body, &request.signature), TWC_STATUS_OK);
    }
}

// ---- writing

/// A key pair and a request for it, ready to be made.
struct Maker : twcPKCS10_t {
    Maker(const twcASNOid_t& algorithm, const twcASNOid_t& curve, const gost3410_param_t& params,
          const twcASNOid_t& digest) {
        // The private key takes the bits of the curve and the public key twice that: 512 bits give
        // 64 and 128 bytes.
        const std::size_t length = params.bits / 8;
        genkey_pair_alloc(&keys, length, TWC_MASK_XOR, 2 * length);
        sign2012_ctx_t context{};
        context.keys = &keys;
        __sign2012_ctx_init(&context, &params);
        // Fixed bytes in place of random ones make the key pair the same in every run.
        const Bytes random(length, 0x35);
        if (sign2012_generate_pair(&context, random.data())) throw std::runtime_error("no keys");

        twcPKCS10Init(this);
        // Only the addresses are kept, so the identifiers must outlive the Maker. Those passed in
        // this program are global objects.
        keyInfo.algorithm = &algorithm;
        keyInfo.publicKeyParamSet = &curve;
        keyInfo.digestParamSet = &digest;
    }
    // A copy would free the same keys and names a second time.
    Maker(const Maker&) = delete;
    Maker& operator=(const Maker&) = delete;
    ~Maker() {
        twcPKCS10Free(this);
        genkey_pair_free(&keys);
    }

    // A nonzero same_rdn joins the value to the one added before it instead of starting a new part
    // of the name.
    void addName(const twcASNOid_t& oid, const twcASNType_t& type, const std::string& value,
                 int same_rdn = 0) {
        const binstr_t bytes = view(value);
        ASSERT_EQ(twcX509NameAddValue(&subject, &oid, &type, &bytes, same_rdn), TWC_STATUS_OK);
    }
    void addAttribute(const twcASNOid_t& oid, const Bytes& value) {
        const binstr_t bytes = view(value);
        ASSERT_EQ(twcPKCS10AttributeAdd(this, &oid, &bytes), TWC_STATUS_OK);
    }
    // Returns the encoded request, or nothing if it was refused. The structure itself stays
    // usable, so a test can add more and create again.
    Bytes create(twcStatus_t expected = TWC_STATUS_OK) {
        binstr_t out;
        EXPECT_EQ(twcPKCS10CreateRequest(this, &keys, &out), expected);
        // The signed body and the signature are only working values of this call and must not
        // remain in the structure, whether it succeeds or not.
        EXPECT_FALSE(body.data || signature.data);
        // The result is read and freed after a refusal too, so the library has to leave it valid
        // and empty then.
        const Bytes der = bytes(out);
        binstr_free(&out);
        return der;
    }

    genkey_pair_t keys{};
};

// The parts of one way to sign. The curve's identifier and its parameters must belong together,
// since the first is written into the request and the second makes the keys. The references bind
// to global objects.
struct Kind {
    const char* name;
    const twcASNOid_t &algorithm, &curve;
    const gost3410_param_t& params;
    const twcASNOid_t& digest;
    const twcASNOid_t& signature;
    // The braces build the Maker directly in the caller's variable, which is why this compiles
    // although copying is deleted.
    Maker maker() const { return {algorithm, curve, params, digest}; }
};
// The order and names matter: gost2012 takes the second entry, and names that start with "own" are
// not shown to OpenSSL.
const Kind kinds[] = {
    {"2001", twcASNOidid_GostR3410_2001, twcASNOidid_GostR3410_2001_CryptoPro_A_ParamSet,
     gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet, twcASNOidid_GostR3411_94_CryptoProParamSet,
     twcASNOidid_GostR3411_94_with_GostR3410_2001},
    {"2012-256", twcASNOidid_tc26_gost3410_12_256,
     twcASNOidid_GostR3410_2001_CryptoPro_XchA_ParamSet,
     gost3410_param_GostR3410_2001_CryptoPro_XchA_ParamSet, twcASNOidid_tc26_gost3411_12_256,
     twcASNOidid_tc26_signwithdigest_gost3410_12_256},
    {"2012-512", twcASNOidid_tc26_gost3410_12_512, twcASNOidid_tc26_gost_3410_12_512_paramSetA,
     gost3410_param_tc26_gost_3410_12_512_paramSetA, twcASNOidid_tc26_gost3411_12_512,
     twcASNOidid_tc26_signwithdigest_gost3410_12_512},
    {"own 2001", twcASNOidid_twcsp_gost3410_2001_key,
     twcASNOidid_GostR3410_2001_CryptoPro_A_ParamSet,
     gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet, twcASNOidid_GostR3411_94_CryptoProParamSet,
     twcASNOidid_twcsp_gost3410_2001},
    {"own 2012", twcASNOidid_twcsp_gost3410_2012_key,
     twcASNOidid_GostR3410_2001_CryptoPro_A_ParamSet,
     gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet, twcASNOidid_GostR3411_94_CryptoProParamSet,
     twcASNOidid_twcsp_gost3410_2012},
};
const Kind& gost2012 = kinds[1];

TEST(PKCS10, WritesRequestsThatVerify) {
    // A list with one extension, as the attribute wants it. It is the one that makes OpenSSL print
    // "Non Repudiation" below.
    const Bytes usage = sequence(sequence("0603551d0f"_hex, "0101ff"_hex, "0404030203e8"_hex));
    for (const Kind& kind : kinds) {
        Maker maker = kind.maker();
        maker.addName(twcASNOidid_at_countryName, twcASNTypePrintableString, "RU");
        maker.addName(twcASNOidid_at_commonName, twcASNTypeUTF8String, "Ключ");
        // The 1 puts the title into the same part of the name as the common name, which shows as a
        // plus sign instead of a comma in both outputs.
        maker.addName(twcASNOidid_at_title, twcASNTypeUTF8String, "title", 1);
        maker.addAttribute(twcASNOidpkcs9_extensionRequest, usage);
        const Bytes der = maker.create();

        const Request request(der);
        ASSERT_EQ(request.status, TWC_STATUS_OK) << kind.name;
        EXPECT_EQ(text(request.subject),
                  "id-at-countryName=RU, id-at-commonName=Ключ+id-at-title=title");
        EXPECT_EQ(bytes(request.keyInfo.publicKey), bytes(maker.keys.public_key));
        EXPECT_EQ(request.signatureAlgorithm, &kind.signature);
        // A request is signed with the key that it carries, so its own key information is enough
        // to verify it.
        EXPECT_EQ(twcpPKIXGost3410VerifySignature(&request.keyInfo, &request.keyInfo.publicKey,
                                                  &request.body, &request.signature),
                  TWC_STATUS_OK)
            << kind.name;

        if (std::string(kind.name).starts_with("own")) continue;  // OpenSSL does not know these
        const testbed::TemporaryFolder folder;
        // The stream is a temporary, closed at the end of this statement, so the file is complete
        // before OpenSSL opens it.
        std::ofstream(folder.path() / "request", std::ios::binary)
            .write(reinterpret_cast<const char*>(der.data()),
                   static_cast<std::streamsize>(der.size()));
        const std::string answer =
            testbed::run("openssl req -verify -noout -text -nameopt utf8 -inform DER -in " +
                         (folder.path() / "request").string());
        EXPECT_THAT(answer, testing::HasSubstr("verify OK")) << kind.name;
        EXPECT_THAT(answer, testing::HasSubstr("C=RU, CN=Ключ + title=title")) << kind.name;
        EXPECT_THAT(answer, testing::HasSubstr("Non Repudiation")) << kind.name;
    }
}

TEST(PKCS10, GathersAttributesByIdentifier) {
    Maker maker = gost2012.maker();
    maker.addName(twcASNOidid_at_commonName, twcASNTypeUTF8String, "A");
    // The attributes are the last part of the body, so comparing as many bytes at its end as are
    // expected is enough.
    const auto endOfBody = [&](const Bytes& expected) {
        const Request request(maker.create());
        ASSERT_EQ(request.status, TWC_STATUS_OK);
        const Bytes body = bytes(request.body);
        EXPECT_EQ(vectors::hex(
                      Bytes(body.end() - static_cast<std::ptrdiff_t>(expected.size()), body.end())),
                  vectors::hex(expected));
    };
    // Without attributes their field is still written, as an empty element.
    endOfBody({0xA0, 0x00});

    // The values a and c belong to one identifier though b was added between them, so they must
    // share a set. The identifiers keep the order of their first use: the one ending in 07 stays
    // ahead of the one ending in 02.
    maker.addAttribute(twcASNOidpkcs9_challengePassword, {0x0C, 1, 'a'});
    maker.addAttribute(twcASNOidpkcs9_unstructuredName, {0x0C, 1, 'b'});
    maker.addAttribute(twcASNOidpkcs9_challengePassword, {0x0C, 1, 'c'});
    endOfBody(element(
        0xA0, sequence("06092a864886f70d010907"_hex, element(0x31, "0c0161"_hex, "0c0163"_hex)),
        sequence("06092a864886f70d010902"_hex, element(0x31, "0c0162"_hex))));
}

TEST(PKCS10, LeavesTheSignedPartsToCallersWhoAsk) {
    Maker maker = gost2012.maker();
    maker.addName(twcASNOidid_at_commonName, twcASNTypeUTF8String, "A");
    binstr_t out;
    // Unlike the call in create(), this one leaves body and signature in the structure for the
    // caller, who has to free them.
    ASSERT_EQ(twcpPKCS10CreateRequestReal(&maker, &maker.keys, &out), TWC_STATUS_OK);
    const Request request(bytes(out));
    EXPECT_EQ(bytes(request.body), bytes(maker.body));
    EXPECT_EQ(bytes(request.signature), bytes(maker.signature));
    binstr_free(&maker.body);
    binstr_free(&maker.signature);
    binstr_free(&out);
}

TEST(PKCS10, RefusesKeysAndNamesItCannotWrite) {
    // Starts from a request that could be written and makes one change, so the expected status can
    // come from that change alone. A refusal must also give no output.
    const auto expect = [](twcStatus_t status, auto change) {
        Maker maker = gost2012.maker();
        maker.addName(twcASNOidid_at_commonName, twcASNTypeUTF8String, "A");
        change(maker);
        EXPECT_TRUE(maker.create(status).empty());
    };
    expect(TWC_STATUS_BAD_ARGUMENT, [](Maker& maker) { maker.keyInfo.algorithm = nullptr; });
    expect(TWC_STATUS_BAD_FORMAT,
           [](Maker& maker) { maker.keyInfo.algorithm = &twcASNOidid_GostR3410_94; });
    // The keys are for 256 bits, with a public key of 64 bytes, while this curve needs 128.
    expect(TWC_STATUS_LENGTH_MISMATCH, [](Maker& maker) {
        maker.keyInfo.publicKeyParamSet = &twcASNOidid_tc26_gost_3410_12_512_paramSetA;
    });
    // Adding 16 MiB succeeds, as addAttribute checks; the limit applies only when the request is
    // encoded.
    expect(TWC_STATUS_OVERFLOW, [](Maker& maker) {
        maker.addAttribute(twcASNOidpkcs9_challengePassword, Bytes(16 << 20));
    });
    // The user's name holds an attribute that the library does not know.
    expect(TWC_STATUS_BAD_FORMAT, [](Maker& maker) {
        const Certificate user(testbed::read(testbed::certificates("2012-256") / "user.cer"));
        // Taking the name over works. It is the writing that has no way to encode it.
        EXPECT_EQ(twcPKCS10SetSubjectName(&maker, &user.subject), TWC_STATUS_OK);
    });
}

TEST(PKCS10, SurvivesDamage) {
    damage(testbed::read(testbed::certificates("2012-256") / "user.csr"), [](const Bytes& der) {
        const Request request(der);
        // A damaged request is either read in full or leaves nothing behind: no values in the
        // subject and no input held.
        EXPECT_TRUE(!request.status || !(request.subject.values.count || request.asn.input.data));
    });
}

}  // namespace
