/*
 * Checks the certificate functions against certificates of the testbed and against elements built
 * in memory. For the testbed's sets, openssl supplies the public key to compare with, while
 * versions, curves and verdicts stand in a table. The built elements hold only as much as the
 * function under test reads, which makes odd versions, times, names and lengths easy to produce.
 * Results point into the certificate they were read from, so the tests keep its bytes in a
 * variable while they look at such results.
 */
#include "quelcrypt/x509.h"

#include "testbed/certificates/openssl.h"
#include "testbed/der.h"

using namespace der;
using vectors::bytes, vectors::hex;

namespace {

std::string text(const x_509_value_t& value) {
    return {value.value, value.value + value.length};
}

std::string text(const x_509_ref_t& reference) {
    return {reference.element, reference.element + reference.length};
}

// The last column is what x_509_check_certificate answers. It hashes with GOST R 34.11-94 and
// takes its curve from x_509_get_open_key_parametrs_ds, so it accepts the 2001 set only. A curve
// of 255 means that the function asked does not know the identifier: each set is known to at most
// one of the two curve functions.
TEST(X509, CertificatesOfTheTestbed) {
    const struct {
        const char* set;
        std::size_t key_length;
        int version, curve, curve_512, valid;
    } cases[] = {
        {"2001", 64, 1, 1, 255, 1},
        {"2012-256", 64, 2, 1, 255, 0},
        {"2012-256-b", 64, 2, 255, 255, 0},
        {"2012-512", 128, 3, 255, 1, 0},
    };
    for (const auto& [set, key_length, version, curve, curve_512, valid] : cases) {
        SCOPED_TRACE(set);
        const auto folder = testbed::certificates(set);
        const Bytes user = testbed::read(folder / "user.cer"),
                    root = testbed::read(folder / "root.cer");
        const std::uint8_t* certificate = user.data();
        EXPECT_EQ(x_509_get_certificate_length(certificate), user.size());
        EXPECT_EQ(x_509_get_gost_version(certificate), version);
        EXPECT_EQ(x_509_get_open_key_parametrs_ds(certificate), curve);
        EXPECT_EQ(x_509_get_open_key_parametrs_ds_512bit(certificate), curve_512);
        // Bits 0 and 4, digital signature and key agreement.
        EXPECT_EQ(x_509_get_key_usage(certificate), 0x11u);

        // The DER of a public key ends with the raw key, so its last 64 or 128 bytes are what
        // x_509_get_open_key has to point at.
        const std::string public_key = testbed::run("openssl x509 -noout -pubkey -inform DER -in " +
                                                    (folder / "user.cer").string() +
                                                    " | openssl pkey -pubin -outform DER | "
                                                    "tail -c " +
                                                    std::to_string(key_length));
        const std::uint8_t* key = x_509_get_open_key(certificate);
        ASSERT_NE(key, nullptr);
        EXPECT_EQ(std::string(key, key + key_length), public_key);

        EXPECT_EQ(x_509_check_certificate(certificate, root.data()), valid);
        EXPECT_EQ(x_509_check_certificate(root.data(), nullptr), valid);
        // Without an issuer the certificate's own key is used. That suits the root, which signed
        // itself, but not the user's certificate.
        EXPECT_EQ(x_509_check_certificate(certificate, nullptr), 0);
        Bytes changed = user;
        // Byte 20 lies behind the headers of the certificate and of its signed part, so the change
        // touches what the signature covers.
        changed[20] ^= 1;
        EXPECT_EQ(x_509_check_certificate(changed.data(), root.data()), 0);

        const auto fields = x_509_get_field_pointers(certificate);
        const auto subject = x_509_parse_Name_field(fields.subject.element),
                   issuer = x_509_parse_Name_field(fields.issuer.element);
        EXPECT_EQ(text(subject.name), "Пользователь");
        EXPECT_EQ(text(subject.e_mail), "user@gateway.test");
        EXPECT_EQ(text(issuer.name), "Корневой");
        EXPECT_EQ(text(issuer.country) + text(issuer.org_name), "RUTest");
        EXPECT_EQ(text(fields.subject)[0], 0x30);
        const auto box = x_509_get_textbox_of_cer(certificate);
        // The field is the whole element and the text box holds its content only, hence the two
        // bytes of tag and length to drop.
        EXPECT_EQ(text(fields.serial).substr(2), text(box.serial));
        // 0x1e is 30: two times of 13 characters, each behind a tag 0x17 and a length of 13, which
        // is the character \r.
        EXPECT_EQ(text(fields.validity),
                  "\x30\x1e\x17\r" + text(box.not_before) + "\x17\r" + text(box.not_after));
    }
}

TEST(X509, CurvesByTheirNames) {
    // Three nested sequences stand for the certificate, its signed part and the key's information.
    // Other fields can be left out, since the key is found by its shape and not by its position.
    const auto curve = [](const std::string& id) {
        const Bytes algorithm =
            sequence(bytes("06082a85030701010101"), sequence(element(6, bytes(id))));
        return x_509_get_open_key_parametrs_ds(sequence(sequence(sequence(algorithm))).data());
    };
    EXPECT_EQ(curve("2a850302022302"), 2);
    EXPECT_EQ(curve("2a850302022400"), 1);
    EXPECT_EQ(curve("2a850302022401"), 3);
    // The identifier ends where the curve's number would follow.
    EXPECT_EQ(curve("2a8503020223"), 255);
    EXPECT_EQ(curve("2a8503070102010101"), 255);
}

TEST(X509, FieldsOfOtherCertificates) {
    // Versions and times that some functions do not know.
    const Bytes old = certificate({.version = {}});
    // The version is taken first, so without it reading stops before any field is stored.
    EXPECT_EQ(x_509_get_field_pointers(old.data()).serial.element, nullptr);
    EXPECT_EQ(x_509_get_key_usage(old.data()), 0u);
    const Bytes late = certificate({.notBefore = element(0x18, std::string("20600101000000Z"))});
    const auto box = x_509_get_textbox_of_cer(late.data());
    // The serial number is stored before the time with tag 0x18 stops the reading, so it stays
    // while both times remain empty.
    EXPECT_EQ(box.serial.length, 2);
    EXPECT_EQ(box.not_before.element, nullptr);
    EXPECT_EQ(x_509_get_open_key(late.data()), nullptr);
    EXPECT_EQ(x_509_get_gost_version(late.data()), 0);

    // In 030205a0 the 05 counts unused bits and a0 is 10100000, which reversed is 00000101, or
    // 0x005. In 0303078080 both bytes reverse to 1 and the second moves up by eight: 0x101. The
    // third has no bits, and the last is no bit string.
    const std::pair<std::string, std::uint32_t> usages[] = {
        {"030205a0", 0x005}, {"0303078080", 0x101}, {"030100", 0}, {"0400", 0}};
    for (const auto& [bits, expected] : usages) {
        // Another extension comes first and has to be passed over. The wanted one carries the
        // optional boolean before its value.
        const Bytes other = sequence(bytes("0603551d0e"), element(4, bytes("0400"))),
                    usage = sequence(bytes("0603551d0f"), bytes("0101ff"), element(4, bytes(bits)));
        const Bytes tail = join({element(0x81, Bytes{0}), element(0xA3, sequence(other, usage))});
        EXPECT_EQ(x_509_get_key_usage(certificate({.tail = tail}).data()), expected) << bits;
    }
}

TEST(X509, RepeatedNames) {
    const auto attribute = [](const char* type, const char* value) {
        return sequence(element(6, bytes(type)), element(0x0C, std::string(value)));
    };
    const auto set = [](const auto&... parts) { return element(0x31, parts...); };
    const char *unit = "55040b", *e_mail = "2a864886f70d010901", *common_name = "550403";
    // Of repeated units the first counts, of repeated e-mail addresses the last. The common name
    // is the second attribute of its set, where it is not looked for.
    const Bytes name =
        sequence(set(attribute(unit, "first")), set(attribute(unit, "second")),
                 set(attribute(e_mail, "first"), attribute(common_name, "hidden")),
                 set(attribute(e_mail, "second")), set(attribute("55042e", "qualifier")));
    const auto found = x_509_parse_Name_field(name.data());
    EXPECT_EQ(text(found.org_unit_name), "first");
    EXPECT_EQ(text(found.e_mail), "second");
    EXPECT_EQ(text(found.DNQ), "qualifier");
    EXPECT_EQ(found.name.tag, 0);
    EXPECT_EQ(x_509_parse_Name_field(nullptr).e_mail.tag, 0);
}

TEST(X509, LengthOfAnyElement) {
    // Headers alone suffice, as the content is not read. The fourth announces 65536, which does
    // not fit the 16 bits of the answer, and the last has an indefinite length.
    const std::pair<std::string, int> cases[] = {
        {"3005", 5}, {"30819a", 154}, {"3082012c", 300}, {"3083010000", 0}, {"3080", 0}};
    for (const auto& [element, length] : cases)
        EXPECT_EQ(x_509_get_block_length(bytes(element).data()), length) << element;
    EXPECT_EQ(x_509_get_certificate_length(nullptr), 0u);
    EXPECT_EQ(x_509_get_certificate_length(bytes("3105").data()), 0u);
}

}  // namespace
