/*
 * Decodes, encodes and parses ASN.1 and compares the outcome with expected text, bytes and
 * openssl's own reading. The decoding tests go through Decoded, which runs the decoder once, keeps
 * its status and owns the resulting object. That object is a flat list in which a value names its
 * parent by index; outline() turns it into nested type names, and expectNested() checks that the
 * byte ranges agree with the nesting. The last tests cover twc::element and asnp_time2tm, which
 * need no Decoded.
 */
#include <map>
#include <regex>

#include "gostcrypt/libasn/encode.h"
#include "gostcrypt/libasn/engine.h"
#include "gostcrypt/libasn/types/types.h"
#include "testbed/certificates/openssl.h"
#include "testbed/der.h"

using namespace vectors;
using der::element;

namespace {

class Decoded {
public:
    // The status is kept, not asserted, because many tests expect a failure. A null type decodes
    // the input without a schema, so its values come out as ANY.
    Decoded(const twcASNType_t* type, const Bytes& der) {
        const binstr_t input = view(der);
        status = twcASNObjectDecodeBinary(&object, type, &input);
    }
    // Two copies would free the same values twice in their destructors.
    Decoded(const Decoded&) = delete;
    Decoded& operator=(const Decoded&) = delete;
    ~Decoded() { twcASNObjectFree(&object); }

    /// The names of the types, children in braces.
    std::string outline(std::int64_t parent = -1) const {
        std::string out;
        // Each call scans the whole list for values whose parent index matches; the outermost
        // value has parent -1. For 308005000000, value 0 has parent -1 and value 1 has parent 0,
        // so the result is ANY{ANY}. A null pointer marks the end of the list.
        for (std::uint64_t i = 0; const twcASNValue_t* value = twcpASNObjectValue(&object, i); ++i)
            if (value->parent == parent) {
                // The index of a value is the parent number its children carry. Leaves give an
                // empty string and so get no braces.
                const std::string children = outline(static_cast<std::int64_t>(i));
                out += (out.empty() ? "" : " ") + std::string(value->type->name);
                if (!children.empty()) out += "{" + children + "}";
            }
        return out;
    }

    /// Every value lies within the content of its parent.
    void expectNested() const {
        for (std::uint64_t i = 1; const twcASNValue_t* value = twcpASNObjectValue(&object, i);
             ++i) {
            ASSERT_LT(value->parent, static_cast<std::int64_t>(i));
            const binstr_t element{value->length, const_cast<std::uint8_t*>(value->start)};
            const binstr_t& around = twcpASNObjectValue(&object, value->parent)->content;
            // binstr_contains answers 0 when the second range lies within the first. The element,
            // header included, must fit its parent's content, and its own content must fit the
            // element.
            ASSERT_EQ(binstr_contains(&around, &element), 0);
            ASSERT_EQ(binstr_contains(&element, &value->content), 0);
        }
    }

