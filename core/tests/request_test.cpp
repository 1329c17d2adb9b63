#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "common/tests/fulldisk.h"
#include "core/keys/keystorage.h"
#include "core/messages/codes.h"
#include "core/request/genrequest.h"
#include "core/tests/ownmachine.h"
#include "core/users/safefile.h"
#include "k4proto/keys/pkey_container.h"
#include "testbed/certificates/openssl.h"

namespace fs = std::filesystem;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::MatchesRegex;

namespace {

const std::string seed(40, 's');

/// Keeps what is reported.
class Processor : public GenReqProcessorV4 {
public:
    void result(int code) override { results.push_back(code); }
    std::vector<int> results;
};

class Requests : public OwnMachine {
protected:
    void SetUp() override {
        OwnMachine::SetUp();
        if (IsSkipped()) return;
        fs::remove_all("/home/ivan/.kvr");
        context.username = "ivan";
        data.commonName = "Анна Ёлкина";
        data.organizationName = "ООО «Рога & <Копыта>»";
        data.countryName = "RU";
        data.keyPassword = "Key-pass1";
        data.kcName = "Анна";
        data.requestFileName = data.printableFormName = folder.path() / "request";
        data.printableForm = true;
        data.rasVersion = 4;
        data.ksType = KeyStorage::FS;
    }

    /// What is reported, or the result when that is nothing.
    std::vector<int> generate(const std::string& entropy = seed) {
        const auto processor = std::make_shared<Processor>();
        processor->setData(data);
        processor->setPContext(&context);
        const int result = GenRequest(&context).Generate(entropy, processor);
        keyFile = processor->getLastKeyFile();
        return result ? std::vector{result} : processor->results;
    }
    std::size_t keys() {
        const std::unique_ptr<KeyStorage> storage(
            KeyStorage::Open(&context, "", "", KeyStorage::FS));
        std::list<int> indexes;
        storage->List(indexes);
        return indexes.size();
    }
    std::string file(const char* name) const {
        const auto bytes = testbed::read(folder.path() / name);
        return {bytes.begin(), bytes.end()};
    }

