#include "k4proto/certificates/request.h"

#include <openssl/x509v3.h>

#include <algorithm>

#include "common/hex.h"
#include "k4proto/keys/osslwrap.h"
#include "k4proto/keys/pkey_container.h"
#include "k4proto/tests/logged.h"
#include "testbed/certificates/openssl.h"

using namespace crypto;
using namespace kvr::literals;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

namespace {

class Requests : public Logged {
protected:
    Requests() {
        osslwrap::initOpenssl();
        info.password = K4SecContainer("password");
        K4SecContainer seed;
        seed.init(40);
        info.setNextSeed(seed);
    }

    int generate(bool useOpenSsl = true) {
        lines.clear();
        return generatePKCS10(info, der, container, pem, useOpenSsl);
    }
    std::filesystem::path file() const {
        const auto path = folder.path() / "request";
        std::ofstream(path).write(pem.data(), static_cast<std::streamsize>(pem.size()));
        return path;
    }
    /// What openssl says of the request.
    std::string text() const {
        return testbed::run("openssl req -verify -noout -text -nameopt utf8 -in " +
                            file().string());
    }
    /// What openssl says of the signature. It knows the keys and signatures of the older gateways'
    /// requests under other names only.
    std::string signature(const K4FixedSecContainer<64>& publicKey) const {
        constexpr auto start =
            "3066301f06082a85030701010101301306072a85030202230106082a850307010102020343000440"_hex;
        std::ofstream(folder.path() / "key")
            << std::string_view(reinterpret_cast<const char*>(start.data()), start.size())
            << std::string_view(reinterpret_cast<const char*>(publicKey.data()), 64);
        std::ofstream(folder.path() / "der") << std::string_view(der.data(), der.size());
        return testbed::run("cd " + folder.path().string() +
                            " && openssl asn1parse -noout -inform DER -strparse 4 -in der -out body"
                            " && tail -c 64 der >signature && openssl dgst -md_gost12_256"
                            " -keyform DER -verify key -signature signature body");
    }
    osslwrap::Request parse() const {
        auto at = reinterpret_cast<const unsigned char*>(der.data());
        return osslwrap::Request(d2i_X509_REQ(nullptr, &at, static_cast<long>(der.size())));
    }
    /// The key in the container.
    void open(K4MaskedSecContainer<32>& key) const {
        const auto sealed = info.version ? createPcks15Container() : createPBKDF2Container();
        ASSERT_TRUE(sealed->load(container));
        ASSERT_EQ(sealed->extractPkey(key, info.password), cryptoError::NoError);
    }

