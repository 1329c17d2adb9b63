// What the pages, panels and dialogs about certificates do, in front of doubles of everything
// behind them.
#include <gtest/gtest.h>

#include <QTest>

#include "core/messages/codes.h"
#include "gui/tests/doubles/screens.h"
#include "qmlkit/screentest/hand.h"
#include "qmlkit/tests/application.h"

namespace {

class Certificates : public testing::Test {
protected:
    Certificates() {
        screens.window().show();
        hand.press("Certificates");
    }

    /// What the model of that id was told to change.
    std::string calls(const char* id) { return calls(screens[id]); }
    std::string calls(QObject& model) {
        QVariant calls;
        QMetaObject::invokeMethod(&model, "takeCalls", Q_RETURN_ARG(QVariant, calls));
        return calls.toString().toStdString();
    }

    Screens screens;
    screentest::Hand hand{screens.window()};
};

TEST_F(Certificates, AreDeletedWhereverTheyAreByThen) {
    hand.press("ООО «Ромашка»");
    hand.press("Delete");
    ASSERT_TRUE(
        hand.awaits("Are you sure you want to delete the selected certificate?\n\n"
                    "ООО «Ромашка» (01.02.2031 - 01.02.2032, "
                    "Головной удостоверяющий центр)"));
    // Meanwhile another certificate is gone.
    auto& model = screens["userCertsModel"];
    auto stored = model.property("certificates").toList();
    stored.removeFirst();
    model.setProperty("certificates", stored);
    hand.press("Delete");
    EXPECT_TRUE(QTest::qWaitFor([&] { return calls("userCertsModel") == "remove[1]"; }));
}

TEST_F(Certificates, OfAuthoritiesAreDeletedForAllUsers) {
    hand.press("Root");
    hand.press("Test CA");
    hand.press("Delete");
    EXPECT_TRUE(
        hand.awaits("It will be deleted for all users of this computer. "
                    "Without it, they may be unable to connect.\n\nTest CA"));
}

TEST_F(Certificates, MissingRootsAreAskedForUntilTheRightOneComes) {
    auto& model = screens["userCertsModel"];
    screens.executor.results["openFileDialog"] = "/tmp/root.cer";
    QMetaObject::invokeMethod(&model, "signalRequestRootPath", Q_ARG(QString, "Middle"));
    hand.press("Yes");
    EXPECT_TRUE(QTest::qWaitFor(
        [&] { return calls(model) == R"(provideRootCertForImport["/tmp/root.cer"])"; }));
    QMetaObject::invokeMethod(&model, "signalWrongRootPath", Q_ARG(QString, "Middle"));
    EXPECT_TRUE(hand.awaits(
        "Wrong root certificate selected. Select another?\n\nMissing certificate: Middle"));
    screens.window().close();
    EXPECT_TRUE(QTest::qWaitFor([&] { return calls(model) == "skipRootCertImporting[]"; }));
}

TEST_F(Certificates, ImportNeedsAKeyFromAStorage) {
    screens.executor.results["openFileDialog"] = "/tmp/ivanov.cer";
    screens.executor.results["guessProtocolVersionForKey"] = 4;
    hand.press("Import");
    hand.press("Next");
    EXPECT_FALSE(hand.canUse("Import"));
    hand.choose("Container source", "Storage");
    hand.choose("Storage", "KINGSTON");
    hand.press("petrov");
    // Whoever has not got the PIN at hand is asked again, and after that no more.
    hand.choose("Storage", "Rutoken 0821");
    hand.press("Cancel");
    EXPECT_FALSE(hand.canUse("Import"));
    hand.choose("Storage", "Rutoken 0821");
    hand.press("Cancel");
    hand.press("Refresh");
    hand.type("PIN", "12345678");
    hand.press("Continue");
    hand.press("Refresh");
    hand.press("romashka");
    hand.press("Import");
    EXPECT_EQ(calls("userCertsModel"),
              R"(appendCertWithKeyMatching["/tmp/ivanov.cer","821",0,"romashka","12345678",7,4])");
}

TEST_F(Certificates, OfAnImportAreBoundToKeysOnTokens) {
    screens.executor.results["guessProtocolVersionForKey"] = 4;
    screens.executor.ask("foundUnboundUserCertificate", {"Ivanov"});
    hand.choose("Storage", "Rutoken 0821");
    hand.type("PIN", "12345678");
    hand.press("Continue");
    hand.choose("Key container", "director");
    screens.executor.takeCalls();
    hand.press("Import");
    EXPECT_EQ(screens.executor.awaitCalls("onKeyBindingAnswerGiven"),
              "guessProtocolVersionForKey(821, 7, 12345678, 1)\n"
              "onKeyBindingAnswerGiven(821, 1, director, 12345678, 7, 4)\n");
}

TEST_F(Certificates, DistributionPointsAreAddedOnceAndAsTheyAre) {
    hand.press("CDP");
    hand.press("Add");
    hand.type("URL", "http://crl.example.ru/TEST.crl");
    hand.press("Save");
    EXPECT_TRUE(hand.awaits("Address already exist"));
    hand.type("URL", "http://https://[::1]/~a@b%20c.crl");  // behind what the field begins with
    hand.press("Save");
    EXPECT_EQ(calls("cdpModel"), R"(addCdpUrl["https://[::1]/~a@b%20c.crl"])");

    hand.press("Test CA");
    EXPECT_FALSE(hand.canUse("Remove")) << "it came with a certificate";
    hand.press("Головной удостоверяющий центр");
    hand.press("Remove");
    hand.press(Qt::Key_Return);
    hand.press("Refresh");  // once the question is gone
    EXPECT_EQ(calls("cdpModel"), "");
}

TEST_F(Certificates, DownloadsOfListsDontBlockTheNextForEver) {
    hand.press("CDP");
    hand.press("Load");
    EXPECT_FALSE(hand.canUse("Load"));
    QMetaObject::invokeMethod(&screens["cdpModel"], "crlLoadingComplete");
    EXPECT_TRUE(hand.canUse("Load"));
    hand.press("Load");
    hand.press("Refresh");
    EXPECT_TRUE(hand.canUse("Load"));
    screens["cdpModel"].setProperty("updateResult", kvr::result::busy);
    hand.press("Load");
    EXPECT_TRUE(hand.canUse("Load"));
}

}  // namespace
