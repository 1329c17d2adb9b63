// Certificate requests from the form to the files.
#include <gmock/gmock.h>

#include <QSignalSpy>

#include "gui/app/executor.h"
#include "gui/models/requestmodel.h"
#include "gui/tests/clicks.h"
#include "gui/tests/client.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::MatchesRegex;

class RequestTest : public ClientTest {
protected:
    void start() override {
        QObject::connect(&model_.emplace(), &RequestModel::message,
                         [this](const QString& text) { messages_.push_back(text.toStdString()); });
    }
    void TearDown() override {
        model_.reset();
        Executor::deleteInstance();
    }
    void set(std::initializer_list<std::pair<const char*, QVariant>> values) {
        for (const auto& [name, value] : values)
            EXPECT_TRUE(model_->setProperty(name, value)) << name;
    }
    std::string get(const char* name) const {
        return model_->property(name).toString().toStdString();
    }

    std::optional<RequestModel> model_;
    std::vector<std::string> messages_;
};

TEST_F(RequestTest, BecomesAKeyWithFilesThatNameTheSubject) {
    set({{"commonName", " ООО  «Рога» "},
         {"countryName", "RU"},
         {"subjectType", 1},
         {"ras", 4},
         {"ksType", 2},
         {"pemForm", true},
         {"printableForm", true},
         {"serverAuthentication", true},
         {"serverAuthentication", true},
         {"clientAuthentication", true},
         // "#" and "%20" are what they look like.
         {"requestFileName", "/home/ivan/ООО #1%20.req"},
         {"printableFormName", "/home/ivan/ООО #1%20.html"}});
    EXPECT_EQ(get("commonName"), "ООО «Рога»");
    EXPECT_THAT(get("kcName"), MatchesRegex("ООО «Рога» \\(.{19}\\)"));

    set({{"keyPassword", "Key-pass1"}});
    EXPECT_THAT(messages_, ElementsAre(HasSubstr("Failed to create a certificate request")))
        << "there is no entropy yet";
    messages_.clear();
    model_->generateEntropy();
    giveEntropy(*model_);
    set({{"keyPassword", "Key-pass1"}});
    const auto files = AllOf(HasSubstr("Path to key file /home/ivan/.kvr/key/0000/key"),
                             HasSubstr("Path to request file /home/ivan/ООО #1%20.req"));
    EXPECT_THAT(messages_, ElementsAre(files, AllOf(files, HasSubstr("Printable form"))));
    EXPECT_TRUE(model_->isMade());

    const std::string text = testbed::run(
        "openssl req -noout -verify -engine gost -text -nameopt utf8 -in '/home/ivan/ООО #1%20.req'"
        " 2>&1");
    EXPECT_THAT(text, AllOf(HasSubstr("verify OK"), HasSubstr("ООО «Рога»"),
                            HasSubstr("TLS Web Server Authentication, TLS Web Client "
                                      "Authentication\n")));
    EXPECT_TRUE(model_->isFileExist("file:///home/ivan/ООО%20%231%2520.html"));

    messages_.clear();
    set({{"keyPassword", "Key-pass1"}});
    EXPECT_THAT(messages_, ElementsAre(HasSubstr("Failed")))
        << "the same seed would give the same key";
    EXPECT_FALSE(model_->isMade());
}

TEST_F(RequestTest, KeepsWhatTheFormSays) {
    set({{"keyPassword", "secret"}});
    EXPECT_THAT(messages_, ElementsAre("Error: Invalid value"));

    for (const char* usage : {"eSignature", "nonRepudiation", "encryptKeys", "dataEncryption",
                              "keyAgreement", "clientAuthentication"}) {
        EXPECT_EQ(get(usage), "false") << usage;
        model_->metaObject()
            ->property(model_->metaObject()->indexOfProperty(usage))
            .reset(&*model_);
        EXPECT_EQ(get(usage), "true") << usage;
    }
    set({{"eSignature", false}, {"decryptionNegotiatiatingKeys", true}, {"emailProtection", true}});
    EXPECT_EQ(get("eSignature") + get("nonRepudiation") + get("decryptionNegotiatiatingKeys"),
              "falsetruetrue");
    model_->resetEmailProtection();
    EXPECT_EQ(get("emailProtection") + get("clientAuthentication"), "falsetrue");

    QSignalSpy algorithm(&*model_, &RequestModel::keyAlgorithmChanged);
    set({{"keyAlgorithm", 3}, {"keyAlgorithm", 2}, {"keyAlgorithm", 2}});
    EXPECT_EQ(get("keyAlgorithm"), "2");
    EXPECT_EQ(algorithm.count(), 1);

    set({{"requestFileName", "file:///tmp/a%20b.req"}, {"requestFileName", ""}});
    EXPECT_EQ(get("requestFileName"), "/tmp/a b.req");
    set({{"commonName", QString(300, 'x')}});
    EXPECT_EQ(get("kcName").size(), 230u);
    EXPECT_EQ(model_->homeDir(), "/home/ivan");
}

}  // namespace
