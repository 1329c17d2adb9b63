// The way to a certificate request, as somebody goes it who has never seen it.
#include <gtest/gtest.h>

#include <QTest>

#include "gui/tests/doubles/screens.h"
#include "qmlkit/screentest/hand.h"
#include "qmlkit/tests/application.h"

namespace {

class Request : public testing::Test {
protected:
    Request() {
        screens.window().show();
        hand.press("Certificates");
        hand.press("Request");
        panel = &screens["certificateRequestMaster"];
        for (auto* object : panel->findChildren<QObject*>())
            if (QByteArray(object->metaObject()->className()).startsWith("RequestModel"))
                model = object;
    }

    std::string value(const char* property) const {
        return model->property(property).toString().toStdString();
    }
    void fillIn(const QString& commonName) {
        hand.press("Next");
        hand.type("Common name", commonName);
        hand.press("Next");
    }
    void click() {  // on the target, as often as needed
        ASSERT_TRUE(hand.awaits("Point the mouse cursor at the target"));
        model->setProperty("generating", false);
        QMetaObject::invokeMethod(model, "entropyReady", Q_ARG(QVariant, "seed"));
    }

    Screens screens;
    screentest::Hand hand{screens.window()};
    QObject *panel, *model = nullptr;
};

TEST_F(Request, NeedsOnlyANameAndAPassword) {
    hand.press("Next");
    EXPECT_FALSE(hand.canUse("Next"));
    hand.type("Common name", "Иванов/Иван ");
    hand.type("Organization", QString(129, 'x'));
    EXPECT_TRUE(hand.reads("At most 128 characters"));
    EXPECT_FALSE(hand.canUse("Next"));
    hand.type("Organization", "");
    hand.press("Next");
    hand.press("Next");
    EXPECT_TRUE(hand.awaits("/home/ivanov/Иванов_Иван.req"));
    hand.press("Create");
    click();
    for (const auto& [password, hint] :
         {std::pair("Sec1!", "At least 6 characters"),
          std::pair("secret1!", "Still missing: uppercase Latin letter"),
          std::pair("Secret1", "Still missing: special character"),
          std::pair("Secret 1!", "No spaces"), std::pair("Secret1!ж", "Not allowed: ж")}) {
        hand.type("Password", password);
        EXPECT_TRUE(hand.reads(hint)) << password;
    }
    hand.type("Password", "Secret1!");
    hand.type("Confirm password", "Secret1!");
    hand.press("OK");
    EXPECT_TRUE(hand.awaits("Path to request file /home/ivanov/Иванов_Иван.req"));
    EXPECT_EQ(value("commonName"), "Иванов/Иван");
    EXPECT_EQ(value("countryName"), "RU");
    EXPECT_EQ(value("ras"), "3");
    EXPECT_EQ(value("ksType"), "2");
    hand.press("Close");
    EXPECT_TRUE(QTest::qWaitFor([&] { return value("commonName").empty(); }));
    EXPECT_EQ(value("keyPassword"), "");
    EXPECT_EQ(panel->property("state"), "close");
}

TEST_F(Request, IsForNewerGatewaysWhereNoProfileIsForOlderOnes) {
    hand.press(Qt::Key_Escape);
    hand.press("Yes");
    screens.run("profilesModel.stored.pop(); profilesModel.refresh()");
    hand.press("Request");
    hand.press("Next");
    EXPECT_EQ(value("ras"), "4");
}

TEST_F(Request, OverwritesFilesOnlyWhenToldTo) {
    model->setProperty("files", QStringList{"/home/ivanov/x.req", "/home/ivanov/x.html"});
    fillIn("Petrov");
    hand.type("Request file name", "/home/ivanov/x");
    EXPECT_TRUE(hand.reads("A file with the same name already exists!"));
    hand.press("Prepare a certificate request form");
    hand.press("Next");
    EXPECT_TRUE(
        hand.awaits("The following files will be overwritten:\n"
                    "/home/ivanov/x.req\n/home/ivanov/x.html"));
    hand.press("Continue");
    EXPECT_TRUE(hand.awaits("Check the specified data"));
    EXPECT_EQ(value("requestFileName"), "/home/ivanov/x.req");
    EXPECT_EQ(value("printableFormName"), "/home/ivanov/x.html");
}

TEST_F(Request, HoldsNothingThatItsFormHides) {
    hand.press("Next");
    hand.type("Surname", "Иванов");
    hand.choose("Subejct type", "Judical person");
    hand.type("Common name", "ООО «Ромашка»");
    hand.type("INN", "7812345678");
    for (const char* field : {"Region", "Locality", "Street, house"}) hand.type(field, "Москва");
    EXPECT_FALSE(hand.canUse("Next"));
    hand.type("OGRN", "1234567890123");
    hand.press("Next");
    EXPECT_EQ(value("surname"), "");
    EXPECT_EQ(value("inn"), "007812345678");
    EXPECT_EQ(value("subjectType"), "5");
}

TEST_F(Request, KeepsTheInnWhenTheSameSubjectIsChosenAgain) {
    hand.press("Next");
    hand.choose("Subejct type", "Individual entrepreneur");
    hand.type("INN", "123456789012");
    hand.choose("Subejct type", "Individual entrepreneur");
    EXPECT_EQ(hand.read("INN"), "123456789012");
    hand.choose("Subejct type", "Natural person");
    EXPECT_EQ(hand.read("INN"), "");
}

TEST_F(Request, OffersADiskThatWasPluggedInSinceTheStart) {
    hand.press(Qt::Key_Escape);
    hand.press("Yes");
    screens.run("storagesModel.storages.push({ text: 'LATE', path: '/media/late', kstype: 0 })");
    hand.press("Request");
    fillIn("Petrov");
    hand.choose("Key store", "LATE");
    hand.press("Next");
    EXPECT_TRUE(hand.awaits("Check the specified data"));
    EXPECT_EQ(value("ksPath"), "/media/late");
}

TEST_F(Request, KeepsWhatWasFilledInAfterAFailure) {
    model->setProperty("problem", "Error: Failed to write the private key");
    fillIn("Petrov");
    hand.choose("Key store", "KINGSTON");
    hand.press("Next");
    hand.press("Create");
    click();
    hand.type("Password", "Secret1!");
    hand.type("Confirm password", "Secret1!");
    hand.press("OK");
    ASSERT_TRUE(hand.awaits("Error: Failed to write the private key"));
    hand.press("Close");
    EXPECT_TRUE(QTest::qWaitFor([&] { return value("keyPassword").empty(); }));
    hand.press("Back");
    hand.choose("Key store", "System");
    hand.press("Next");
    EXPECT_EQ(value("commonName") + " " + value("ksType"), "Petrov 2");
}

TEST_F(Request, AsksForThePinOfATokenAndForgetsIt) {
    fillIn("Petrov");
    hand.choose("Key store", "Rutoken 0821");
    hand.press("Next");
    hand.type("PIN", "1234");
    hand.press("Continue");
    EXPECT_TRUE(hand.awaits("Wrong PIN, or the token is locked"));
    hand.type("PIN", "12345678");
    // Meanwhile a disk above the token is gone.
    screens.run("storagesModel.storages.splice(1, 1); storagesModel.refresh()");
    hand.press("Continue");
    EXPECT_TRUE(hand.awaits("Check the specified data"));
    EXPECT_EQ(value("rutokenPin") + " opens " + value("ksPath"), "12345678 opens 821");
    hand.press(Qt::Key_Escape);
    hand.press("Yes");
    EXPECT_TRUE(QTest::qWaitFor([&] { return value("rutokenPin").empty(); }));
}

TEST_F(Request, LeavesOutKeyUsagesUnlessWanted) {
    hand.choose("Keys using", "Extended set");
    fillIn("Petrov");
    hand.press("Server authentication");
    hand.press("Next");
    EXPECT_EQ(value("serverAuthentication"), "true");
    EXPECT_EQ(value("eSignature"), "true");
    hand.press("Back");
    hand.press("Back");
    hand.press("Back");
    hand.choose("Keys using", "Standard set");
    EXPECT_EQ(value("serverAuthentication"), "false");
}

TEST_F(Request, StopsCollectingWhenNobodyCanSeeIt) {
    fillIn("Petrov");
    hand.press("Next");
    hand.press("Create");
    ASSERT_TRUE(QTest::qWaitFor([&] { return value("generating") == "true"; }));
    screens.window().hide();
    EXPECT_TRUE(QTest::qWaitFor([&] { return value("generating") == "false"; }));
}

}  // namespace
