// Keys of other programs become keys of this one.
#include "core/messages/codes.h"
#include "keyimport/models/importkeymodel.h"

#include <gmock/gmock.h>

#include "core/keys/keystorage.h"
#include "gui/tests/client.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class ImportTest : public ClientTest {
protected:
    void start() override {
        std::filesystem::create_directories(file_.parent_path());
        std::filesystem::copy_file(importFiles() + "/private.key", file_,
                                   std::filesystem::copy_options::overwrite_existing);
        model_.emplace();
        QObject::connect(
            &*model_, &ImportKeyModel::requireKeyPassword, [this](const QString&, int left) {
                asked_.push_back(left);
                const QString password = password_(left);
                password.isEmpty() ? model_->rejectPassword() : model_->setPassword(password);
            });
        QObject::connect(&*model_, &ImportKeyModel::startEntropyGeneration,
                         [this] { giveEntropy_(); });
        for (const auto told : {&ImportKeyModel::keyImported, &ImportKeyModel::importFailed})
            QObject::connect(&*model_, told,
                             [this](const QString& text) { told_.push_back(text.toStdString()); });
    }
    void TearDown() override { model_.reset(); }

    int import(int to = KeyStorage::FS) {
        asked_.clear();
        told_.clear();
        return model_->importKey("", "", file_.c_str(), "", "", "Мой ключ", KeyStorage::FS, to);
    }
    std::vector<std::string> keys() {
        std::vector<KeyStorage::key_param> list;
        KeyStorage::keyContainerList(&*model_, "", KeyStorage::FS, "", list);
        std::vector<std::string> names;
        for (const auto& key : list) names.push_back(key.name);
        return names;
    }

    const std::filesystem::path file_ = "/home/ivan/topsecretkeys/private.key";
    std::optional<ImportKeyModel> model_;
    std::function<QString(int left)> password_ = [](int) { return "key"; };
    std::function<void()> giveEntropy_ = [this] { model_->entropyReady(QByteArray(40, 'e')); };
    std::vector<int> asked_;
    std::vector<std::string> told_;
};

TEST_F(ImportTest, MakesAKeyThatThePasswordOpens) {
    password_ = [](int left) { return left > 3 ? "wrong" : "key"; };
    EXPECT_EQ(import(), 0);
    EXPECT_THAT(asked_, ElementsAre(5, 4, 3));
    EXPECT_THAT(told_, ElementsAre("Key successfully imported"));
    EXPECT_THAT(keys(), ElementsAre("Мой ключ"));
}

TEST_F(ImportTest, EndsWhenTheUserDoesNotHelp) {
    password_ = [](int) { return "wrong"; };
    EXPECT_EQ(import(), kvr::result::wrongKeyPassword);
    EXPECT_THAT(asked_, ElementsAre(5, 4, 3, 2, 1));
    EXPECT_THAT(told_, ElementsAre(HasSubstr("Password may be incorrect")));
    password_ = [](int left) { return left == 3 ? "" : "wrong"; };
    EXPECT_EQ(import(), kvr::result::terminatedByUser);
    EXPECT_THAT(told_, IsEmpty());

    password_ = [](int) { return "key"; };
    giveEntropy_ = [this] { model_->entropyCanceled(); };
    EXPECT_EQ(import(), kvr::result::terminatedByUser);
    EXPECT_THAT(told_, ElementsAre(HasSubstr("terminated by user")));
    // There is no service here to switch the collection off.
    giveEntropy_ = [this] { model_->entropyFailed(); };
    EXPECT_EQ(import(), kvr::result::poorEntropy);
    EXPECT_THAT(told_, ElementsAre(HasSubstr("Low-quality entropy")));
    EXPECT_EQ(import(KeyStorage::DEFAULT), kvr::result::keyStorageNotOpened);
    EXPECT_THAT(keys(), IsEmpty());
}

}  // namespace
