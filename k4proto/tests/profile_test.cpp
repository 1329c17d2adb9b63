/*
 * Checks the import of user profiles in versions 3 and 4 and of separate key files. The fixture
 * builds such files from one test user, encrypted under known passwords, and each test imports
 * them, whole or altered. A successful import yields certificates, the document, a name and a key
 * container, which is then opened to prove that its key belongs to the certificate. A refused
 * import must leave the caller's record and the random generator as they were. The last tests
 * cover oversized input, the log, and secrets left in memory.
 */
#include "k4proto/import/profile.h"

#include <twcrypt.h>

#include <nlohmann/json.hpp>

#include "common/keyfile.h"
#include "k4proto/certificates/cert.h"
#include "k4proto/keys/keypair.h"
#include "k4proto/keys/pkey_container.h"
#include "k4proto/keys/twcrypt_random.h"
#include "k4proto/tests/logged.h"
#include "testbed/certificates/openssl.h"
#include "testbed/keys/profiles.h"
#include "testbed/secrets.h"

using namespace k4proto::profile;
using crypto::cryptoError;
using nlohmann::json;
using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

const testbed::User& user() {
    // Built on first use and shared by all tests, so references and views into it stay valid until
    // the program ends.
    static const auto user = testbed::userOf(testbed::certificates("2012-256"));
    return user;
}

Bytes bytesOf(std::string_view text) {
    return {text.begin(), text.end()};
}

template <typename T>
std::vector<T> as(const Bytes& bytes) {
    // Converts byte by byte, because version 4 imports are tested with records of char and version
    // 3 with unsigned char.
    return {bytes.begin(), bytes.end()};
}

/// A record that holds something already, as when a caller tries again.
template <typename T>
ProfileAdaptParams<T> used() {
    // Comparing a record with a second one from here shows whether a refused import touched any
    // field.
    return {{1}, {2}, {3}, "old", L"name"};
}

// The constant members are initialised in the order of their declaration, before the constructor's
// body, and later ones use earlier ones: the documents need the key record, and the files need the
// documents.
class ImportTest : public Logged {
protected:
    ImportTest() {
        EXPECT_EQ(twcAcquire(), TWC_STATUS_OK);
        // Asks for a new generator that has no seed yet. Otherwise a seed left by an earlier test
        // would make isSeeded true from the start.
        crypto::getGostRandom(true);
        seed.assign(user().seed.data(), user().seed.size());
    }
    ~ImportTest() override { twcRelease(); }

    // Passing false looks at the current generator without replacing it.
    static bool isSeeded() { return crypto::getGostRandom(false)->isReady(); }

    /// Whether the password opens the container and the key in it is the certificate's. The seed
    /// must not be the one that served the import.
    template <typename T>
    void expectUsersKey(const std::vector<T>& container, const K4SecContainer& password) const {
        // The container is opened anew through the factory, as a later user of the imported key
        // would do, so both the stored bytes and the password are tested.
        const auto opened = crypto::getCurrenContainerFactory()->create(
            std::vector<char>(container.begin(), container.end()));
        // A failed ASSERT leaves this helper only, and the calling test goes on.
        ASSERT_TRUE(opened);
        K4MaskedSecContainer<32> key;
        K4MaskedSecContainer<40> next;
        EXPECT_EQ(opened->extractPkey(key, password), cryptoError::NoError);
        EXPECT_EQ(opened->extractSeed(next, password), cryptoError::NoError);
        EXPECT_NE(next.body(), K4SecContainer(user().seed));

        crypto::x509Cert certificate;
        K4FixedSecContainer<64> computed, certified;
        EXPECT_TRUE(certificate.loadDer(as<char>(user().certificate)));
        EXPECT_TRUE(certificate.getPublicKey(certified));
        // The public key computed from the extracted private key must equal the one in the
        // certificate, which ties the container to the user.
        EXPECT_TRUE(crypto::generateKeyPair(key, computed));
        EXPECT_EQ(computed, certified);
    }
    static std::int64_t passwordSetTime(const std::vector<char>& container,
                                        const K4SecContainer& password) {
        long time = 0;
        EXPECT_EQ(
            crypto::getCurrenContainerFactory()->create(container)->passwordSetTime(password, time),
            cryptoError::NoError);
        return time;
    }