    pcks10Info info;
    std::vector<char> der, container, pem;
    testbed::TemporaryFolder folder;
};

TEST_F(Requests, SayWhatTheRecordAsksFor) {
    info.commonName = "Имя";
    info.surname = "Фамилия";
    info.givenName = "Отчество";
    info.title = "Должность";
    info.emailUser = "user@gateway.test";
    info.streetAddress = "Улица";
    info.localityName = "Город";
    info.stateOrProvinceName = "Область";
    info.countryName = "RU";
    info.organizationName = "Фирма";
    info.organizationUnitName = "Отдел";
    info.INN = "007700000000";
    info.SNILS = "00000000000";
    info.OGRN = "1000000000000";
    info.OGRNIP = "300000000000000";
    info.keyUsage = 0xC8;
    info.extendedKeyUsage = {"clientAuth", "1.3.6.1.5.5.7.3.4"};
    info.signToolClass = 2;

    ASSERT_EQ(generate(), generated);
    EXPECT_THAT(
        lines.front(),
        AllOf(StartsWith("Certificate request info:\ncommonName = Имя\nsurname = Фамилия\n"),
              EndsWith("\nOGRNIP = 300000000000000\nversion = KAVREL_VER_4\n")));
    const std::string said = text();
    for (const auto part : {
             "verify OK",
             "Version: 1 (0x0)",
             "Subject: CN=Имя, SN=Фамилия, GN=Отчество, title=Должность, "
             "emailAddress=user@gateway.test, street=Улица, L=Город, ST=Область, C=RU, O=Фирма, "
             "OU=Отдел, INN=007700000000, SNILS=00000000000, OGRN=1000000000000, "
             "OGRNIP=300000000000000\n",
             "Parameter set: id-GostR3410-2001-CryptoPro-XchA-ParamSet",
             "URI:keycont://none",
             "CA:FALSE",
             "Digital Signature, Non Repudiation, Key Agreement\n",
             "TLS Web Client Authentication, E-mail Protection\n",
             "Policy: Class of Signing Tool KC1\n                    Policy: Class of Signing Tool "
             "KC2\n",
             "Трелвик CSP",
         })
        EXPECT_THAT(said, HasSubstr(part));

    info.commonName = "Ж";
    ASSERT_EQ(generate(false), generated);
    EXPECT_THAT(text(), AllOf(HasSubstr("verify OK"), HasSubstr("Subject: CN=Ж, SN=Фамилия"),
                              HasSubstr("X509v3 Key Usage: critical"),
                              HasSubstr("Digital Signature, Non Repudiation, Key Encipherment, "
                                        "Key Agreement\n"),
                              HasSubstr("TLS Web Client Authentication, E-mail Protection\n"),
                              HasSubstr("Policy: Class of Signing Tool KC1\n")));
}

TEST_F(Requests, BelongToTheSealedKey) {
    info.commonName = "user";
    for (const std::uint32_t version : {0, 1})
        for (const bool useOpenSsl : {true, false}) {
            SCOPED_TRACE(testing::Message() << version << useOpenSsl);
            info.version = version;
            container = {'x'};
            ASSERT_EQ(generate(useOpenSsl), generated);
            if (version == 0) {
                EXPECT_EQ(container.front(), 'x');  // what was there stays
                container.erase(container.begin());
            }
            K4MaskedSecContainer<32> key;
            open(key);
            K4FixedSecContainer<64> expected;
            ASSERT_TRUE(generateKeyPair(key, expected));
            const std::vector<unsigned char> bytes(der.begin(), der.end());
            ASSERT_TRUE(getPcks10Info(bytes, info));
            EXPECT_EQ(info.publicKey, expected);

            EXPECT_THAT(signature(expected), HasSubstr("Verified OK"));
            const auto request = parse();
            EXPECT_EQ(X509_REQ_verify(request.get(), X509_REQ_get0_pubkey(request.get())), 1);
            pkcs10PrintableFormInfo form;
            ASSERT_TRUE(getPkcs10PrintableFormInfo(bytes, form));
            const auto is = [](const auto& name, int nid) {
                return std::ranges::equal(name, std::string_view(OBJ_nid2sn(nid)));
            };
            EXPECT_TRUE(
                is(form.keyAlgorithm, version ? NID_id_GostR3410_2012_256 : osslwrap::oldKeyNid()));
            EXPECT_TRUE(
                is(form.signatureAlgorithm, version ? NID_id_tc26_signwithdigest_gost3410_2012_256
                                                    : osslwrap::oldSignatureNid()));
        }
}

TEST_F(Requests, BecomeCertificatesForWhichTheSealedKeySigns) {
    info.commonName = "user";
    ASSERT_EQ(generate(), generated);
    const auto authority = (testbed::certificates("2012-256") / "root").string();
    const auto certificate = folder.path() / "certificate";
    testbed::run("openssl x509 -req -CA " + authority + ".pem -CAkey " + authority +
                 ".key -copy_extensions copy -outform DER -out " + certificate.string() + " -in " +
                 file().string());
    const auto bytes = testbed::read(certificate);
    K4MaskedSecContainer<32> secret;
    open(secret);
    const osslwrap::Key key(osslwrap::makeOpenSSLKey(secret, {bytes.begin(), bytes.end()}));
    const osslwrap::Certificate issued(osslwrap::getX509({bytes.begin(), bytes.end()}));
    ASSERT_TRUE(key && issued);
    EXPECT_EQ(X509_check_private_key(issued.get(), key.get()), 1);
    EXPECT_NE(X509_get_ext_by_NID(issued.get(), NID_subjectSignTool, -1), -1);
}

TEST_F(Requests, KeepStrangeTextsInTheirFields) {
    ASSERT_EQ(generate(), generated);
    const auto extensions = [this] {
        const std::string said = text();
        return said.substr(said.find("Requested Extensions"),
                           said.find("Private Key Usage") - said.find("Requested Extensions"));
    };
    const std::string plain = extensions();

    const std::string strange[] = {"a\"b'c",
                                   "a, CN=b+O=c/OU=d",
                                   "a\nCN = b\r\n[section]",
                                   std::string("a\0b", 3),
                                   "${ENV::HOME}$HOME",
                                   std::string(10000, 'x')};
    for (const auto& value : strange) {
        info.commonName = info.organizationName = info.INN = info.countryName = value;
        ASSERT_EQ(generate(), generated);
        const auto request = parse();
        X509_NAME* name = X509_REQ_get_subject_name(request.get());
        ASSERT_EQ(X509_NAME_entry_count(name), 4);
        for (int i = 0; i < 4; ++i) {
            const ASN1_STRING* text = X509_NAME_ENTRY_get_data(X509_NAME_get_entry(name, i));
            EXPECT_EQ(std::string(reinterpret_cast<const char*>(ASN1_STRING_get0_data(text)),
                                  static_cast<std::size_t>(ASN1_STRING_length(text))),
                      value);
        }
        EXPECT_EQ(extensions(), plain);
        EXPECT_EQ(generate(false), generated);
        EXPECT_THAT(text(), HasSubstr("verify OK"));
    }

    info.commonName = "\xff";  // no UTF-8
    EXPECT_EQ(generate(), notBuilt);

    info.commonName = "a";
    info.extendedKeyUsage = {"clientAuth,serverAuth",  "critical",        "DER:0500", "@section",
                             "clientAuth\nserverAuth", "no such purpose", ""};
    ASSERT_EQ(generate(), generated);
    EXPECT_EQ(extensions(), plain);
    EXPECT_THAT(lines, Contains("incorrect OID clientAuth,serverAuth"));
}

TEST_F(Requests, LimitTheKeysUseByTheCalendar) {
    info.usagePeriodYears = 2;
    info.usagePeriodMonths = 13;
    info.usagePeriodDays = 40;
    ASSERT_EQ(generate(), generated);
    const std::string said = text();
    const auto time = [&](std::string_view label) {
        const auto start = said.find(label) + label.size();
        return said.substr(start, said.find("GMT", start) + 3 - start);
    };
    EXPECT_EQ(testbed::run("date -d '" + time("Not Before: ") +
                           "' +%F\\ %T | "
                           "xargs -I{} date +%s -d '{} 2 years 13 months 40 days'"),
              testbed::run("date +%s -d '" + time("Not After: ") + "'"));
}

TEST_F(Requests, ForOldGatewaysTakeAnExtensionFromTheConfiguration) {
    info.version = 0;
    const auto extension = [&](const std::string& configuration) -> std::string {
        const auto path = folder.path() / "openssl.cnf";
        std::ofstream(path) << configuration;
        setenv("OPENSSL_CONF", path.c_str(), 1);
        EXPECT_EQ(generate(), generated);
        const auto request = parse();
        const osslwrap::Bio out(BIO_new(BIO_s_mem()));
        STACK_OF(X509_EXTENSION)* all = X509_REQ_get_extensions(request.get());
        const int at = X509v3_get_ext_by_NID(all, OBJ_txt2nid("1.2.643.2.1.6.5.2"), -1);
        if (at >= 0) X509V3_EXT_print(out.get(), X509v3_get_ext(all, at), 0, 0);
        sk_X509_EXTENSION_pop_free(all, X509_EXTENSION_free);
        char* text;
        const long length = BIO_get_mem_data(out.get(), &text);
        return {text, text + length};
    };
    EXPECT_EQ(extension("[seq_section]\nname = IMPLICIT:2,IA5STRING:dsi.test\n"), "DNS:dsi.test");
    EXPECT_EQ(extension("[other]\n"), "");
    EXPECT_THAT(lines, Contains(StartsWith("ASN1_generate_nconf ")));
    EXPECT_EQ(extension("no configuration"), "");
    EXPECT_THAT(lines, Contains(StartsWith("Error on line 1 of configuration file: ")));
    unsetenv("OPENSSL_CONF");
}

TEST_F(Requests, AreSignedWithNewRandomNumbersEachTime) {
    const K4MaskedSecContainer<32> key(std::array<unsigned char, 32>{1});
    K4FixedSecContainer<64> publicKey;
    ASSERT_TRUE(generateKeyPair(key, publicKey));
    // Two signatures with one random number share their last 32 bytes, and tell the key.
    const auto number = [](const std::vector<unsigned char>& request) {
        return std::vector(request.end() - 32, request.end());
    };
    EXPECT_NE(number(makeCertRequestTwc(info, key, publicKey)),
              number(makeCertRequestTwc(info, key, publicKey)));
}

TEST_F(Requests, TellFailuresApart) {
    const pcks10Info good = info;
    info.nextSeed = nullptr;
    EXPECT_EQ(generate(), noSeed);
    EXPECT_THAT(lines, ElementsAre(StartsWith("Certificate"), "generatePKCS10_15 set null seed"));
    info = good;
    info.password = K4SecContainer(std::string(256, 'p'));
    EXPECT_EQ(generate(), notSealed);
    EXPECT_THAT(lines, Contains("ecryptPKey random can`t generate PKCS15"));
    EXPECT_EQ(lines.back(), "generatePKCS10 can`t encrypt PKey");
    EXPECT_TRUE(der.empty() && container.empty() && pem.empty());
    info = good;
    info.commonName = std::string(16 << 20, 'x');
    EXPECT_EQ(generate(false), notBuilt);
    EXPECT_EQ(lines.back(), "generatePKCS10 random can`t generate PKCS10");
    EXPECT_TRUE(der.empty() && pem.empty());
}

}  // namespace
