// Lists of key storages, with a real token among them.
#include <gmock/gmock.h>

#include <QAbstractItemModelTester>
#include <QSignalSpy>

#include "core/keys/keystorage.h"
#include "core/messages/codes.h"
#include "gui/app/executor.h"
#include "gui/models/storagesmodel.h"
#include "gui/tests/client.h"
#include "testbed/machine/tokens.h"

namespace {

constexpr const char* pin = "1234";

class StoragesTest : public ClientTest {
protected:
    static constexpr int token = 1;  // its row

    void start() override {
        model_ = std::make_unique<StoragesModel>();
        tester_ = std::make_unique<QAbstractItemModelTester>(model_.get());
        serial_ = tokens_.emplace().add(pin);
    }
    void TearDown() override {
        model_.reset();
        Executor::deleteInstance();
    }

    std::unique_ptr<KeyStorage> storage(int type, const std::string& path = "") {
        return std::unique_ptr<KeyStorage>(
            KeyStorage::Open(Executor::instance(), path, path.empty() ? "" : pin, type));
    }
    static SecContainer key(std::size_t size, const char* name) {
        return KeyStorage::makeContainer(SecContainer(std::string(size, 'k')), name);
    }
    QString text(int row) const {
        return model_->data(model_->index(row), model_->TextRole).toString();
    }

    std::unique_ptr<StoragesModel> model_;
    std::unique_ptr<QAbstractItemModelTester> tester_;
    std::optional<testbed::Tokens> tokens_;
    std::string serial_;
};

TEST_F(StoragesTest, RowsAreWhatIsPluggedIn) {
    EXPECT_EQ(model_->count(), 0);
    model_->asyncRefresh();
    model_->asyncRefresh();
    ASSERT_TRUE(await([&] { return model_->count() > 0; }));
    ASSERT_EQ(model_->count(), 2);
    EXPECT_EQ(text(0), "System");
    EXPECT_TRUE(text(token).contains(QString::fromStdString(serial_)));
    EXPECT_EQ(model_->getStoragePath(token).toStdString(), serial_);
    EXPECT_EQ(model_->getStorageType(token), StoragesModel::ESMART);
    EXPECT_TRUE(model_->isPinRequired(token));
    EXPECT_FALSE(model_->isPinRequired(0) || model_->isPinRequired(2) || model_->isUsbStorage(2));
    EXPECT_EQ(model_->getStorageType(2), -1);

    model_->setProperty("importedKeys", true);
    model_->refresh();
    EXPECT_EQ(model_->count(), 0) << "nothing can be imported from these";
}

TEST_F(StoragesTest, KeysAreListedAndCopied) {
    model_->refresh();
    ASSERT_EQ(storage(KeyStorage::FS)->Add(key(120, "older")), 0);
    const auto list = [&](int row, const char* pin) {
        std::string text;
        for (const QVariant& one : model_->getKeyList(row, pin)) {
            const QVariantMap key = one.toMap();
            text += key.empty() ? one.toString().toStdString()
                                : key["index"].toString().toStdString() + " " +
                                      key["name"].toString().toStdString() + " K" +
                                      key["proto"].toString().toStdString() + "\n";
        }
        return text;
    };
    EXPECT_EQ(list(0, ""), "0 older K3\n");
    EXPECT_EQ(list(token, pin), "");
    ASSERT_EQ(storage(KeyStorage::ESMART, serial_)->Add(key(905, "Отдел №5")), 0);
    EXPECT_EQ(list(token, pin), "0 Отдел №5 K4\n");
    EXPECT_EQ(list(token, "4321"), "-1");
    EXPECT_EQ(list(token, ""), "-1");
    EXPECT_EQ(list(2, ""), "-1");

    EXPECT_EQ(model_->copyKeyToSystemStorage(token, pin, 7), -1);
    EXPECT_EQ(model_->copyKeyToSystemStorage(token, "", 0), -1);
    // Whichever storage the user prefers otherwise.
    KvrParamsStruct preferred = parameters();
    preferred.key = "Rutoken";
    store().SetParams(preferred);
    EXPECT_EQ(model_->copyKeyToSystemStorage(token, pin, 0), 1);
    EXPECT_EQ(list(0, ""), "0 older K3\n1 Отдел №5 K4\n");

    EXPECT_EQ(model_->checkKeyPassword(0, "", "zz", 0, "", 4), kvr::result::certificateNotLoaded);
    EXPECT_EQ(model_->checkKeyPassword(token, "", "0", 0, "", 4), kvr::result::keyStorageNotOpened);
    EXPECT_EQ(model_->checkKeyPassword(0, "", "0", 0, "wrong", 4), kvr::result::wrongKeyPassword);
}

TEST_F(StoragesTest, ARecordHoldsWhatTheUserChose) {
    model_->refresh();
    ASSERT_EQ(storage(KeyStorage::ESMART, serial_)->Add(key(905, "key")), 0);
    model_->setPin(pin);
    model_->setKeyPassword("Secret1!");
    model_->setProperty("keyindex", 0);
    QVariantMap record = model_->get(token, true);
    EXPECT_EQ(record["key_name"], "key");
    EXPECT_EQ(record["keys_list"], QStringList{"key"});
    EXPECT_EQ(record["pin"], pin);
    EXPECT_EQ(record["keypassword"], "Secret1!");
    EXPECT_TRUE(model_->get(0, true).empty()) << "no keys there";
    EXPECT_EQ(model_->get(0)["mount_point"], QByteArray());
    // Another token must never see the PIN of this one.
    model_->setPin(QString(66, '1'));
    EXPECT_EQ(model_->pin(), "");
    EXPECT_TRUE(model_->get(token, true).empty());
}

}  // namespace