    const std::string salt{kvr::keyfile::text("profile_salt", 23)};
    const std::array<std::uint8_t, 32> mac = kvr::keyfile::bytes<32>("profile_mac_key"),
                                       mixer = kvr::keyfile::bytes<32>("new_key"),
                                       body = kvr::keyfile::bytes<32>("internal_key");
    const std::array<std::uint8_t, 64> tag = kvr::keyfile::bytes<64>("magic");

    static constexpr std::int64_t setTime = 1'655'526'400;
    // Windows file time: units of 100 nanoseconds since 1601, which is 11,644,473,600 seconds
    // before 1970. Here that gives 13,300,000,000 seconds, or 133,000,000,000,000,000 ticks, and
    // the import has to turn them back into setTime.
    static constexpr std::uint64_t ticks = (setTime + 11'644'473'600) * 10'000'000;
    // Round brackets matter: this is eight bytes of value 9, where braces would make two bytes, 8
    // and 9.
    const testbed::Bytes start = Bytes(8, 9);
    // The private key encrypted under the password "key", with its name and the time the password
    // was set. Both document versions embed this same record.
    const testbed::Bytes record =
        testbed::profileKey(mixer, "key", start, user().key, u"Office", ticks);
    const std::string documentV4 = testbed::documentV4(user(), record, "Office"),
                      documentV3 = testbed::documentV3(user(), record);
    // The plain form is the bare JSON document, while the two encrypted files open with the
    // password "profile". The key file has an empty name, so importing it leaves the name field
    // empty.
    const Bytes plainV4 = bytesOf(documentV4),
                fileV4 = testbed::profileV4({salt, mac}, "profile", documentV4),
                fileV3 = testbed::profileV3("profile", documentV3),
                keyFile =
                    testbed::keyFile({tag, body, mixer}, "key", start, user().key, u"", ticks);

    // The first password opens a profile, the second the key inside it. Giving fresh as the new
    // password protects the imported key with it, while none keeps the old password.
    const K4SecContainer profile{std::string_view("profile")}, key{std::string_view("key")},
        fresh{std::string_view("new")}, wrong{std::string_view("wrong")}, none;
    // Handed over by the caller for version 3 and for key files. Version 4 documents bring a seed
    // of their own.
    K4MaskedSecContainer<40> seed;
};

TEST_F(ImportTest, ProfilesOfVersion4) {
    ProfileAdaptParams<char> shown;
    // Showing a profile takes no key password, so the container stays empty while everything else
    // is filled in.
    EXPECT_EQ(decryptRasProfileV4NoKey(fileV4, profile, shown), success);
    EXPECT_EQ(
        shown,
        (ProfileAdaptParams<char>{
            {}, as<char>(user().certificate), as<char>(user().roots), documentV4, L"Office"}));
    EXPECT_FALSE(isSeeded());

    // Starts from the filled record, so the import also has to cope with fields that already hold
    // something.
    auto imported = shown;
    EXPECT_EQ(decryptRasProfileV4(fileV4, profile, key, none, imported), success);
    expectUsersKey(imported.keyContainer, key);
    // An unchanged password keeps the time stored in the profile. With a new password, below, the
    // time must be later.
    EXPECT_EQ(passwordSetTime(imported.keyContainer, key), setTime);
    EXPECT_EQ(decryptRasProfileV4(fileV4, profile, key, fresh, imported), success);
    expectUsersKey(imported.keyContainer, fresh);
    EXPECT_GT(passwordSetTime(imported.keyContainer, fresh), setTime);
    // The container has been checked by opening it. With it emptied, the remaining fields can be
    // compared with what was shown without the key.
    imported.keyContainer.clear();
    EXPECT_EQ(imported, shown);

    ProfileAdaptParams<char> plain;
    // An unencrypted document goes through overloads that take no profile password, and must give
    // the same result.
    EXPECT_EQ(decryptRasProfileV4NoKey(plainV4, plain), success);
    EXPECT_EQ(plain, shown);
    EXPECT_EQ(decryptRasProfileV4(plainV4, key, fresh, plain), success);
    expectUsersKey(plain.keyContainer, fresh);
}

TEST_F(ImportTest, ProfilesOfVersion3) {
    ProfileAdaptParams<unsigned char> shown;
    EXPECT_EQ(decryptRasProfileV3NoKey(fileV3, profile, shown), success);
    // For version 3 the third field holds the user's chain, not separate roots.
    EXPECT_EQ(shown, (ProfileAdaptParams<unsigned char>{
                         {}, user().certificate, user().chain, documentV3, L"Office"}));
    EXPECT_FALSE(isSeeded());

    auto imported = shown;
    EXPECT_EQ(decryptRasProfileV3(fileV3, profile, key, none, seed, imported), success);
    expectUsersKey(imported.keyContainer, key);
    EXPECT_EQ(decryptRasProfileV3(fileV3, profile, key, fresh, seed, imported), success);
    expectUsersKey(imported.keyContainer, fresh);
    imported.keyContainer.clear();
    EXPECT_EQ(imported, shown);
}

TEST_F(ImportTest, KeyFiles) {
    ProfileAdaptParams<char> imported;
    EXPECT_EQ(convertTopSecretKeyPkcs15(keyFile, key, seed, imported), success);
    expectUsersKey(imported.keyContainer, key);
    EXPECT_EQ(passwordSetTime(imported.keyContainer, key), setTime);
    // Both conversions read the same file and keep its password, since neither takes a new one.
    EXPECT_EQ(convertTopSecretKeyPBKDF2(keyFile, key, seed, imported), success);
    expectUsersKey(imported.keyContainer, key);
    imported.keyContainer.clear();
    // A key file has neither certificates nor a document, so once the container is emptied the
    // record must equal a new one.
    EXPECT_EQ(imported, ProfileAdaptParams<char>());
}

TEST_F(ImportTest, EveryKindIsRecognised) {
    // Adds a word for each check that accepts the file, so a file taken for two kinds at once
    // would show up as two words.
    const auto kinds = [](const Bytes& file) {
        std::string found;
        if (validateConfig40(file)) found += "encrypted ";
        if (validateMKConfig(file)) found += "plain ";
        if (validatePUConfig(file)) found += "old ";
        if (validateTopSecretKey(file)) found += "key ";
        return found;
    };
    const auto first = [](const Bytes& file, std::size_t length) {
        return Bytes(file.begin(), file.begin() + static_cast<std::ptrdiff_t>(length));
    };
    EXPECT_EQ(kinds(fileV4), "encrypted ");
    // The first eight bytes are enough to recognise an encrypted profile, and seven are not. For
    // version 3 the limit is 16.
    EXPECT_EQ(kinds(first(fileV4, 8)), "encrypted ");
    EXPECT_EQ(kinds(first(fileV4, 7)), "");
    EXPECT_EQ(kinds(fileV3), "old ");
    EXPECT_EQ(kinds(first(fileV3, 16)), "old ");
    EXPECT_EQ(kinds(first(fileV3, 15)), "");
    EXPECT_EQ(kinds(keyFile), "key ");
    EXPECT_EQ(kinds(first(keyFile, 311)), "");
    EXPECT_EQ(kinds(plainV4), "plain ");
    EXPECT_EQ(kinds(bytesOf(R"({"version":2})")), "plain ");
    EXPECT_THAT(lines, Contains("validateMKConfig version 2 "));
    // Among these are a version given as text instead of a number, and a valid document followed
    // by something more.
    for (const char* other : {"", "{}", "[]", "7", R"({"version":"4"})", R"({"version":4} 4)"})
        EXPECT_EQ(kinds(bytesOf(other)), "") << other;
}

TEST_F(ImportTest, FailuresChangeNothing) {
    const auto changed = [](Bytes file, std::size_t at) {
        // The file is a copy, so flipping the lowest bit of one byte leaves the fixture's file
        // intact.
        file[at] ^= 1;
        return file;
    };
    const auto v4 = [&](int error, const Bytes& file, const K4SecContainer& password,
                        const K4SecContainer& keyPassword) {
        // Begins with a filled record, so that a partial write before the failure would be seen,
        // as would a record that was merely cleared.
        auto params = used<char>();
        EXPECT_EQ(decryptRasProfileV4(file, password, keyPassword, fresh, params), error);
        EXPECT_EQ(params, used<char>());
    };
    v4(wrongFormat, {}, profile, key);
    v4(wrongFormat, fileV3, profile, key);
    // The border lies between 12 and 13 bytes: the shorter file is no profile at all, the longer
    // one is tried and fails as if the password were wrong.
    v4(wrongFormat, Bytes(fileV4.begin(), fileV4.begin() + 12), profile, key);
    v4(wrongProfilePassword, Bytes(fileV4.begin(), fileV4.begin() + 13), profile, key);
    v4(wrongProfilePassword, fileV4, wrong, key);
    // A damaged file cannot be told from a wrong password, so both give the same error.
    v4(wrongProfilePassword, changed(fileV4, 500), profile, key);
    v4(wrongKeyPassword, fileV4, profile, wrong);

    const auto v3 = [&](int error, const Bytes& file, const K4SecContainer& password,
                        const K4SecContainer& keyPassword) {
        auto params = used<unsigned char>();
        EXPECT_EQ(decryptRasProfileV3(file, password, keyPassword, fresh, seed, params), error);
        EXPECT_EQ(params, used<unsigned char>());
    };
    // Unlike version 4, version 3 reports even an empty or foreign file as a wrong password.
    v3(wrongProfilePassword, {}, profile, key);
    v3(wrongProfilePassword, fileV4, profile, key);
    v3(wrongProfilePassword, fileV3, wrong, key);
    v3(wrongProfilePassword, changed(fileV3, 500), profile, key);
    v3(wrongKeyPassword, fileV3, profile, wrong);
    for (const std::size_t at : {12, 13, 15})  // the document's length
        v3(wrongProfilePassword, changed(fileV3, at), profile, key);
    // Tries each length from nothing up to nine bytes short of the whole file.
    for (std::size_t length = 0; length < fileV3.size() - 8; ++length)
        v3(wrongProfilePassword,
           Bytes(fileV3.begin(), fileV3.begin() + static_cast<std::ptrdiff_t>(length)), profile,
           key);

    // Both converters have the same signature, so the list deduces to function pointers and the
    // checks are written once.
    for (const auto convert : {convertTopSecretKeyPkcs15, convertTopSecretKeyPBKDF2}) {
        auto params = used<char>();
        EXPECT_EQ(convert(fileV4, key, seed, params), wrongFormat);
        // A missing byte breaks the format, whereas a changed byte of the same length, below,
        // looks like a wrong password.
        EXPECT_EQ(convert(Bytes(keyFile.begin(), keyFile.end() - 1), key, seed, params),
                  wrongFormat);
        EXPECT_EQ(convert(keyFile, wrong, seed, params), wrongKeyPassword);
        EXPECT_EQ(convert(changed(keyFile, 80), key, seed, params), wrongKeyPassword);
        EXPECT_EQ(params, used<char>());
    }
    // Some of the refusals above had a correct profile password and a usable seed, yet the
    // generator must not have taken it.
    EXPECT_FALSE(isSeeded());
}

TEST_F(ImportTest, DocumentsOfVersion4MayLackAnything) {
    // Each case replaces the value at a JSON pointer. There are two expected results because
    // showing a profile ignores the seed: a broken one stops the import alone.
    const struct {
        const char *where, *value;
        int error, errorWithoutKey;
    } cases[] = {
        {"/keys", "null", success, success},
        {"/keys", "[]", success, success},
        {"/keys", "{}", success, success},
        {"/keys", "5", wrongFormat, wrongFormat},
        {"/keys", R"({"key":1})", wrongFormat, wrongFormat},
        {"/keys/0", "{}", wrongFormat, wrongFormat},
        {"/keys/0/key", "null", wrongFormat, wrongFormat},
        {"/keys/0/key", R"("AAAA")", wrongFormat, wrongFormat},
        {"/keys/0/seed", "null", wrongFormat, success},
        {"/keys/0/seed", R"("AAAA")", wrongFormat, success},
        {"/user", "null", success, success},
        {"/user/0/cert", "5", wrongFormat, wrongFormat},
        {"/root", "[]", success, success},
        {"/root", R"("AAAA")", wrongFormat, wrongFormat},
        {"/root/0", R"("AAAA")", wrongFormat, wrongFormat},
    };
    for (const auto& [where, value, error, errorWithoutKey] : cases) {
        SCOPED_TRACE(std::string(where) + ": " + value);
        // The case before may have seeded the generator, which would spoil the isSeeded check
        // below.
        crypto::getGostRandom(true);
        json document = json::parse(documentV4);
        document[json::json_pointer(where)] = json::parse(value);
        const std::string text = document.dump();
        auto params = used<char>(), shown = params;
        EXPECT_EQ(decryptRasProfileV4(bytesOf(text), key, none, params), error);
        // The seed comes with a key, so a document whose keys are missing or empty succeeds
        // without seeding. The string_view makes this a comparison of text, not of pointers.
        EXPECT_EQ(isSeeded(), !error && where != std::string_view("/keys"));
        EXPECT_EQ(decryptRasProfileV4NoKey(bytesOf(text), shown), errorWithoutKey);
        // Success stores the document exactly as it was passed in, and failure leaves the old text
        // in place.
        EXPECT_EQ(params.profileJson, error ? "old" : text);
        EXPECT_EQ(shown.profileJson, errorWithoutKey ? "old" : text);
    }
}

TEST_F(ImportTest, DocumentsOfVersion3MayLackAnything) {
    // One expected error is enough here, as importing and showing must agree in each case. A
    // missing or oddly typed outer object counts as absent, while a wrong value inside it is an
    // error.
    const struct {
        const char *where, *value;
        int error;
    } cases[] = {
        {"/auth", "null", success},
        {"/auth", R"("x")", success},
        {"/auth/user_key", "null", success},
        {"/auth/user_key", "5", wrongFormat},
        {"/auth/user_key", R"("")", wrongFormat},
        {"/auth/user_cert_chain", "{}", success},
        {"/auth/user_cert_chain", "[1]", wrongFormat},
        {"/auth/user_cert_chain", R"("AAAA")", wrongFormat},
        {"/auth/user_cert_chain", R"("MAsGCSqGSIb3DQEHAQ==")", wrongFormat},  // no certificates
    };
    for (const auto& [where, value, error] : cases) {
        SCOPED_TRACE(std::string(where) + ": " + value);
        json document = json::parse(documentV3);
        document[json::json_pointer(where)] = json::parse(value);
        // The altered document has to be encrypted again, since version 3 has no plain form in
        // these tests.
        const Bytes file = testbed::profileV3("profile", document.dump());
        ProfileAdaptParams<unsigned char> params, shown;
        EXPECT_EQ(decryptRasProfileV3(file, profile, key, none, seed, params), error);
        EXPECT_EQ(decryptRasProfileV3NoKey(file, profile, shown), error);
        EXPECT_EQ(params.profileJson, error ? "" : document.dump());
    }
}

TEST_F(ImportTest, SlashesMayBeEscapedTwice) {
    const auto escaped = [](std::string text) {
        // Two backslashes go in front of each slash, and the step of 3 passes them and the slash.
        // In "a/b" the slash moves from 1 to 3 and the search resumes at 4; without the step it
        // would find the same slash for ever.
        for (std::size_t at = 0; (at = text.find('/', at)) != text.npos; at += 3)
            text.insert(at, "\\\\");
        return text;
    };
    // JSON parsing turns the two backslashes into one, so the import must still remove that one
    // before it decodes the Base64 texts.
    const std::string v3 = escaped(documentV3);
    ProfileAdaptParams<unsigned char> old;
    EXPECT_EQ(decryptRasProfileV3(testbed::profileV3("profile", v3), profile, key, none, seed, old),
              success);
    EXPECT_EQ(old.userCert, user().certificate);
    expectUsersKey(old.keyContainer, key);

    json document = json::parse(documentV4);
    document["user"] = nullptr;  // its certificate is a text with lines
    ProfileAdaptParams<char> params;
    EXPECT_EQ(decryptRasProfileV4(bytesOf(escaped(document.dump())), key, none, params), success);
    EXPECT_EQ(params.rootCerts, as<char>(user().roots));
    expectUsersKey(params.keyContainer, key);
}

TEST_F(ImportTest, HostileDocumentsAreRefusedAndNotLogged) {
    const std::string deep(200'000, '['), shut(200'000, ']');
    // Nesting this deep would exhaust the stack of a parser that recurses without a limit, whether
    // or not the brackets are closed. The others hold numbers too large for their types, text
    // after the end, and a document cut off inside a seed.
    const std::string texts[] = {
        deep,
        deep + shut,
        R"({"keys":)" + deep + shut + "}",
        R"({"version":1e999})",
        R"({"version":)" + std::string(100'000, '9') + "}",
        documentV4 + " 5",
        R"({"keys":[{"seed":"c2VjcmV0)",
    };
    for (const auto& text : texts) {
        ProfileAdaptParams<char> params;
        EXPECT_EQ(decryptRasProfileV4(bytesOf(text), key, none, params), wrongFormat);
        EXPECT_FALSE(validateMKConfig(bytesOf(text)));
    }
    for (const auto& line : lines) {
        // JSON parsers like to quote the text they stopped at, which could put a huge token or a
        // piece of the seed into the log.
        EXPECT_LT(line.size(), 300u);
        EXPECT_THAT(line, Not(HasSubstr("c2VjcmV0")));
    }
}

TEST_F(ImportTest, SecretsLeaveNoCopiesInMemory) {
    const auto view = [](const auto& bytes) {
        return std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    };
    // The password is long on purpose of the search: three letters such as those in fresh could
    // turn up in memory by chance.
    const K4SecContainer newPassword(std::string_view("a new password"));
    const std::string_view secrets[] = {view(user().key), view(user().seed), view(newPassword)};
    // A control: the freed copy of the key must be found. Without this, a count of zero below
    // could just mean that the search finds nothing.
    EXPECT_EQ(testbed::copiesLeft(secrets, [&] { const Bytes careless = user().key; }), 1);
    EXPECT_EQ(testbed::copiesLeft(secrets,
                                  [&] {
                                      ProfileAdaptParams<char> v4;
                                      ProfileAdaptParams<unsigned char> v3;
                                      decryptRasProfileV4(fileV4, profile, key, newPassword, v4);
                                      decryptRasProfileV3(fileV3, profile, key, newPassword, seed,
                                                          v3);
                                      convertTopSecretKeyPkcs15(keyFile, key, seed, v4);
                                      convertTopSecretKeyPBKDF2(keyFile, key, seed, v4);
                                      // Makes sure that the secrets were really processed, since
                                      // imports that failed early would leave no copies either.
                                      EXPECT_FALSE(v4.keyContainer.empty());
                                      EXPECT_FALSE(v3.keyContainer.empty());
                                  }),
              0);
}

}  // namespace
