// What the screens of the key manager do with keys, and with which of them.
#include <gtest/gtest.h>

#include <QTest>

#include "keyimport/tests/keymanager.h"
#include "qmlkit/screentest/hand.h"
#include "qmlkit/tests/application.h"

namespace {

class Window : public testing::Test {
protected:
    std::string importCalls() {
        QVariant calls;
        QMetaObject::invokeMethod(&manager["importKeyModel"], "takeCalls",
                                  Q_RETURN_ARG(QVariant, calls));
        return calls.toString().toStdString();
    }

    KeyManager manager;
    screentest::Hand hand{manager.window()};
};

TEST_F(Window, ImportsAKeyOnceItsPasswordIsRight) {
    hand.press("Import");
    hand.press("Private key");
    // The first storage that needs no PIN is chosen. It gets none, not even that of another one.
    hand.press("Key storage");
    hand.press("Rutoken 0821");
    // Whoever mistypes the PIN is told so, and tries again where he is.
    hand.type("PIN", "1234");
    hand.press("Continue");
    EXPECT_TRUE(hand.awaits("Wrong PIN, or the token is locked"));
    for (int key = Qt::Key_1; key <= Qt::Key_8; ++key) hand.press(Qt::Key(key));
    // Meanwhile a disk takes its place in the list.
    auto storages = manager["storagesModel"].property("all").toList();
    storages.move(1, 2);
    manager["storagesModel"].setProperty("all", storages);
    QMetaObject::invokeMethod(&manager["storagesModel"], "modelReset");
    hand.press("Continue");
    EXPECT_TRUE(hand.awaits("romashka"));
    hand.press("Key storage");
    hand.press("KINGSTON");
    hand.press("Отдел №5");
    hand.press("Select");
    EXPECT_FALSE(hand.canUse("Import"));
    hand.press("Key storage");
    hand.press("System");
    hand.press("Select");
    hand.press("Import");
    EXPECT_EQ(importCalls(),
              R"(importKey["/media/kingston","","/media/kingston/Отдел №5","","","Отдел №5",0,2])"
              "\n");
    hand.type("Password", "wrong");
    hand.press("Continue");
    EXPECT_TRUE(hand.awaits("Wrong password. Attempts left: 4"));
    hand.type("Password", "right");
    hand.press("Continue");
    EXPECT_TRUE(hand.awaits("Point the mouse cursor at the target"));
    QMetaObject::invokeMethod(&manager["entropyModel"], "entropyReady", Q_ARG(QVariant, "seed"));
    EXPECT_TRUE(hand.awaits("Key successfully imported"));
    hand.press("Close");
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return manager["importPanel"].property("state") == "close"; }));
    EXPECT_EQ(importCalls(), "setPassword(wrong)\nsetPassword(right)\n");
}

TEST_F(Window, KeysOfAStorageThatIsGoneAreNotChosen) {
    hand.press("Import");
    hand.press("Private key");
    hand.press("ivanov");
    manager["storagesModel"].setProperty("all", QVariantList());
    hand.press("Select");
    EXPECT_TRUE(hand.awaits("No Data"));
    EXPECT_TRUE(manager["importPanel"].property("keyToImport").isNull());
}

TEST_F(Window, ClosedQuestionsAreRefused) {
    QMetaObject::invokeMethod(&manager["importKeyModel"], "importKey");
    importCalls();
    hand.awaits("Enter password for key container");
    hand.press(Qt::Key_Escape);
    EXPECT_TRUE(QTest::qWaitFor([&] { return importCalls() == "rejectPassword()\n"; }));
    manager.window().close();
    EXPECT_EQ(importCalls(), "rejectPassword()\n");
}

TEST_F(Window, KeysAreDealtWithWhereverTheyAreByThen) {
    hand.press("petrov");
    hand.type("What do you want to find?", "ivanov");
    EXPECT_TRUE(QTest::qWaitFor([&] { return !hand.canUse("Delete key"); }));
    hand.type("What do you want to find?", "");
    hand.press("petrov");
    manager.keys().inUse = true;
    hand.press("Delete key");
    ASSERT_TRUE(hand.awaits(
        "Are you sure you want to delete the selected key?\n\nSystem/petrov\n\nA certificate uses "
        "this key. Without the key, you can't connect with that certificate"));
    manager.keys().names.removeFirst();
    manager.keys().refresh();
    hand.press("Delete");
    EXPECT_TRUE(QTest::qWaitFor([&] { return manager.keys().calls == "removeKey(petrov) "; }));
    EXPECT_FALSE(hand.canUse("Copy"));

    hand.press("petrov");
    hand.press("Move");
    hand.press("Destination storage");
    hand.press("KINGSTON");
    hand.press("Select");
    hand.press("Move");
    EXPECT_EQ(manager.keys().calls, "moveKey(petrov) KINGSTON");
}

TEST_F(Window, AsksForTheIdentifierThatHoldsTheKey) {
    for (const char* model : {"storagesModel", "importKeyModel"}) {
        QMetaObject::invokeMethod(&manager[model], "showIButtonRequest", Q_ARG(QString, "Touch"));
        EXPECT_TRUE(QTest::qWaitFor([] { return QGuiApplication::modalWindow(); })) << model;
        QMetaObject::invokeMethod(&manager[model], "closeIButtonRequest");
        EXPECT_TRUE(QTest::qWaitFor([] { return !QGuiApplication::modalWindow(); })) << model;
    }
}

TEST_F(Window, TheDateOfAPasswordIsToldForThePassword) {
    hand.pressTwice("petrov");
    EXPECT_EQ(hand.read("Password expiration date"), "Unavailable");
    hand.press("Password expiration date");
    EXPECT_EQ(hand.read("Password expiration date"), "12:00:00, 01 February 2031 ");
}

}  // namespace