    const testbed::TemporaryFolder folder;
    Context context;
    CertRequestData data;
    std::string keyFile;
};

TEST_F(Requests, BecomeAKeyAFileAndAForm) {
    const struct {
        int version;
        bool pem;
        std::size_t container;
    } cases[] = {{4, true, 905}, {4, false, 905}, {3, true, 120}};
    safefile::replaceFile(folder.path() / "request.req.new", "somebody's");
    for (const auto& [version, pem, size] : cases) {
        SCOPED_TRACE(version);
        data.rasVersion = version;
        data.pemForm = pem;
        ASSERT_THAT(generate(), ElementsAre(0, 1));

        const std::string openssl = "openssl req -noout -text -nameopt utf8 -in " +
                                    (folder.path() / "request.req").string() +
                                    (pem ? "" : " -inform DER");
        EXPECT_THAT(testbed::run(openssl),
                    AllOf(HasSubstr("Анна Ёлкина"), HasSubstr("TLS Web Client Authentication")));
        if (version == 4) {
            EXPECT_THAT(testbed::run(openssl + " -engine gost -verify"), HasSubstr("verify OK"));
        }

        // The key, the name behind it, and the password that opens it.
        auto bytes = testbed::read(keyFile);
        ASSERT_GT(bytes.size(), size);
        EXPECT_EQ(std::string(bytes.begin() + size, bytes.end()), "Анна");
        bytes.resize(size);
        const auto container =
            crypto::getCurrenContainerFactory()->create({bytes.begin(), bytes.end()});
        ASSERT_TRUE(container);
        K4MaskedSecContainer<32> key;
        EXPECT_FALSE(
            static_cast<int>(container->extractPkey(key, K4SecContainer(data.keyPassword))));

        EXPECT_THAT(file("request.html"),
                    AllOf(HasSubstr("Анна Ёлкина"), HasSubstr("ООО «Рога &amp; &lt;Копыта&gt;»"),
                          HasSubstr("GOST R 34.10-2012"), HasSubstr("GOST R 34.11-2012")));
    }
    EXPECT_EQ(keys(), 3u);
    EXPECT_EQ(file("request.req.new"), "somebody's");
}

TEST_F(Requests, LeaveNothingBehindWhenTheyFail) {
    const std::function<void()> nothing = [] {};
    const struct {
        const char* what;
        std::function<void()> prepare;
        std::string entropy;
        int result;
    } cases[] = {
        {"no password", [&] { data.keyPassword.clear(); }, seed, kvr::result::invalidValue},
        {"a password that no connection takes", [&] { data.keyPassword.assign(66, 'x'); }, seed,
         kvr::result::passwordTooLong},
        {"no seed", nothing, "", -kvr::result::requestNotMade},
        {"a short seed", nothing, seed.substr(1), -kvr::result::requestNotMade},
        {"no storage chosen", [&] { data.ksType = KeyStorage::DEFAULT; }, seed,
         -kvr::result::keyStorageNotOpened},
        {"no iButton", [&] { data.ksType = KeyStorage::IBUTTON; }, seed, -kvr::result::idNotFound},
        {"no such folder", [&] { data.requestFileName = "/nowhere/request"; }, seed,
         -kvr::result::requestNotWritten},
        {"a folder in its place", [&] { fs::create_directory(folder.path() / "request.req"); },
         seed, -kvr::result::requestNotWritten},
    };
    const CertRequestData good = data;
    for (const auto& [what, prepare, entropy, result] : cases) {
        data = good;
        prepare();
        EXPECT_THAT(generate(entropy), ElementsAre(result)) << what;
        EXPECT_EQ(keys(), 0u) << what;
        fs::remove(folder.path() / "request.req");
        EXPECT_TRUE(fs::is_empty(folder.path())) << what;
    }
}

TEST_F(Requests, DoNotReplaceOlderOnesOnAFullDisk) {
    data.printableForm = false;
    ASSERT_THAT(generate(), ElementsAre(0));
    const std::string before = file("request.req");
    // Room for the request and not for the key, then for neither
    for (const auto& [room, code] : {std::pair{before.size(), -kvr::result::keyNotWritten},
                                     {std::size_t{10}, -kvr::result::requestNotWritten}}) {
        const FullDisk disk(room);
        EXPECT_THAT(generate(), ElementsAre(code));
        EXPECT_EQ(file("request.req"), before);
        EXPECT_EQ(keys(), 1u);
    }
}

TEST_F(Requests, SpeakTheLanguageOfMessages) {
    ReqPrintableFormInfo info{crypto::pkcs10PrintableFormInfo()};
    Processor processor;
    data.printableFormName = folder.path() / "form with 100%20.html";
    const struct {
        const char *messages, *all;
        int subject;
        const char* title;
    } cases[] = {
        {"ru_RU.UTF-8", "", 1, "Заявление на"},    {"ru_RU.UTF-8", "", 2, "Заявление физического"},
        {"ru_RU.UTF-8", "", 3, "Заявление пред"},  {"ru_RU.UTF-8", "", 4, "Заявление индив"},
        {"ru_RU.UTF-8", "", 5, "Заявление юр"},    {"ru_RU.UTF-8", "C", 1, "Application for"},
        {"en_US.UTF-8", "", 7, "Application for"}, {"nowhere", "", 5, "Application of a legal"},
    };
    // As far as its name goes, this one is Russian.
    testbed::run(
        "cd /usr/lib/locale && cp -r C.utf8 /tmp/ru && mount -t tmpfs none . && "
        "mv /tmp/ru /usr/lib/locale/ru_RU.utf8");
    setenv("LC_TIME", "C", 1);
    for (const auto& [messages, all, subject, title] : cases) {
        setenv("LC_MESSAGES", messages, 1);
        setenv("LC_ALL", all, 1);
        data.subjectType = subject;
        ASSERT_EQ(processor.generatePrintableForm(data, info), 0);
        EXPECT_THAT(file("form with 100%20.html"), HasSubstr(std::string("<title>") + title));
    }

    fs::remove(data.printableFormName);
    const fs::path forms = "/etc/kvr/paper-request-forms";
    fs::rename(forms, "/etc/kvr/hidden");
    EXPECT_EQ(processor.generatePrintableForm(data, info), kvr::result::printableFormNotMade);
    fs::rename("/etc/kvr/hidden", forms);
    EXPECT_FALSE(fs::exists(data.printableFormName));
}

TEST(RequestData, IsCompleted) {
    const struct {
        const char *given, *request, *form;
    } names[] = {
        {"a.req", "a.req", "a.req.html"},
        {"a.html", "a.html.req", "a.html"},
        {"a.REQ", "a.REQ.req", "a.REQ.html"},
        {"", ".req", ".html"},
    };
    for (const auto& [given, request, form] : names) {
        Processor processor;
        CertRequestData data;
        data.requestFileName = data.printableFormName = given;
        processor.setData(data);
        EXPECT_EQ(processor.getData().requestFileName, request);
        EXPECT_EQ(processor.getData().printableFormName, form);
        EXPECT_EQ(processor.getData().keyUsage, 0xF8);
        EXPECT_THAT(processor.getData().extendedKeyUsage, ElementsAre("clientAuth"));
        EXPECT_EQ(processor.getData().dsAgentClass, 1);
    }
}

TEST(KeyNames, EndInTheTimeAndFit) {
    const char* const time = R"( \([0-9]{2}-[0-9]{2}-[0-9]{4} [0-9:]{8}\))";
    std::string name;
    GenReqProcessor::createKeyName(name);
    EXPECT_THAT(name, MatchesRegex(time));
    name.clear();
    for (int i = 0; i < 115; ++i) name += "Ж";
    name.insert(0, "a");  // so that the limit is within a letter
    GenReqProcessor::createKeyName(name);
    EXPECT_THAT(name, MatchesRegex(std::string("a(Ж){103}") + time));
    EXPECT_EQ(name.size(), 229u);
}

}  // namespace