    twcStatus_t status;
    twcASNObject_t object{};
};

TEST(AsnDecode, GivesEveryValueOfACertificateItsType) {
    const Decoded certificate(&twcASNTypeX509Certificate, base64(load("x509")[1]));
    ASSERT_EQ(certificate.status, TWC_STATUS_OK);
    const std::string name =
        "RDNSequence{RelativeDistinguishedName{AttributeTypeAndValue{AttributeType "
        "PrintableString}}}";
    // Only the first BIT STRING has a child: the public key's bits are themselves an encoding,
    // while those of the signature are not. The extension's OCTET STRING is opened too.
    EXPECT_EQ(certificate.outline(),
              "Certificate{TBSCertificate{EXPLICIT{Version} CertificateSerialNumber "
              "AlgorithmIdentifier{OBJECT IDENTIFIER} " +
                  name + " Validity{UTCTime GeneralizedTime} " + name +
                  " SubjectPublicKeyInfo{AlgorithmIdentifier{OBJECT IDENTIFIER "
                  "GostR3410-2012-PublicKeyParameters{OBJECT IDENTIFIER OBJECT IDENTIFIER}} "
                  "BIT STRING{ANY}} "
                  "EXPLICIT{Extensions{Extension{OBJECT IDENTIFIER BOOLEAN "
                  "OCTET STRING{BasicConstraints{BOOLEAN}}}}}} "
                  "AlgorithmIdentifier{OBJECT IDENTIFIER} BIT STRING}");
}

TEST(AsnDecode, ReadsEveryKindOfRecipientThatOpensslWrites) {
    const testbed::TemporaryFolder folder;
    // Makes four kinds of recipient: key transport for rsa.pem, key agreement for ec.pem, one for
    // the secret key and one for the password. Both certificates write their private key to the
    // same file, as encrypting needs only the certificates.
    testbed::run("cd " + folder.path().string() +
                 " && make() { openssl req -x509 -nodes -keyout key -subj /CN=x -newkey \"$@\"; }"
                 " && make rsa:1024 -out rsa.pem"
                 " && make ec -pkeyopt ec_paramgen_curve:P-256 -out ec.pem"
                 " && echo text | openssl cms -encrypt -aes128 -outform DER -out message"
                 " -secretkey 00112233445566778899aabbccddeeff -secretkeyid 01"
                 " -pwri_password secret rsa.pem ec.pem");
    const Decoded message(&twcASNTypePKCS7ContentInfo, testbed::read(folder.path() / "message"));
    ASSERT_EQ(message.outline(), "ContentInfo{ContentType EXPLICIT{ANY-DEFBY-OID}}");
    // Values are numbered in the order of the outline: 0 is ContentInfo, 1 ContentType, 2 EXPLICIT
    // and 3 the content, which is decoded again below with its own type. The assertion above makes
    // sure that index 3 exists.
    const twcASNValue_t* content = twcpASNObjectValue(&message.object, 3);
    const Decoded data(&twcASNTypePKCS7EnvelopedData,
                       Bytes(content->start, content->start + content->length));
    // A quarter of all elliptic-curve points look like an encoding.
    const auto outline =
        std::regex_replace(data.outline(), std::regex(R"(BIT STRING\{ANY\})"), "BIT STRING");
    const std::string issuer =
        "IssuerAndSerialNumber{RDNSequence{RelativeDistinguishedName{AttributeTypeAndValue{"
        "AttributeType UTF8String}}} CertificateSerialNumber}";
    const std::string algorithm =
        " KeyEncryptionAlgorithmIdentifier{OBJECT IDENTIFIER ANY-DEFBY-OID} ";
    EXPECT_EQ(
        outline,
        "EnvelopedData{CMSVersion RecipientInfos{"
        "KeyTransRecipientInfo{CMSVersion " +
            issuer + algorithm +
            "EncryptedKey} "
            "KeyAgreeRecipientInfo{CMSVersion "
            "EXPLICIT{OriginatorPublicKey{AlgorithmIdentifier{OBJECT IDENTIFIER} BIT STRING}}" +
            algorithm + "RecipientEncryptedKeys{RecipientEncryptedKey{" + issuer +
            " EncryptedKey}}} "
            "KEKRecipientInfo{CMSVersion KEKIdentifier{OCTET STRING} "
            "KeyEncryptionAlgorithmIdentifier{OBJECT IDENTIFIER} EncryptedKey} "
            "PasswordRecipientInfo{CMSVersion "
            "KeyDerivationAlgorithmIdentifier{OBJECT IDENTIFIER PBKDF2-params{OCTET STRING "
            "INTEGER}}" +
            algorithm +
            "EncryptedKey}} "
            "EncryptedContentInfo{ContentType "
            "ContentEncryptionAlgorithmIdentifier{OBJECT IDENTIFIER ANY-DEFBY-OID} "
            "OCTET STRING}}");
}

TEST(AsnDecode, TakesEveryFormOfHeaderAndRefusesBrokenOnes) {
    // Eight length octets after 0488 are accepted, but nine after 0489 are refused although they
    // too spell the length 1.
    const struct {
        std::string encoding;
        twcStatus_t status;
        // Left empty for inputs that fail, because a failed decode must leave no values behind.
        std::string outline{};
        // With BIT_STRING, 030500040201ff has a child because after the zero count of unused bits
        // 04 02 01 ff fills the rest exactly. One unused bit, or an inner length of 3 where two
        // octets remain, leaves a plain BIT STRING.
        const twcASNType_t* type = nullptr;
    } cases[] = {
        {"", TWC_STATUS_END},
        {"05", TWC_STATUS_SHORT_INPUT},
        {"0500", TWC_STATUS_OK, "ANY"},
        {"0501", TWC_STATUS_LENGTH_MISMATCH},
        // high tag numbers
        {"1f810000", TWC_STATUS_OK, "ANY"},
        {"1f81", TWC_STATUS_SHORT_INPUT},
        {"1f8fffffff7f00", TWC_STATUS_OK, "ANY"},
        {"1f908080800000", TWC_STATUS_SHORT_INPUT},
        // long lengths
        {"048200050102030405", TWC_STATUS_OK, "ANY"},
        {"0488000000000000000101", TWC_STATUS_OK, "ANY"},
        {"0488ffffffffffffffff01", TWC_STATUS_LENGTH_MISMATCH},
        {"048900000000000000000101", TWC_STATUS_SHORT_INPUT},
        {"04ff01", TWC_STATUS_SHORT_INPUT},
        {"0482ff", TWC_STATUS_SHORT_INPUT},
        // indefinite lengths
        {"308005000000", TWC_STATUS_OK, "ANY{ANY}"},
        {"3080308002010500000000", TWC_STATUS_OK, "ANY{ANY{ANY}}"},
        {"300a30800500000002020001", TWC_STATUS_OK, "ANY{ANY{ANY} ANY}"},
        {"30803080050000000500", TWC_STATUS_FAILED},
        {"3080050000", TWC_STATUS_FAILED},
        {"3080040500000000", TWC_STATUS_FAILED},
        {"308004800000", TWC_STATUS_SHORT_INPUT},
        // BIT STRINGs, whose bits may be an encoding
        {"2305030300aabb", TWC_STATUS_BAD_FORMAT},
        {"0300", TWC_STATUS_SHORT_INPUT},
        {"030100", TWC_STATUS_OK, "BIT STRING", &twcASNTypeBIT_STRING},
        {"030500040201ff", TWC_STATUS_OK, "BIT STRING{ANY}", &twcASNTypeBIT_STRING},
        {"030501040201fe", TWC_STATUS_OK, "BIT STRING", &twcASNTypeBIT_STRING},
        {"030500040301ff", TWC_STATUS_OK, "BIT STRING", &twcASNTypeBIT_STRING},
        // bits that look like the start of an element whose end, known from outside, is beyond them
        {"3080a1803022"
         "23041f" +
             std::string(62, '0') + "30800500000000000000",
         TWC_STATUS_OK, "DistributionPoint{ReasonFlags}", &twcASNTypeX509DistributionPoint},
        // members
        {"3000", TWC_STATUS_OK, "Extensions", &twcASNTypeX509Extensions},
        {"3000", TWC_STATUS_OK, "BasicConstraints", &twcASNTypeX509BasicConstraints},
        {"3000", TWC_STATUS_END, "", &twcASNTypeX509Validity},
        {"30080101ff0201000500", TWC_STATUS_OK, "BasicConstraints{BOOLEAN INTEGER}",
         &twcASNTypeX509BasicConstraints},
        {"3100", TWC_STATUS_FAILED, "", &twcASNTypeX509Validity},
        {"0400", TWC_STATUS_FAILED, "", &twcASNTypeX509Time},
    };
    for (const auto& test : cases) {
        const Decoded decoded(test.type, bytes(test.encoding));
        EXPECT_EQ(decoded.status, test.status) << test.encoding;
        EXPECT_EQ(decoded.outline(), test.outline) << test.encoding;
        decoded.expectNested();
    }
    // A high tag number is read in groups of seven bits: after 1f, the octets 81 00 give 1 * 128 +
    // 0 = 128, and the last 00 is the length.
    const Decoded number(nullptr, bytes("1f810000"));
    EXPECT_EQ(twcpASNObjectValue(&number.object, 0)->number, 128u);
}

TEST(AsnDecode, StopsWhereNestingNeverEnds) {
    // All openings come first, then all ends: two levels give 30 80 30 80 00 00 00 00.
    const auto nested = [](std::size_t levels, Bytes open, const Bytes& close) {
        Bytes out;
        for (std::size_t i = 0; i < levels; ++i) out.insert(out.end(), open.begin(), open.end());
        for (std::size_t i = 0; i < levels; ++i) out.insert(out.end(), close.begin(), close.end());
        return out;
    };
    EXPECT_EQ(Decoded(nullptr, nested(100, {0x30, 0x80}, {0, 0})).status, TWC_STATUS_OK);
    // Depth that the input decides must end in a status, not in an exhausted stack.
    EXPECT_EQ(Decoded(nullptr, nested(100000, {0x30, 0x80}, {0, 0})).status,
              TWC_STATUS_STACK_DEPTH);
    EXPECT_EQ(Decoded(nullptr, nested(100000, {0x30, 0x80}, {})).status, TWC_STATUS_FAILED);
    Bytes definite;
    // Grows from the inside out: 30 00, then 30 02 30 00 and so on. Definite lengths need no end
    // marks, so the limit has to hold for this form as well.
    for (int i = 0; i < 5000; ++i) definite = element(0x30, definite);
    EXPECT_EQ(Decoded(nullptr, definite).status, TWC_STATUS_STACK_DEPTH);
}

// An unknown identifier between a known one and a value once made the value be read as what the
// known one defines.
TEST(AsnDecode, TheNearestIdentifierDefinesAnyValue) {
    const Bytes keyUsage = bytes("0603551d0f"), altName = bytes("0603551d11");
    const Bytes unknown = bytes("06032a0304"), text = element(0x0C, std::string("text"));
    const Bytes otherName = element(0x30, element(0xA0, unknown, element(0xA0, text)));
    const Decoded extensions(&twcASNTypeX509Extensions,
                             element(0x30, element(0x30, keyUsage, element(4, bytes("030205a0"))),
                                     element(0x30, unknown, element(4, std::string("no encoding"))),
                                     element(0x30, altName, element(4, otherName))));
    EXPECT_EQ(extensions.outline(),
              "Extensions{Extension{OBJECT IDENTIFIER OCTET STRING{KeyUsage}} "
              "Extension{OBJECT IDENTIFIER OCTET STRING} "
              "Extension{OBJECT IDENTIFIER OCTET STRING{SubjectAltName{AnotherName{OBJECT "
              "IDENTIFIER EXPLICIT{ANY-DEFBY-OID}}}}}}");

    const Bytes country = element(0x30, bytes("0603550406"), element(0x13, std::string("RU")));
    const Decoded name(&twcASNTypeX509Name,
                       element(0x30, element(0x31, country, element(0x30, unknown, text))));
    EXPECT_EQ(name.outline(),
              "RDNSequence{RelativeDistinguishedName{AttributeTypeAndValue{AttributeType "
              "X520countryName} AttributeTypeAndValue{AttributeType AttributeValue}}}");
}

// Builds a list without a version and with an empty issuer. The argument goes in as it is, so it
// may be missing, broken or more than one element.
Bytes revocationList(const Bytes& revokedCertificates) {
    const Bytes algorithm = bytes("300a06082a85030701010302"),
                time = bytes("170b333030313031303030305a");
    const Bytes body = element(0x30, algorithm, bytes("3000"), time, time, revokedCertificates);
    return element(0x30, body, algorithm, bytes("030100"));
}

TEST(AsnDecode, RevokedCertificatesAreReadWholeOrNotAtAll) {
    // One entry takes 18 octets: the header 30 10, three for the serial number and thirteen for
    // the date. Two make 36, or 0x24, the length in the accepted case; 0x25 asks for one octet
    // more than there is, and 0x13 takes in a lone 30 that has no length.
    const std::string good = "3010020101170b333030313031303030305a";
    const struct {
        std::string entries;
        twcStatus_t status;
    } cases[] = {
        {"", TWC_STATUS_OK},
        {"3000", TWC_STATUS_OK},
        {"3024" + good + good, TWC_STATUS_OK},
        {"3017" + good + "3003020102", TWC_STATUS_END},  // without a date
        {"3014" + good + "0500", TWC_STATUS_FAILED},
        {"05003012" + good, TWC_STATUS_FAILED},
        {"a0023000", TWC_STATUS_OK},
        {"3013" + good + "30", TWC_STATUS_SHORT_INPUT},
        {"3025" + good + good, TWC_STATUS_LENGTH_MISMATCH},
    };
    for (const auto& test : cases)
        EXPECT_EQ(
            Decoded(&twcASNTypeX509CertificateList, revocationList(bytes(test.entries))).status,
            test.status)
            << test.entries;

    // Broken extensions of an entry leave the entry.
    const Decoded entry(&twcASNTypeX509RevokedCertificate,
                        bytes("3016020101170b333030313031303030305a300430020500"));
    // The extension holds 0500 where an identifier belongs, so the extensions are gone from the
    // outline while serial number and date remain.
    EXPECT_EQ(entry.outline(), "RevokedCertificate{CertificateSerialNumber UTCTime}");
}

TEST(AsnDecode, TakesTimeInProportionToTheSize) {
    const Bytes reason = bytes("0603551d15"), value = bytes("04030a0101");
    const Bytes entry = element(0x30, bytes("020101"), bytes("170b333030313031303030305a"),
                                element(0x30, element(0x30, reason, value)));
    Bytes entries;
    // No time is measured; work that grew with the square of 100000 entries would show as a test
    // that hardly ends.
    for (int i = 0; i < 100000; ++i) entries.insert(entries.end(), entry.begin(), entry.end());
    const Decoded list(&twcASNTypeX509CertificateList, revocationList(element(0x30, entries)));
    ASSERT_EQ(list.status, TWC_STATUS_OK);
    // An entry yields eight values: itself, serial number, date, extension list, extension,
    // identifier, OCTET STRING and the reason in it. That makes 800000, and the values around the
    // entries push the count above it.
    EXPECT_GT(list.object.values.count, 800000u);
}

TEST(AsnDecode, SurvivesDamagedSamples) {
    const auto set = testbed::certificates("2012-256");
    const auto x509 = load("x509");
    const struct {
        const twcASNType_t* type;
        Bytes encoding;
    } samples[] = {
        {&twcASNTypePKCS10CertificationRequest, base64(x509[0])},
        {&twcASNTypeX509Certificate, base64(x509[1])},
        {&twcASNTypeX509CertificateList, base64(x509[2])},
        {&twcASNTypePKCS10CertificationRequest, base64(x509[3])},
        {&twcASNTypeX509Certificate, base64(x509[4])},
        {&twcASNTypeX509CertificateList, base64(x509[5])},
        {nullptr, base64(load("pfx")[0], "pfx")},
        {&twcASNTypeX509Certificate, base64(load("pfx")[0], "certificate")},
        {&twcASNTypeX509CertificateList, testbed::read(set / "intermediate.crl")},
        {&twcASNTypePKCS7ContentInfo, testbed::read(set / "user.p7b")},
    };
    for (const auto& [type, encoding] : samples) {
        // A sample must decode while intact, otherwise the refusals below would prove nothing.
        ASSERT_EQ(Decoded(type, encoding).status, TWC_STATUS_OK);
        der::damage(encoding, [&](const Bytes& damaged) {
            const Decoded decoded(type, damaged);
            // A copy of another length must be refused. One of the same length may still decode,
            // for example when only a content octet has changed, but what it yields must be nested
            // properly.
            EXPECT_TRUE(damaged.size() == encoding.size() || decoded.status != TWC_STATUS_OK);
            decoded.expectNested();
        });
    }
}

TEST(AsnEncode, WritesWhatOpensslReads) {
    const Bytes oid = bytes("06032a0304"), one = bytes("01"), null = bytes("0500"), key(200, 0xAA);
    const Bytes encoding = twc::element(
        twcASNTypeSEQUENCE,
        {oid, twc::element(twcASNTypeBIT_STRING, {twc::element(twcASNTypeOCTET_STRING, {key})}),
         twc::element(twcASNTypePKCS10TaggedAttributes,
                      {twc::element(twcASNTypeSET_OF, {twc::element(twcASNTypeINTEGER, {one})})}),
         null});
    // The BIT STRING holds 1 + 4 + 200 = 205 octets, or 0xcd: a zero for no unused bits, put there
    // by the encoder, then the inner header and the key. The outer length is 5 + 209 + 7 + 2 =
    // 223, or 0xdf.
    EXPECT_EQ(hex(encoding),
              "308200df06032a0304038200cd00048200c8" + hex(key) + "a00531030201010500");

    const testbed::TemporaryFolder folder;
    // The stream is a temporary, so the file is closed at the end of this statement, before
    // openssl opens it.
    std::ofstream(folder.path() / "der", std::ios::binary)
        .write(reinterpret_cast<const char*>(encoding.data()),
               static_cast<std::streamsize>(encoding.size()));
    testbed::run("openssl asn1parse -inform DER -in " + (folder.path() / "der").string());
}

TEST(AsnEncode, LengthsTakeOneTwoOrThreeOctets) {
    // The sizes sit where the form changes: 127 is the last with one octet, 65534 the last with
    // 82, and 65535 already takes 83 with three octets.
    for (const auto& [size, header] :
         std::map<std::size_t, std::string>{{127, "047f"},
                                            {128, "04820080"},
                                            {65534, "0482fffe"},
                                            {65535, "048300ffff"},
                                            {0xFFFFFE, "0483fffffe"}}) {
        const Bytes encoding = twc::element(twcASNTypeOCTET_STRING, {Bytes(size)});
        EXPECT_EQ(encoding.size(), size + header.size() / 2);
        EXPECT_EQ(hex(std::span(encoding).first(header.size() / 2)), header);
    }
    // The limit is exclusive: 0xFFFFFE octets still encode, one more throws.
    EXPECT_THROW(twc::element(twcASNTypeOCTET_STRING, {Bytes(0xFFFFFF)}), std::length_error);
}

TEST(AsnTime, ChecksEveryFieldAsItIsWritten) {
    const twcASNType_t &utc = twcASNTypeUTCTime, &general = twcASNTypeGeneralizedTime;
    // Two-digit years up to 49 belong to 20xx and from 50 to 19xx. UTCTime may leave out the
    // seconds but not the minutes; GeneralizedTime is refused without the closing Z, and its
    // fraction is dropped. Days are checked against month and year, so 29 February passes in 2024
    // and fails in 2023.
    const struct {
        const twcASNType_t& type;
        std::string text;
        const char* time;  // null: refused
    } cases[] = {
        {utc, "491231235959Z", "2049-12-31 23:59:59"},
        {utc, "500101000000Z", "1950-01-01 00:00:00"},
        {utc, "2402291200Z", "2024-02-29 12:00:00"},
        {utc, "240229120000+0330", "2024-02-29 15:30:00"},
        {utc, "2402291200-1300", "2024-02-29 -1:00:00"},
        {general, "20240229120000Z", "2024-02-29 12:00:00"},
        {general, "99991231235959Z", "9999-12-31 23:59:59"},
        {general, "20240229120000.123Z", "2024-02-29 12:00:00"},
        {general, "20240229120000.123", nullptr},
        {general, "202402291200", nullptr},
        {general, "2024022912000", nullptr},
        {general, "2024022912000aZ", nullptr},
        {utc, "24022912Z", nullptr},
        {utc, "240229120000+03300", nullptr},
        {utc, "241301000000Z", nullptr},
        {utc, "240001000000Z", nullptr},
        {utc, "230229000000Z", nullptr},
        {utc, "240431000000Z", nullptr},
        {utc, "240401240000Z", nullptr},
        {utc, "240401006000Z", nullptr},
        {utc, "240401000060Z", nullptr},
        {utc, "240401000000+2400", nullptr},
        {utc, "240401000000+0", nullptr},
        {utc, "2404010000-1Z", nullptr},
    };
    for (const auto& [type, text, expected] : cases) {
        // In memory of exactly its size, so that the sanitizers see a read beyond it.
        const Bytes content(text.begin(), text.end());
        twcASNValue_t value{};
        value.type = &type;
        value.content = view(content);
        tm time;
        EXPECT_EQ(asnp_time2tm(&time, &value), expected ? TWC_STATUS_OK : TWC_STATUS_SHORT_INPUT)
            << text;
        // The time was not initialised, so its fields must not be read after a refusal.
        if (!expected) continue;
        char written[64];
        std::snprintf(written, sizeof written, "%d-%02d-%02d %02d:%02d:%02d", time.tm_year + 1900,
                      time.tm_mon + 1, time.tm_mday, time.tm_hour, time.tm_min, time.tm_sec);
        EXPECT_STREQ(written, expected) << text;
    }
}

}  // namespace
