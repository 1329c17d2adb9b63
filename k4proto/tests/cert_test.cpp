/*
 * Tests x509Cert on certificates from three sources: files of the testbed, encodings put together
 * by hand, and certificates that x509Cert generates itself. The files are checked against the
 * answers of the openssl tool and against known values; the handmade ones reach odd names, dates,
 * extensions and damage; the generated ones are shown to the tool again. Loaded brings most of
 * them into an object and fails the test if that does not work.
 */
#include "k4proto/certificates/cert.h"

#include <openssl/x509v3.h>

#include <ctime>

#include "k4proto/keys/osslwrap.h"
#include "k4proto/tests/logged.h"
#include "testbed/certificates/openssl.h"
#include "testbed/der.h"

using crypto::Description;
using crypto::x509Cert;
using der::element;
using der::sequence;
using testing::ElementsAre;
using testing::IsEmpty;
using vectors::Bytes;

namespace {

std::vector<char> chars(const auto& bytes) {
    return {bytes.begin(), bytes.end()};
}

// gtest's fatal assertions do not compile in a constructor, so after a failed load the test is
// marked as failed but runs on with an empty certificate.
struct Loaded : x509Cert {
    explicit Loaded(const Bytes& der) { EXPECT_TRUE(load(chars(der))); }
    Loaded(const std::string& set, const std::string& name)
        : Loaded(testbed::read(testbed::certificates(set) / (name + ".cer"))) {}
};

// ---- certificates made by OpenSSL

std::string upperHex(const auto& bytes, const char* separator) {
    std::string text;
    for (const auto byte : bytes) {
        char digits[3];
        // Without the cast a signed char such as 0xE9 would widen to FFFFFFE9, and the buffer
        // would keep its first two digits, FF. With it, the bytes 0A and E9 and the separator ":"
        // give "0A:E9".
        std::snprintf(digits, sizeof digits, "%02X", static_cast<unsigned char>(byte));
        text += (text.empty() ? "" : separator) + std::string(digits);
    }
    return text;
}

// Writes a time as `openssl x509 -dates` does: "notBefore" and 0 give "notBefore=Jan  1 00:00:00
// 1970 GMT" and a line break. %e pads a day of one digit with a space, and gmtime keeps the local
// time zone out.
std::string utc(const char* name, std::int64_t seconds) {
    char text[64];
    const std::time_t time = seconds;
    return {text, std::strftime(text, sizeof text,
                                (name + std::string("=%b %e %H:%M:%S %Y GMT\n")).c_str(),
                                std::gmtime(&time))};
}

class CertTest : public Logged {};
class MadeByOpenssl : public CertTest, public testing::WithParamInterface<const char*> {
protected:
    // The question ends the shell command, so it may contain a pipe, as the one for the public key
    // does. The parameter of the test names the folder.
    std::string openssl(const std::string& question) {
        return testbed::run("cd " + testbed::certificates(GetParam()).string() +
                            " && openssl x509 -in user.pem " + question);
    }
};
INSTANTIATE_TEST_SUITE_P(Cert, MadeByOpenssl,
                         testing::Values("2001", "2012-256", "2012-256-b", "2012-512"));

TEST_P(MadeByOpenssl, SaysWhatOpensslSays) {
    const Loaded user(GetParam(), "user");
    EXPECT_EQ("serial=" + upperHex(user.getSerial(), "") + "\n", openssl("-noout -serial"));
    EXPECT_EQ("sha1 Fingerprint=" + upperHex(user.getFingerPrint(), ":") + "\n",
              openssl("-noout -fingerprint -sha1"));
    EXPECT_EQ(utc("notBefore", user.validNotBefore()) + utc("notAfter", user.validNotAfter()),
              openssl("-noout -dates"));
    // Without further options the tool writes the certificate back as PEM, so this compares the
    // whole text, line breaks included.
    EXPECT_EQ(user.getPem(), openssl(""));
    EXPECT_THAT(openssl("-noout -ext subjectKeyIdentifier,authorityKeyIdentifier"),
                testing::AllOf(testing::HasSubstr(upperHex(user.getSubjectKeyId(), ":")),
                               testing::HasSubstr(upperHex(user.getAuthorityKeyId(), ":"))));

    EXPECT_EQ(user.getKeyUsage(), 0x88u);
    // The same usage is asked for twice, as a bit here and as an object identifier in the next
    // line.
    EXPECT_EQ(user.getExtendedKeyUsage(), std::uint32_t{XKU_SSL_CLIENT});
    EXPECT_THAT(user.getExtendedUsageOID(), ElementsAre("1.3.6.1.5.5.7.3.2"));
    EXPECT_THAT(user.getCRLDistributionPoints(), ElementsAre("http://gateway.test/root.crl"));

    // The key stands at the end of its encoding.
    const std::string key = openssl("-noout -pubkey | openssl pkey -pubin -outform DER");
    K4FixedSecContainer<64> publicKey;
    // The public key of 2012-512 has 128 bytes and cannot fit. getPublicKey must then refuse, and
    // what the container holds must not match the end of the key.
    const bool has64Bytes = std::string(GetParam()) != "2012-512";
    EXPECT_EQ(user.getPublicKey(publicKey), has64Bytes);
    EXPECT_EQ(key.ends_with(std::string(publicKey.data(), publicKey.data() + 64)), has64Bytes);
    const auto parameters = user.getPublicKeyParameters();
    // The parameters must appear byte for byte inside the encoded key; the size check below keeps
    // an empty answer, which is found in any string, from passing.
    EXPECT_NE(key.find(std::string(parameters.begin(), parameters.end())), key.npos);
    EXPECT_THAT(parameters, testing::SizeIs(testing::Gt(10u)));
}

TEST_P(MadeByOpenssl, KnowsWhoSignedIt) {
    const Loaded root(GetParam(), "root"), intermediate(GetParam(), "intermediate"),
        server(GetParam(), "server");
    EXPECT_TRUE(root.isSelfSigned());
    EXPECT_FALSE(server.isSelfSigned());
    EXPECT_TRUE(server.validateOn(intermediate));
    // validateOn checks one signature and does not follow a chain: the server certificate is
    // signed by the intermediate, so the root is refused, and so is an issuer that never loaded.
    EXPECT_FALSE(server.validateOn(root));
    EXPECT_FALSE(server.validateOn(x509Cert()));
    EXPECT_TRUE(root.isCA() && intermediate.isCA());
    EXPECT_FALSE(server.isCA());
}

TEST_F(CertTest, TellsTheAlgorithms) {
    // The two numbers are independent: 2012-512 gives 2 for the signature but 1 for the key. A
    // certificate that never loaded answers 2 to both.
    const struct {
        const char* set;
        int alg, keyAlg;
        const char *signature, *key;
    } cases[] = {
        {"2001", 2, 0, "1.2.643.2.2.3", "1.2.643.2.2.19"},
        {"2012-256", 1, 1, "1.2.643.7.1.1.3.2", "1.2.643.7.1.1.1.1"},
        {"2012-512", 2, 1, "1.2.643.7.1.1.3.3", "1.2.643.7.1.1.1.2"},
    };
    for (const auto& [set, alg, keyAlg, signature, key] : cases) {
        const Loaded user(set, "user");
        EXPECT_EQ(user.getAlg(), alg) << set;
        EXPECT_EQ(user.getKeyAlg(), keyAlg) << set;
        EXPECT_EQ(user.getSignatureAlgOID(), signature);
        EXPECT_EQ(user.getPublicKeyAlgOID(), key);
    }
    // Each text is a whole DER element in hex: in the first, 06 is the tag, 09 the length, and 85
    // 03 encodes 643, as 5 * 128 + 3. Only the algorithm differs between these certificates, so
    // both numbers must follow from it.
    const struct {
        const char* oid;
        int alg, keyAlg;
    } older[] = {{"06092a850302010301"
                  "0201",
                  0, 1},
                 {"06092a850302010301"
                  "0101",
                  2, 0},
                 {"06082a8648ce3d040302", 2, 2}};
    for (const auto& [oid, alg, keyAlg] : older) {
        const Loaded cert(der::certificate({.algorithm = sequence(vectors::bytes(oid))}));
        EXPECT_EQ(cert.getAlg(), alg) << oid;
        EXPECT_EQ(cert.getKeyAlg(), keyAlg) << oid;
    }
}

TEST_F(CertTest, LoadsOnceFromDerOrPem) {
    const auto folder = testbed::certificates("2012-256");
    const auto der = chars(testbed::read(folder / "root.cer"));
    x509Cert cert;
    // One object meets all three files that are not certificates, so each refusal must leave it
    // empty and still able to load.
    for (const char* name : {"root.key", "root.crl", "server.p7b"}) {
        EXPECT_FALSE(cert.load(chars(testbed::read(folder / name)))) << name;
        EXPECT_FALSE(cert.isValid() || !cert.getDer().empty()) << name;
    }
    EXPECT_TRUE(cert.load(chars(testbed::read(folder / "root.pem"))));
    EXPECT_EQ(cert.getDer(), der);
    // A second load reports success but changes nothing: user.cer goes in, and the encoding is
    // still that of the root.
    EXPECT_TRUE(cert.load(chars(testbed::read(folder / "user.cer"))));
    EXPECT_EQ(cert.getDer(), der);

    // Bundles and revocation lists need the encoding of a certificate that came as an object, too.
    const x509Cert adopted(osslwrap::getX509(der));
    EXPECT_EQ(adopted.getDer(), der);
    EXPECT_EQ(adopted.getPem(), cert.getPem());
    EXPECT_EQ(adopted.getSerial(), cert.getSerial());
}

TEST_F(CertTest, AnswersNothingBeforeItHasLoaded) {
    x509Cert cert;
    Description subject, issuer;
    K4FixedSecContainer<64> key;
    EXPECT_FALSE(cert.info(subject, issuer));
    EXPECT_FALSE(cert.isSelfSigned());
    EXPECT_FALSE(cert.getPublicKey(key));
    EXPECT_THAT(cert.getSerial(), IsEmpty());
    EXPECT_EQ(cert.getAlg(), 2);
    EXPECT_EQ(cert.getKeyAlg(), 2);
    EXPECT_THAT(cert.getCRLDistributionPoints(), IsEmpty());
    // The list must match in full and in order, one line for each call above. The line for
    // isSelfSigned names validateOn.
    EXPECT_THAT(lines,
                ElementsAre("x509Cert info, cert not valid", "x509Cert validateOn ! isValid",
                            "x509Cert getPublicKey ! isValid", "x509Cert getSerial, cert not valid",
                            "x509Cert getAlg, cert not valid", "x509Cert getKeyAlg, cert not valid",
                            "x509Cert getCRLDistributionPoints, cert not valid"));

    // These calls follow the comparison of the log, so the test does not settle whether they write
    // lines.
    EXPECT_FALSE(cert.isCA() || cert.checkValidNotAfter());
    EXPECT_EQ(cert.getRawIssuerName(), nullptr);
    EXPECT_EQ(cert.getSignatureAlgOID() + cert.getPublicKeyAlgOID(), "");
    EXPECT_THAT(cert.getPublicKeyParameters(), IsEmpty());
    EXPECT_THAT(cert.getExtendedUsageOID(), IsEmpty());
    // No bits at all before loading, in contrast to a loaded certificate without these extensions,
    // which answers with all bits set. The | is zero only if both answers are.
    EXPECT_EQ(cert.getKeyUsage() | cert.getExtendedKeyUsage(), 0u);
    EXPECT_THAT(cert.getAuthorityKeyId(), IsEmpty());
    EXPECT_THAT(cert.getSubjectKeyId(), IsEmpty());
}

// ---- certificates made by hand

Bytes entry(std::string_view oid, std::uint8_t type, std::string_view value) {
    // One attribute of a name: a SET, tag 31, around the identifier and its value. `type` is the
    // tag of the value and decides how its bytes are read.
    return element(0x31, sequence(vectors::bytes(oid), element(type, value)));
}

TEST_F(CertTest, NamesAreUtf8AndShowTheFirstOfEachAttribute) {
    // 1E holds two bytes for each character: 04 2F is Я and 00 41 is A. Its length is given
    // because the zero byte would end the text early. In type 14 the byte E9 is é. The second
    // orgUnit loses to the first, and type 03 is no text, so the surname stays empty.
    const Bytes name = sequence(
        entry("060355040a", 0x1E, {"\x04\x2F\0A", 4}), entry("060355040b", 0x0C, "first"),
        entry("060355040b", 0x0C, "second"), entry("060355040d", 0x0C, "not read"),
        entry("0603550403", 0x14, "caf\xE9"), entry("06052a85036401", 0x12, "1027700132195"),
        entry("06082a85030381030101", 0x12, "007700000000"),
        entry("06052a85036403", 0x12, "12345678901"),
        entry("06052a85036405", 0x12, "304500116000157"),
        entry("0603550404", 0x03, {"\0no text", 8}));
    const Loaded cert(der::certificate({.issuer = name}));
    Description subject, issuer;
    // The issuer carries a description, "not read", which info must pass over without clearing the
    // field.
    issuer.description = "kept";
    ASSERT_TRUE(cert.info(subject, issuer));
    EXPECT_EQ(subject.commonName, "Subject");
    EXPECT_EQ(issuer.description, "kept");
    EXPECT_EQ(
        issuer.toString(),
        "commonName: café country:  locality:  stateOrProvince:  organization: ЯA "
        "orgUnit: first email:  surname:  givenName:  title:  streetAddress:  "
        "SNILS: 12345678901 OGRN 1027700132195 INN: 007700000000 OGRNIP: 304500116000157 \r\n");
    // An issuer of almost the same name is another one.
    EXPECT_FALSE(Loaded(der::certificate({.issuer = der::name("SUBJECT")})).isSelfSigned());
}

TEST_F(CertTest, HoldsBetweenItsDates) {
    const auto time = [](std::string_view text) {
        // 13 characters, as in 500101000000Z, make a UTCTime with a year of two digits, tag 17;
        // anything longer here goes in as a GeneralizedTime, tag 18.
        return element(text.size() == 13 ? 0x17 : 0x18, text);
    };
    // Year 50 of a UTCTime means 1950, hence the negative seconds. The times in 2049 and 9999
    // exceed 2147483647, so they would not survive 32 bits. A text that is no time gives -1, one
    // second before 1970, and counts as past.
    const struct {
        std::string_view text;
        std::int64_t seconds;
        bool past;
    } cases[] = {
        {"500101000000Z", -631152000, true},
        {"20491231235959Z", 2524607999, false},
        {"99991231235959Z", 253402300799, false},
        {"no time at all", -1, true},
    };
    for (const auto& [text, seconds, past] : cases) {
        const Loaded cert(der::certificate({.notBefore = time(text), .notAfter = time(text)}));
        EXPECT_EQ(cert.validNotBefore(), seconds) << text;
        EXPECT_EQ(cert.validNotAfter(), seconds) << text;
        // Both dates are the same, so exactly one of the two checks holds: a past date has begun
        // but also run out.
        EXPECT_EQ(cert.checkValidNotBefore(), past) << text;
        EXPECT_EQ(cert.checkValidNotAfter(), !past) << text;
    }
}

TEST_F(CertTest, ListsTheDistributionPointsThatAreTexts) {
    const auto uri = [](std::string_view text) { return element(0x86, text); };
    const auto point = [](const Bytes& name) { return sequence(element(0xA0, name)); };
    // The first point mixes two addresses with a directory name and two other kinds of name, and
    // only the addresses may come out. The second has no name of its own, just an issuer of the
    // list, and adds nothing. The third has a name relative to the issuer, whose text is listed.
    const Bytes points = sequence(
        point(element(0xA0, uri("http://a"), element(0xA4, der::name("a directory")),
                      element(0xA0, Bytes{6, 1, 42, 0xA0, 2, 5, 0}), Bytes{0x88, 1, 42},
                      uri("http://b"))),
        sequence(element(0xA2, element(0xA4, der::name("only who signs the list")))),
        point(element(
            0xA1, sequence(vectors::bytes("0603550403"), element(0x0C, std::string("relative"))))));
    const Bytes extension = sequence(vectors::bytes("0603551d1f"), element(4, points));
    const Loaded cert(der::certificate({.tail = element(0xA3, sequence(extension))}));
    EXPECT_THAT(cert.getCRLDistributionPoints(), ElementsAre("http://a", "http://b", "relative"));

    const Loaded none(der::certificate({}));
    EXPECT_THAT(none.getCRLDistributionPoints(), IsEmpty());
    // A certificate without the extensions is not restricted, so every bit is set. The & gives all
    // ones only if both answers do.
    EXPECT_EQ(none.getKeyUsage() & none.getExtendedKeyUsage(), 0xFFFFFFFFu);
}

TEST_F(CertTest, SurvivesDamage) {
    const Bytes user = testbed::read(testbed::certificates("2012-256") / "user.cer");
    // Passes if no call crashes. The answers are ignored, because a damaged certificate may still
    // load and then say anything.
    der::damage(user, [&](const Bytes& der) {
        x509Cert cert;
        if (!cert.loadDer(chars(der))) return;
        Description subject, issuer;
        K4FixedSecContainer<64> key;
        cert.info(subject, issuer), cert.getPublicKey(key), cert.isCA();
        cert.validNotBefore(), cert.validNotAfter();
        cert.getSignatureAlgOID(), cert.getPublicKeyAlgOID(), cert.getPublicKeyParameters();
        cert.getKeyUsage(), cert.getExtendedKeyUsage(), cert.getExtendedUsageOID();
        cert.getAuthorityKeyId(), cert.getSubjectKeyId(), cert.getCRLDistributionPoints();
    });
}

// ---- certificates that the library makes

TEST_F(CertTest, MakesCertificatesForBrowsers) {
    X509 *authority = nullptr, *site = nullptr;
    EVP_PKEY *authorityKey = nullptr, *siteKey = nullptr;
    // With 1 in place of 2048 no key can be made, and both pointers must stay null, so that the
    // caller has nothing to release.
    EXPECT_FALSE(x509Cert::generateCaCert(&authority, &authorityKey, "Authority", 1, 7, 30000));
    EXPECT_FALSE(authority || authorityKey);
    // Fatal on failure, because the next call reads the subject of `authority`.
    ASSERT_TRUE(x509Cert::generateCaCert(&authority, &authorityKey, "Authority", 2048, 7, 30000));
    // The name passed as issuer still belongs to `authority`, which must therefore outlive this
    // call.
    ASSERT_TRUE(x509Cert::generateCert(&site, &siteKey, "localhost",
                                       X509_get_subject_name(authority), 2048, 8, 30));
    const osslwrap::Key keys[] = {osslwrap::Key(authorityKey), osslwrap::Key(siteKey)};
    const x509Cert root(authority), cert(site);
    EXPECT_TRUE(root.isSelfSigned() && root.isCA());

    const testbed::TemporaryFolder folder;
    const auto text = [&](const x509Cert& shown) {
        // The stream is a temporary, so the file is flushed and closed at the end of this
        // statement, before openssl opens it.
        std::ofstream(folder.path() / "cert") << shown.getPem();
        return testbed::run("openssl x509 -noout -text -in " + (folder.path() / "cert").string());
    };
    EXPECT_THAT(text(root),
                testing::AllOf(testing::HasSubstr("CA:TRUE"), testing::HasSubstr("SSL CA"),
                               testing::HasSubstr("sha256WithRSAEncryption")));
    // The calls above passed only the common names, so the country in both names comes from the
    // library.
    EXPECT_THAT(text(cert), testing::AllOf(testing::HasSubstr("DNS:localhost"),
                                           testing::HasSubstr("Issuer: C = RU, CN = Authority"),
                                           testing::HasSubstr("Subject: C = RU, CN = localhost")));
}

}  // namespace
