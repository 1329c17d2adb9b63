/*
 * Checks CMS messages for three sets of algorithms, with OpenSSL as the second opinion, and the
 * helpers that turn text into attributes. A test builds a block of attributes, signs it in place,
 * wraps it into a message and then parses and checks that; each step needs the result of the one
 * before. `Kind` chooses between the two families of functions and passes the size along, while
 * the fixture seeds the generator and runs the OpenSSL command.
 */
#include "quelcrypt/cms.h"

#include "containers/quelcrypt/tests/keys.h"
#include "quelcrypt/encoding.h"
#include "quelcrypt/library.h"
#include "testbed/der.h"

using vectors::Bytes, vectors::hex;

namespace {

// No quote, backslash or percent sign may come in here: the text also goes through a shell and its
// printf.
const std::string content = "What is signed\n";
// A signing time; its value is a UTCTime.
const std::string signing_time = "1.2.840.113549.1.9.5:Fw0yNjEyMjUwMDAwMDBa";
const std::string short_attribute = "1.2:BQA=";

std::span<const std::uint8_t> bytesOf(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

/// One generation of algorithms, with a signer of the testbed.
struct Kind {
    const char* set;
    std::uint8_t size;  // 0 for the older generation
    // Bytes of the private key; a signature takes twice as many, so 64 or 128.
    std::size_t length;

    std::filesystem::path file(const std::string& name) const {
        return testbed::certificates(set) / name;
    }
    Bytes certificate() const { return testbed::read(file("user.cer")); }

    // Starts from zeros, so that behind a 32-byte key the rest of the structure has a known value.
    TSecretKey key() const {
        TSecretKey out{};
        std::ranges::copy(privateKey(file("user.key"), length), out.bytes);
        return out;
    }

    // The call with null only asks for room, and its answer is an upper bound. The second call
    // returns the true length, and the block is cut to it because callers hand on `block.size()`
    // and count the signature's place from the end.
    Bytes block(const std::string& signed_text, const std::string& unsigned_text = {}) const {
        const auto create = [&](std::uint8_t* out) {
            return size ? CMS_create_SignedAttr_2012(signed_text.data(), signed_text.size(),
                                                     unsigned_text.data(), unsigned_text.size(),
                                                     out, size)
                        : CMS_create_SignedAttr(signed_text.data(), signed_text.size(),
                                                unsigned_text.data(), unsigned_text.size(), nullptr,
                                                0, out);
        };
        Bytes out(create(nullptr));
        const std::size_t length = create(out.data());
        EXPECT_LE(length, out.size());
        out.resize(length);
        return out;
    }

    // Fills the signature into the block itself and returns the library's status, 0 for success.
    // Only a pointer goes along, so the end of the block has to follow from its own contents.
    int sign(Bytes& block) const {
        const TSecretKey secret = key();
        return size ? CMS_sig_SignedAttr_2012(block.data(), content.data(), content.size(), &secret,
                                              size)
                    : CMS_sig_SignedAttr(block.data(), content.data(), content.size(),
                                         reinterpret_cast<const type_u256*>(&secret));
    }

    Bytes message(const Bytes& block, std::string_view inside, bool include) const {
        const Bytes signer = certificate();
        // An empty view may still have a pointer, so null is passed explicitly to make the message
        // detached.
        const auto* data = inside.empty() ? nullptr : inside.data();
        const auto create = [&](std::uint8_t* out) {
            return size
                       ? CMS_SignedData_create_2012(data, inside.size(), block.data(), block.size(),
                                                    signer.data(), include, out, size)
                       : CMS_SignedData_create(data, inside.size(), block.data(), block.size(),
                                               signer.data(), include, out);
        };
        Bytes out(create(nullptr));
        EXPECT_EQ(create(out.data()), out.size());
        return out;
    }

    // The answers met in these tests are 5 for a good signature, 6 for one that does not fit, and
    // 4 when there is neither content nor signed attributes to go by.
    int check(const cms_signed_data_t& parts, std::string_view data) const {
        const Bytes signer = certificate();
        return size ? CMS_SignedData_check_2012(parts.signedAttrs, nullptr, data.data(),
                                                data.size(), signer.data(), parts.signature)
                    : CMS_SignedData_check(parts.signedAttrs, nullptr, data.data(), data.size(),
                                           signer.data(),
                                           reinterpret_cast<const type_u512*>(parts.signature));
    }
};

class Cms : public testing::TestWithParam<Kind> {
protected:
    Cms() {
        const Bytes seed(40, 5);
        EXPECT_EQ(PRNG_init(seed.data()), 0);
    }

    /// What OpenSSL takes for the content. Throws when it refuses the message.
    std::string verifyWithOpenSsl(const Bytes& message, const std::string& detached = {}) const {
        const auto write = [&](const std::string& name, std::span<const std::uint8_t> bytes) {
            const std::string file = folder.path() / name;
            // The stream is a temporary that closes at the end of this statement, so the file is
            // complete before the command reads it.
            std::ofstream(file, std::ios::binary)
                .write(reinterpret_cast<const char*>(bytes.data()), bytes.size());
            return file;
        };
        const std::string out = folder.path() / "out",
                          data = detached.empty()
                                     ? ""
                                     : " -content " + write("content", bytesOf(detached));
        // The certificate is given with -certfile because detached messages are built without it.
        // With -binary OpenSSL leaves line ends alone, and -purpose any keeps it from refusing the
        // certificate for its intended use.
        testbed::run("openssl cms -verify -binary -purpose any -inform DER -in " +
                     write("message", message) + data + " -certfile " +
                     kind.file("user.pem").string() + " -CAfile " + kind.file("root.pem").string() +
                     " -out " + out);
        const Bytes found = testbed::read(out);
        return {found.begin(), found.end()};
    }

    const Kind& kind = GetParam();
    const testbed::TemporaryFolder folder;
};

TEST_P(Cms, OpenSslAcceptsWhatIsSigned) {
    for (const std::string& text :
         {std::string(), signing_time, signing_time + "&" + short_attribute})
        for (const bool detached : {false, true}) {
            SCOPED_TRACE(text + (detached ? " detached" : ""));
            Bytes block = kind.block(text, text.empty() ? "" : short_attribute);
            ASSERT_EQ(kind.sign(block), 0);
            // Detached also means without a certificate here, so both optional parts are missing
            // at once.
            const Bytes message = kind.message(block, detached ? "" : content, !detached);
            EXPECT_EQ(verifyWithOpenSsl(message, detached ? content : ""), content);

            const auto parts = CMS_SignedData_parse(message.data());
            EXPECT_EQ(parts.error, 0);
            EXPECT_EQ(CMS_get_version(message.data()), kind.size + 1);
            EXPECT_EQ(parts.signedAttrs == nullptr, text.empty());
            EXPECT_EQ(parts.cert == nullptr, detached);
            EXPECT_EQ(std::string(parts.content, parts.content + parts.contentLen),
                      detached ? "" : content);
            EXPECT_EQ(kind.check(parts, content), 5);

            // Another content, under a signature that stays right for the attributes.
            EXPECT_EQ(kind.check(parts, "What was signed\n"), 6);
            // This view is empty, but its pointer is not null. With attributes it counts as any
            // other wrong content; without them the answer is 4.
            EXPECT_EQ(kind.check(parts, std::string_view(content).substr(0, 0)),
                      text.empty() ? 4 : 6);
            if (!detached) {
                Bytes forged = message;
                forged[parts.content - message.data()] ^= 1;
                EXPECT_ANY_THROW(verifyWithOpenSsl(forged));
            }
            // Comes last because it spoils the signature that the checks above need.
            parts.signature[3] ^= 1;
            EXPECT_EQ(kind.check(parts, content), 6);
        }
}

TEST_P(Cms, AcceptsWhatOpenSslSigns) {
    const std::string file = folder.path() / "message";
    // With -nodetach the content goes into the message, and -binary keeps its newline a single
    // byte.
    testbed::run("printf '" + content +
                 "' | openssl cms -sign -binary -nodetach -outform DER -signer " +
                 kind.file("user.pem").string() + " -inkey " + kind.file("user.key").string() +
                 " -out " + file);
    const Bytes message = testbed::read(file);
    EXPECT_EQ(CMS_get_version(message.data()), kind.size + 1);
    const auto parts = CMS_SignedData_parse(message.data());
    ASSERT_EQ(parts.error, 0);
    EXPECT_EQ(std::string(parts.content, parts.content + parts.contentLen), content);
    EXPECT_EQ(Bytes(parts.cert, parts.cert + parts.certLen), kind.certificate());
    EXPECT_EQ(kind.check(parts, content), 5);
}

// Signs and checks a given digest in place of the content. `other` differs from `digest` in one
// byte, which is enough for a 6.
TEST_P(Cms, SignsAndVerifiesDigests) {
    const TSecretKey key = kind.key();
    const Bytes certificate = kind.certificate();
    THash digest{{1, 2, 3}}, other{{1, 2, 4}};
    for (const std::string& text : {std::string(), signing_time}) {
        Bytes block = kind.block(text);
        // Attributes stand at the start of the block and, with no unsigned ones asked for, the
        // signature ends it. Signing writes in place, so pointers taken before it remain good.
        const std::uint8_t* attributes = text.empty() ? nullptr : block.data();
        const std::uint8_t* signature = &*block.end() - 2 * kind.length;
        const auto check = [&](const THash* given) {
            return kind.size ? CMS_SignedData_check_hash_2012(attributes, nullptr, given,
                                                              certificate.data(), signature)
                             : CMS_SignedData_check_hash(
                                   attributes, nullptr, given, 32, certificate.data(),
                                   reinterpret_cast<const type_u512*>(signature));
        };
        EXPECT_EQ(kind.size ? CMS_sig_SignedAttr_hash_2012(block.data(), &digest, &key, kind.size)
                            : CMS_sig_SignedAttr_hash(block.data(),
                                                      reinterpret_cast<const type_u256*>(&digest),
                                                      reinterpret_cast<const type_u256*>(&key)),
                  0);
        EXPECT_EQ(check(&digest), 5);
        EXPECT_EQ(check(&other), 6);
        // Signed attributes carry a digest of their own under the signature, so the check gives 5
        // even without one from the caller. With no attributes nothing is left to compare.
        EXPECT_EQ(check(nullptr), text.empty() ? 4 : 5);
    }
}

// The lambda refers to `block`, so each case damages the block itself, and `whole` restores it
// before the next.
TEST_P(Cms, RefusalsLeaveTheBlockAsItIs) {
    Bytes block = kind.block(signing_time);
    const auto refused = [&](int code) {
        const Bytes before = block;
        EXPECT_EQ(kind.sign(block), code);
        EXPECT_EQ(block, before);
    };
    Bytes whole = block;
    block[0] = 0x30;
    refused(2);
    block = whole;
    // A messageDigest with another number is none.
    const auto* digest = CMS_SignedAttr_find_msg_digest_value_field(block.data());
    ASSERT_NE(digest, nullptr);
    // Going back from the digest come its length and tag, the length and tag of the set, and fifth
    // the last byte of the attribute's number. The flipped bit turns 1.2.840.113549.1.9.4 into
    // 1.2.840.113549.1.9.5.
    block[digest - block.data() - 5] ^= 1;
    refused(2);
    block = whole;
    block[block.size() - 2 * kind.length - 1] ^= 1;  // the signature's length
    refused(2);
    block = whole;
    // After the cleanup signing answers 1. The library must be set up again below, or later tests
    // in this program would be refused alike.
    TWC_to_QUEL_cleanup();
    refused(1);
    TWC_to_QUEL_init();
}

INSTANTIATE_TEST_SUITE_P(, Cms,
                         testing::Values(Kind{"2001", 0, 32}, Kind{"2012-256", 1, 32},
                                         Kind{"2012-512", 2, 64}),
                         [](const auto& info) {
                             // Googletest allows only letters, digits and underscores in these
                             // names, so 2012-256 becomes Gost2012256.
                             std::string name = info.param.set;
                             std::erase(name, '-');
                             return "Gost" + name;
                         });

TEST(CmsText, AttributesFromText) {
    const auto attributes = [](const std::string& text) {
        Bytes out(CMS_create_Attr(text.data(), text.size(), nullptr));
        EXPECT_EQ(CMS_create_Attr(text.data(), text.size(), out.data()), out.size());
        return hex(out);
    };
    // 30 07 wraps 06 01 2a, the number 1.2 as 1 * 40 + 2 = 42, and 31 02 05 00, a set with the
    // decoded value.
    const std::string first = "300706012a31020500",
                      time = "301c06092a864886f70d010905310f170d3236313232353030303030305a";
    // One separator at the end is allowed. Anything wrong empties the whole result: of two good
    // attributes around a double separator not even the first remains.
    const std::pair<std::string, std::string> cases[] = {
        {"", ""},
        {short_attribute, first},
        {short_attribute + "&", first},
        {signing_time + "&" + short_attribute, time + first},
        // Malformed
        {"1.2", ""},
        {".3:BQ==", ""},
        {"1" + std::string(200, '.') + ":BQA=", ""},
        {"1.2:", ""},
        {"1:BQA=", ""},
        {"1.x:BQA=", ""},
        {"1.2:BQA", ""},
        {"1.2:====", ""},
        {"1.2:B*A=", ""},
        {short_attribute + "&&" + short_attribute, ""},
        {std::string(256, '1') + ".2:BQA=", ""},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(attributes(text), expected) << text;

    // The answer is a set of bits, 1 for contentType and 2 for messageDigest, so both give 3 even
    // with the second named first. A name counts without a value too, but only whole: 1.9.33 is
    // not 1.9.3.
    const std::pair<std::string, int> names[] = {
        {"", 0},
        {"1.2.840.113549.1.9.3:BQA=", 1},
        {"1.2:BQA=&1.2.840.113549.1.9.4", 2},
        {"1.2.840.113549.1.9.4:BQA=&1.2.840.113549.1.9.3:BQA=", 3},
        {"1.2.840.113549.1.9.33:BQA=", 0},
    };
    for (const auto& [text, found] : names)
        EXPECT_EQ(CMS_check_SignedAttr(text.data(), text.size()), found) << text;

    // The two sums for text that is not empty add 141: 100 gives 241 and 65459 gives 65600. One
    // byte more gives 0, and so does 0xFFFFFFFF, where a 32-bit sum would wrap round to 140.
    EXPECT_EQ(CMS_SignedAttr_buffer_len(0), 66u);
    EXPECT_EQ(CMS_SignedAttr_buffer_len(100), 241u);
    EXPECT_EQ(CMS_SignedAttr_buffer_len(65459), 65600u);
    EXPECT_EQ(CMS_SignedAttr_buffer_len(65460), 0u);
    EXPECT_EQ(CMS_SignedAttr_buffer_len(0xFFFFFFFF), 0u);

    // By length, and otherwise in their order.
    Bytes elements = vectors::bytes("04030102030401050500040109");
    // The sizes 5, 3, 2, 3 become 2, 3, 3, 5, and 04 01 05 stays ahead of 04 01 09.
    CMS_DER_SetOf_sort(elements.data(), elements.size());
    EXPECT_EQ(hex(elements), "05000401050401090403010203");
}

// The text is found in a contentType attribute whose set holds a SEQUENCE of a number and an octet
// string. A bare number there, as is usual in CMS, gives an empty text.
TEST(CmsText, MimeType) {
    using namespace der;
    const Bytes type = vectors::bytes("06092a864886f70d010903"), id = vectors::bytes("06012a");
    const auto find = [](const Bytes& attributes) {
        const cms_text_t found = CMS_SignedAttr_MIME_type(attributes.data());
        return std::string(found.text, found.text + found.length);
    };
    const Bytes text = element(4, std::string("text/plain"));
    EXPECT_EQ(find(element(0xA0, sequence(id, element(0x31, id)),
                           sequence(type, element(0x31, sequence(id, text))))),
              "text/plain");
    EXPECT_EQ(find(element(0xA0, sequence(type, element(0x31, id)))), "");
    EXPECT_EQ(find(element(0xA0, sequence(id, element(0x31, id)))), "");
}

}  // namespace
