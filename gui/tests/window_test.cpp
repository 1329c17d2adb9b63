// What the main window does, in front of doubles of everything behind it.
#include <gmock/gmock.h>

#include <QAbstractItemModel>
#include <QEventLoop>
#include <QQmlProperty>
#include <QQuickItem>
#include <QScreen>
#include <QTest>
#include <QTimer>

#include "gui/app/enums.h"
#include "gui/app/qmlexecutor.h"
#include "gui/tests/doubles/screens.h"
#include "qmlkit/screentest/hand.h"
#include "qmlkit/tests/application.h"

using testing::HasSubstr;
using testing::Not;

namespace {

/// The window that has the user's attention.
QQuickWindow& front(const Screens& screens) {
    QWindow* const modal = QGuiApplication::modalWindow();
    return modal ? *qobject_cast<QQuickWindow*>(modal) : screens.window();
}

/// Until no pop-up is on its way in or out.
void settle(const Screens& screens) {
    for (int still = 0; still < 2; ++still) {
        QTest::qWait(5);
        for (const QObject* child : screens.window().findChildren<QObject*>())
            if (child->inherits("QQuickPopup") &&
                child->property("visible") != child->property("opened"))
                still = -1;
    }
}

class Window : public testing::Test {
protected:
    Window() {
        // Nothing moves, so nothing has to be waited for.
        for (QObject* child : screens.window().findChildren<QObject*>())
            for (const char* transition : {"enter", "exit"})
                if (child->inherits("QQuickPopup"))
                    QQmlProperty::write(child, transition, QVariant::fromValue<QObject*>(nullptr));
        screens.window().show();
    }

    void press(Qt::Key key) {
        screentest::Hand(front(screens)).press(key);
        settle(screens);
    }

    Screens screens;
};

TEST_F(Window, MessagesWaitInLineAndBringTheWindowForward) {
    screens.window().hide();
    screens.run("tell('First', 'one'); tell('Second', 'two')");
    const auto& shown = screens["msgBox"];
    settle(screens);
    EXPECT_TRUE(screens.window().isVisible());
    EXPECT_EQ(shown.property("headerText"), "First");
    press(Qt::Key_Escape);
    EXPECT_EQ(shown.property("headerText"), "Second");
    press(Qt::Key_Escape);
    EXPECT_FALSE(shown.property("visible").toBool());
}

/// Questions, what is typed into them, and the calls that this and a refusal end in.
struct Question {
    const char* signal;
    QVariantList arguments;
    const char *typed, *answer, *refusal;
};

const Question questions[] = {
    {"getPassword",
     {"Name", "Import", false, true, ""},
     "office",
     "setImportConfigPassword(office)\n",
     "rejectPasswordDialog()\n"},
    {"getPasswordCustom",
     {"Password", "", true, "Login", "ivanov", 5},
     "secret",
     "storePassword = false\nsetImportConfigPassword(secret)\n",
     "rejectPasswordDialog()\n"},
    {"getCertificatePassword",
     {"Password", "", true, "", "ivanov", 5},
     "secret",
     "storePassword = false\nsetImportConfigPassword(secret)\n",
     "rejectPasswordDialog()\n"},
    {"getPin",
     {"Rutoken", false},
     "1234",
     "storePin = false\nsetImportConfigPassword(1234)\n",
     "rejectPasswordDialog()\n"},
    {"getOneTimePassword", {}, "123456", "setOneTimePassword(123456)\n", "reject2Fa()\n"},
    {"getAdminCreds",
     {QmlExecutor::Success},
     "root\tsecret",
     "setAdminCreds(root, secret)\n",
     "rejectAdminCreds()\n"},
    {"askProxyCredentials",
     {true},
     "office\tivanov\tsecret",
     "setProxyCredentialsData(office, ivanov, secret, false)\n",
     ""},
    {"showYesNoDlg", {"Continue?", false}, "", "yesNoDlgResult = yes\n", "yesNoDlgResult = no\n"},
    {"showYesNoDlg", {"Trust it?", true}, "", "yesNoDlgResult = no\n", "yesNoDlgResult = no\n"},
    {"showMessage", {"Information", "Done"}, "", "userAction()\n", "userAction()\n"},
};

TEST_F(Window, EveryQuestionGetsOneAnswer) {
    settle(screens);
    std::string number;
    const auto ask = [&](const Question& question) {
        screens.executor.ask(question.signal, question.arguments);
        settle(screens);
        screens.executor.takeCalls();
        number = std::to_string(screens.executor.property("question").toInt());
    };
    for (const Question& question : questions) {
        SCOPED_TRACE(question.signal);
        ask(question);
        for (const char* letter = question.typed; *letter; ++letter)
            screentest::Hand(front(screens)).press(QTest::asciiToKey(*letter));
        press(Qt::Key_Return);
        EXPECT_EQ(screens.executor.takeCalls(), question.answer);

        ask(question);
        press(Qt::Key_Escape);
        const std::string refusal = question.refusal;
        EXPECT_EQ(screens.executor.takeCalls(),
                  refusal.empty() ? "dismissQuestion(" + number + ")\n" : refusal);
    }

    // One in the main window, one in its own: window managers close both, and both may be over
    // before anybody answers.
    for (const Question& question : {questions[0], questions[2]}) {
        SCOPED_TRACE(question.signal);
        ask(question);
        front(screens).close();
        settle(screens);
        EXPECT_EQ(screens.executor.takeCalls(), "dismissQuestion(" + number + ")\n");

        ask(question);
        screens.executor.answer();
        settle(screens);
        EXPECT_EQ(screens.executor.takeCalls(), "");
        EXPECT_FALSE(QGuiApplication::modalWindow());
    }
}

TEST_F(Window, OnlyAWrongPinHasToBeTypedAgain) {
    settle(screens);
    screentest::Hand hand(screens.window());
    const auto answer = [&](bool wasWrong) {
        screens.executor.ask("getPin", {"Rutoken 0821", wasWrong});
        hand.type("PIN", "1234");
        if (!wasWrong)  // that box is ticked
            for (const Qt::Key key : {Qt::Key_Tab, Qt::Key_Space}) hand.press(key);
        EXPECT_EQ(hand.reads("Wrong PIN, or the token is locked"), wasWrong);
        screens.executor.takeCalls();
        hand.press("OK");
        EXPECT_THAT(screens.executor.takeCalls(), HasSubstr("storePin = true"));
        settle(screens);
    };
    answer(false);
    answer(true);
}

TEST_F(Window, AKeyIsBoundToTheCertificateItWasChosenFor) {
    settle(screens);
    const auto ask = [&](const char* name) {
        screens.executor.ask("foundUnboundUserCertificate", {name});
        settle(screens);
    };
    ask("First");
    screens.run("certImportDialog.item.importWithKey()");
    EXPECT_THAT(screens.executor.takeCalls(), HasSubstr("onKeyBindingAnswerGiven"));

    // A token takes its time. The user gives up the first one; the next certificate comes.
    settle(screens);
    ask("First");
    screens.executor.meanwhile["guessProtocolVersionForKey"] = [&] {
        screens.executor.answer();
        ask("Second");
    };
    screens.run("certImportDialog.item.importWithKey()");
    EXPECT_THAT(screens.executor.takeCalls(), Not(HasSubstr("onKeyBindingAnswerGiven")));
}

TEST_F(Window, ReturnLeavesNoCertificateOut) {
    settle(screens);
    screens.executor.ask("foundUnboundUserCertificate", {"First"});
    settle(screens);
    press(Qt::Key_Escape);
    press(Qt::Key_Return);
    EXPECT_THAT(screens.executor.takeCalls(), Not(HasSubstr("onKeyBindingAnswerGiven")));
}

TEST_F(Window, KeysOfAStorageThatIsNotWantedAnyMoreAreNotListed) {
    settle(screens);
    const auto ask = [&](const char* name) {
        screens.executor.ask("foundUnboundUserCertificate", {name});
        settle(screens);
    };
    ask("First");
    screens.executor.meanwhile["setTestConnection"] = [&] {
        screens.executor.answer();
        ask("Second");
    };
    screens.run(R"(Object.defineProperty(storagesModel.storages[1], "keys", { get: function() {
        Executor.setTestConnection()  // a disk takes its time
        return ["petrov"]
    } }))");
    screentest::Hand hand(screens.window());
    hand.choose("Storage", "KINGSTON");
    settle(screens);
    EXPECT_TRUE(hand.reads("Select key storage"));
    hand.press("Key container");
    for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Return}) hand.press(key);
    EXPECT_FALSE(hand.canUse("Import"));
}

TEST_F(Window, AConfirmedActionCanAskBeforeItEnds) {
    settle(screens);
    std::string answer;
    screens.executor.meanwhile["setTestConnection"] = [&] {
        screens.executor.ask("showYesNoDlg", {"Continue?", false});
        settle(screens);
        press(Qt::Key_Return);
        answer = screens.executor.takeCalls();
    };
    screens.executor.set("checkCrl", false);
    screens.executor.raise("profileImportStatus", {QmlExecutor::ProfileImported});
    settle(screens);
    press(Qt::Key_Return);
    press(Qt::Key_Return);
    EXPECT_THAT(answer, HasSubstr("yesNoDlgResult = yes"));
}

TEST_F(Window, ADialogThatComesBackDuringACommandClosesOnce) {
    settle(screens);
    std::string calls;
    screens.executor.meanwhile["setTestConnection"] = [&] {
        screens.run("confirm('Second', '', 'OK', null)");
        screens.executor.ask("showYesNoDlg", {"Continue?", false});
        // As a command waits: QTest would tidy up more than that.
        QEventLoop command;
        QTimer::singleShot(200, [&] { screens.run("confirmation.item.close()"); });
        QTimer::singleShot(400, &command, &QEventLoop::quit);
        command.exec();
        calls = screens.executor.takeCalls();
    };
    screens.run("confirm('First', '', 'OK', Executor.setTestConnection)");
    settle(screens);
    press(Qt::Key_Return);
    EXPECT_THAT(calls, Not(HasSubstr("dismissQuestion"))) << "it has just come";
    press(Qt::Key_Return);
    EXPECT_EQ(screens.executor.takeCalls(), "yesNoDlgResult = yes\n");
}

TEST_F(Window, AResourceGetsTheCertificateThatWasMeant) {
    settle(screens);
    screens.executor.ask("getTlsUserCertInfo", {"Портал"});
    settle(screens);
    screentest::Hand hand(front(screens));
    hand.choose("Choose certificate", "Valid until 15.01.2033");  // of two with one name
    hand.press("Apply");
    EXPECT_THAT(screens.executor.takeCalls(), HasSubstr("tlsUserCertInfoReady(11)"));
}

TEST_F(Window, AnImportedProfileIsTriedOnceItsListsAreThere) {
    settle(screens);
    const auto isOffered = [&] { return screens["confirmation"].property("visible").toBool(); };
    screens.executor.raise("profileImportStatus", {QmlExecutor::ProfileImported});
    settle(screens);
    press(Qt::Key_Return);  // "Profile has been imported"
    EXPECT_FALSE(isOffered());
    screens.run("cdpModel.crlLoadingComplete()");
    settle(screens);
    EXPECT_TRUE(isOffered());
    press(Qt::Key_Space);  // of whoever types meanwhile
    EXPECT_THAT(screens.executor.awaitCalls("rejectTestConnection"),
                Not(HasSubstr("setTestConnection")));

    screens.executor.set("checkCrl", false);
    screens.executor.raise("profileImportStatus", {QmlExecutor::ProfileImported});
    settle(screens);
    press(Qt::Key_Return);
    EXPECT_TRUE(isOffered());
}

TEST_F(Window, OnlyAnImportedProfileWithoutALoginLacksACertificate) {
    settle(screens);
    for (const int authentication : {QmlExecutor::LoginAuth, QmlExecutor::CertAuth}) {
        screens.run(QString("profilesModel.stored.push(profilesModel.profile('New', [], "
                            "{ authenticationType: %1 }))")
                        .arg(authentication));
        screens.executor.raise("profileImportStatus", {QmlExecutor::ProfileImportedNeedAuthInfo});
        settle(screens);
        EXPECT_EQ(screentest::Hand(screens.window()).reads("You must add the certificate"),
                  authentication == QmlExecutor::CertAuth);
        press(Qt::Key_Return);
    }
    EXPECT_THAT(screens.executor.takeCalls(), HasSubstr("rejectTestConnection"))
        << "what was typed for it is forgotten";
}

TEST_F(Window, ComesBackToAScreenThatIsThere) {
    settle(screens);
    QQuickWindow& window = screens.window();
    const QRect screen = window.screen()->geometry();
    for (const bool isHidden : {true, false}) {
        window.setPosition(screen.right() - 100, screen.top());
        settle(screens);
        if (isHidden) window.hide();
        screens.run("activateAppWindow()");
        EXPECT_TRUE(QTest::qWaitFor([&] { return screen.contains(window.geometry().center()); }));
    }
}

TEST_F(Window, LeavesTheCornerWhenItIsMaximizedNoMore) {
    auto& window = screens.window();
    window.showMaximized();
    window.hide();
    window.setWindowStates(Qt::WindowNoState);
    window.show();
    EXPECT_NEAR(window.geometry().center().y(), window.screen()->geometry().center().y(), 1);
}

TEST_F(Window, TheTrayOpensTheSettings) {
    settle(screens);
    screens.window().hide();
    screens.tray.raise("signalSettings");
    EXPECT_TRUE(screens.window().isVisible());
    EXPECT_TRUE(screentest::Hand(screens.window()).canUse("Proxy"));
}

TEST_F(Window, TellsWhyThereIsNoConnection) {
    settle(screens);
    screentest::Hand hand(screens.window());
    const auto become = [&](int state) { screens.executor.set("connectionState", state); };
    const auto step = [&](const char* text) {
        screens.executor.raise("connectMessageChanged",
                               {text, QmlExecutor::REPLY_CONNECTION_INFO_TYPE});
    };
    // It stays until somebody has read it, or tries again.
    become(Enums::STATE_CONNECTING);
    step("Port is unreachable");
    screens.executor.raise("connectionFailed", {"", "Connection failed"});
    become(Enums::STATE_FAILED);
    become(Enums::STATE_FREE);
    EXPECT_TRUE(hand.reads("Port is unreachable"));
    hand.press("Close");
    EXPECT_TRUE(hand.reads("Not connected"));
    screens.executor.raise("connectionFailed", {"Wrong password", "Authentication error"});
    EXPECT_TRUE(hand.reads("Wrong password"));
    become(Enums::STATE_CONNECTING);
    become(Enums::STATE_CONNECTED);
    EXPECT_FALSE(hand.reads("Wrong password"));

    // A tunnel that went by itself, and one that the user has ended.
    step("Disconnected by the server");
    become(Enums::STATE_FREE);
    EXPECT_TRUE(hand.reads("Disconnected by the server"));
    for (const int state : {Enums::STATE_CONNECTED, Enums::STATE_DISCONNECTING, Enums::STATE_FREE})
        become(state);
    EXPECT_TRUE(hand.reads("Not connected"));

    // A service that ends takes the tunnel with it. Once it is back, nothing is wrong any more.
    become(Enums::STATE_CONNECTED);
    step("Port is unreachable");
    screens.executor.raise("connectionFailed", {"No service", "Service unavailable"});
    become(Enums::STATE_FREE);
    EXPECT_TRUE(hand.reads("No service"));
    screens.executor.raise("connectionFailed", {"", ""});
    EXPECT_TRUE(hand.reads("Not connected"));
}

TEST_F(Window, TheLastNotificationSaysWhy) {
    settle(screens);
    const std::string details = "Authentication error";
    for (const std::string reason : {"Wrong password", details.c_str()}) {
        screens.executor.raise("connectionFailed", {reason.c_str(), details.c_str()});
        screens.tray.takeCalls();
        screens.executor.raise("connectMessageChanged",
                               {details.c_str(), QmlExecutor::REPLY_ERROR_TYPE});
        const std::string title = reason == details ? "Error" : reason;  // nothing twice
        EXPECT_THAT(screens.tray.takeCalls(),
                    HasSubstr("showConnection(" + title + ", " + details + ", 2)"));
    }
}

TEST_F(Window, NoTunnelIsLostWithoutAWord) {
    settle(screens);
    screens.executor.set("currentConnection", "Office");
    const auto become = [&](int state) {
        screens.tray.takeCalls();
        screens.executor.set("connectionState", state);
        settle(screens);
        return screens.tray.takeCalls();
    };
    // The service tells why to the program that made it, and nothing to one that came later.
    for (const bool isOwn : {false, true}) {
        SCOPED_TRACE(isOwn);
        const auto isTold = [&](const std::string& text) {
            const auto call = HasSubstr("showConnection(, " + text + ", 2)");
            return isOwn ? testing::Matcher<std::string>(Not(call)) : call;
        };
        become(Enums::STATE_CONNECTED);
        if (isOwn)
            screens.executor.raise("connectMessageChanged",
                                   {"Connection lost", QmlExecutor::REPLY_WARNING_TYPE});
        EXPECT_THAT(become(Enums::STATE_RECONNECTING), isTold("Reconnecting to Office"));
        EXPECT_THAT(become(Enums::STATE_FREE), isTold("The connection has ended"));
        EXPECT_TRUE(screentest::Hand(screens.window())
                        .reads(isOwn ? "Connection lost" : "The connection has ended"));
    }
}

/// Nobody has seen another state meanwhile.
TEST_F(Window, ATunnelThatIsSoonBackIsToldOf) {
    settle(screens);
    screens.executor.set("currentConnection", "Office");
    screens.executor.set("connectionState", Enums::STATE_CONNECTED);
    const auto afterwards = [&](const char* text, int type) {
        screens.executor.raise("connectMessageChanged", {text, type});
        screens.tray.takeCalls();
        return screens.tray.awaitCalls("showConnection");
    };
    const auto calls = afterwards("Configuring", QmlExecutor::REPLY_CONNECTION_INFO_TYPE);
    EXPECT_THAT(calls, HasSubstr("(, Connected to Office, 1)"));
    // The step isn't why it ends later.
    screens.executor.set("connectionState", Enums::STATE_FREE);
    EXPECT_TRUE(screentest::Hand(screens.window()).reads("The connection has ended"));

    // A warning may tell why it doesn't come back.
    screens.executor.set("connectionState", Enums::STATE_CONNECTED);
    screens.executor.raise("connectMessageChanged",
                           {"Connecting", QmlExecutor::REPLY_CONNECTION_INFO_TYPE});
    EXPECT_THAT(screens.tray.takeCalls(), HasSubstr("(Reconnecting to Office, Connecting, 1)"));
    EXPECT_THAT(afterwards("Login failed", QmlExecutor::REPLY_WARNING_TYPE),
                Not(HasSubstr("showConnection")));
}

TEST_F(Window, AQuestionWaitsForTheEndOfAWord) {
    settle(screens);
    QQuickItem* field = nullptr;
    for (auto* item : screens.window().findChildren<QQuickItem*>())
        if (item->inherits("QQuickTextInput") && item->isVisible() && item->isEnabled())
            field = item;
    ASSERT_TRUE(field);
    field->forceActiveFocus();
    press(Qt::Key_A);
    screens.executor.ask("getOneTimePassword", {});
    settle(screens);
    press(Qt::Key_B);
    EXPECT_EQ(field->property("text").toString().toLower(), "ab");
    EXPECT_TRUE(QTest::qWaitFor([] { return QGuiApplication::modalWindow(); }));
}

TEST_F(Window, DialogsWaitWhileTheUserTypesElsewhere) {
    settle(screens);
    auto& isElsewhere = screens.tray.results["isUserElsewhere"] = true;
    const auto isTold = [&] { return screens["msgBox"].property("visible").toBool(); };
    screens.run("tell('First', 'one')");
    QTest::qWait(800);  // it has been tried again by then
    EXPECT_FALSE(isTold());
    isElsewhere = false;
    EXPECT_TRUE(QTest::qWaitFor(isTold));

    // A window behind that of the other program may hold it. It has to be read before the next.
    isElsewhere = true;
    screens.executor.ask("getOneTimePassword");
    screens.tray.takeCalls();
    isElsewhere = false;
    EXPECT_TRUE(QTest::qWaitFor(
        [&] { return screens.tray.takeCalls().find("bringHere") != std::string::npos; }));
    press(Qt::Key_Escape);
    EXPECT_TRUE(QTest::qWaitFor([] { return QGuiApplication::modalWindow(); }));
}

TEST_F(Window, WhatIsTypedIntoAQuestionStays) {
    settle(screens);
    screens.executor.ask("getPassword", {"Name", "Import", false, true, "Office"});
    settle(screens);
    press(Qt::Key_A);
    QTest::qWait(800);  // longer than between two letters
    press(Qt::Key_Return);
    EXPECT_THAT(screens.executor.takeCalls(), HasSubstr("(Officea)"));
}

TEST_F(Window, WhatIsHalfTypedStaysWhileTheRestIsLookedUp) {
    settle(screens);
    screentest::Hand hand(screens.window());
    const auto lookUp = [&] {
        QWindow other;
        other.show();
        other.requestActivate();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&other));
        screens.window().requestActivate();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&screens.window()));
    };
    const auto finish = [&](const char* field, const char* begin, const char* end) {
        hand.type(field, begin);
        lookUp();
        for (const char* letter = end; *letter; ++letter) hand.press(QTest::asciiToKey(*letter));
        return hand.read(field);
    };
    hand.press("Add");
    EXPECT_EQ(finish("Name", "My ", "off"), "My off");
    hand.press("Cancel");
    for (const char* const button : {"Certificates", "Request", "Next"}) hand.press(button);
    EXPECT_EQ(finish("E-mail", "ivan@mail.", "ru"), "ivan@mail.ru");
}

TEST_F(Window, QuestionsLeaveTheDialogsOfTheScreensAlone) {
    settle(screens);
    screens.executor.ask("showYesNoDlg", {"Continue?", false});
    screens.run("present(msgBox, { headerText: 'Of a screen' })");
    settle(screens);
    press(Qt::Key_Return);
    EXPECT_EQ(screens["msgBox"].property("headerText"), "Of a screen");
    EXPECT_TRUE(screens["msgBox"].property("visible").toBool());
}

TEST_F(Window, ThePinOfAStorageIsNotAskedForLongerThanTheStorage) {
    settle(screens);
    screens.run("storagesModel.storages = [storagesModel.storages[2]]");  // a token
    screens.executor.ask("getKeyStorageInfo");
    settle(screens);
    screens.run("storagesPanel.item.choose()");
    settle(screens);
    screens.executor.answer();
    settle(screens);
    for (const QObject* child : screens.window().findChildren<QObject*>()) {
        if (!child->inherits("QQuickPopup")) continue;
        EXPECT_FALSE(child->property("visible").toBool())
            << child->property("headerText").toString().toStdString();
    }
}

TEST_F(Window, AStorageThatTheSearchHidesIsNotTheAnswer) {
    settle(screens);
    screens.executor.ask("getKeyStorageInfo");
    screentest::Hand hand(screens.window());
    hand.type("What do you want to find?", "king");
    QTest::qWait(0);
    screens.executor.takeCalls();
    hand.press("Select");
    EXPECT_EQ(screens.executor.awaitCalls("setKeyStorageInfo"),
              "setKeyStorageInfo(/media/kingston, , 0)\n");
}

TEST_F(Window, ATokenIsTheAnswerOnceItsPinOpensIt) {
    settle(screens);
    screens.executor.ask("getKeyStorageInfo");
    screentest::Hand hand(screens.window());
    hand.press("Rutoken 0821");
    hand.press("Select");
    hand.type("Enter PIN:", "1234");
    hand.press("Continue");
    EXPECT_TRUE(hand.awaits("Wrong PIN, or the token is locked"));
    screens.executor.takeCalls();
    hand.type("Enter PIN:", "12345678");
    hand.press("Continue");
    EXPECT_EQ(screens.executor.awaitCalls("setKeyStorageInfo"),
              "setKeyStorageInfo(821, 12345678, 7)\n");
}

TEST_F(Window, TheQuestionForAStorageCanBeRefused) {
    settle(screens);
    screens.executor.ask("getKeyStorageInfo");
    screens.executor.takeCalls();
    screentest::Hand(screens.window()).press("Cancel");
    EXPECT_EQ(screens.executor.awaitCalls("setKeyStorageInfo"), "setKeyStorageInfo(, , -3000)\n");
}

TEST_F(Window, MovedAddressesKeepThePortsOfTheChosenProtocol) {
    settle(screens);
    screens.run("profilesPage.editProfile(4)");
    settle(screens);
    QObject* servers = nullptr;
    for (QObject* child : screens["profilePanel"].findChildren<QObject*>())
        if (child->property("firstAddress").isValid() && child->property("profileIndex").isValid())
            servers = child;
    ASSERT_TRUE(servers);
    const auto port = [&] {
        QMetaObject::invokeMethod(servers, "load");
        auto* const model = servers->property("model").value<QAbstractItemModel*>();
        return model->data(model->index(0, 0), model->roleNames().key("port")).toInt();
    };
    EXPECT_EQ(port(), 4433);
    servers->setProperty("protocol", QmlExecutor::TCP);
    EXPECT_EQ(port(), 443);
}

TEST_F(Window, AProfileIsEditedToItsEndBeforeAnother) {
    settle(screens);
    screens.run("profilesPage.editProfile(0)");
    screens.run("profilesPage.editProfile(1)");
    EXPECT_EQ(screens["profilePanel"].property("modelIndex"), 0);
}

TEST_F(Window, APinThatATokenRefusesIsNotTriedAgain) {
    settle(screens);
    QObject *panel = nullptr, *keys = nullptr;
    for (QObject* child : screens["profilePanel"].findChildren<QObject*>()) {
        if (child->property("certificateIndex").isValid()) panel = child;
        if (child->property("pin").isValid()) keys = child;
    }
    ASSERT_TRUE(panel && keys);
    keys->setProperty("path", "821");
    keys->setProperty("pin", "outdated");
    QMetaObject::invokeMethod(panel, "choose", Q_ARG(QVariant, 2));
    EXPECT_EQ(keys->property("pin"), "");
}

TEST_F(Window, SomeQuestionsDoNotWaitForEver) {
    settle(screens);
    struct Case {
        const char* signal;
        QVariantList arguments;
        int seconds;
        const char* call;
    };
    for (const Case& one : {Case{"connectMessageChanged", {"Trust it?", 16}, 40, "dismissQuestion"},
                            Case{"getOneTimePassword", {}, 60, "onOneTimePasswordTimeout"}}) {
        SCOPED_TRACE(one.signal);
        screens.executor.ask(one.signal, one.arguments);
        settle(screens);
        int timers = 0;
        for (QObject* timer : screens.window().findChildren<QObject*>()) {
            if (!timer->property("running").toBool()) continue;
            if (timer->property("interval") != one.seconds * 1000) continue;
            timer->setProperty("interval", 1);
            ++timers;
        }
        EXPECT_EQ(timers, 1);
        EXPECT_THAT(screens.executor.awaitCalls(one.call), HasSubstr(one.call));
        screens.executor.answer();
        settle(screens);
    }
}

TEST_F(Window, TheTrayOffersWhatTheTunnelAllows) {
    settle(screens);
    screens.executor.set("currentConnection", "Office");
    const std::tuple<int, const char*, bool> states[] = {
        {Enums::STATE_CONNECTING, "Connecting \"Office\"", true},
        {Enums::STATE_CONNECTED, "Disconnect \"Office\"", false},
        {Enums::STATE_DISCONNECTING, "Disconnecting \"Office\"", true},
        {Enums::STATE_FREE, "Connect \"Офис Москва\"", false},
        {Enums::STATE_RECONNECTING, "Connecting \"Office\"", true},
        {Enums::STATE_FAILED, "Connect \"Офис Москва\"", false}};
    for (const auto& [state, entry, isTurning] : states) {
        screens.tray.takeCalls();
        screens.executor.set("connectionState", state);
        std::string calls;
        const auto turns = [&] {
            calls += screens.tray.takeCalls();
            return calls.find("velt-in-progress-01") != std::string::npos;
        };
        EXPECT_EQ(QTest::qWaitFor(turns, isTurning ? 2000 : 20), isTurning) << entry;
        EXPECT_THAT(calls, HasSubstr("updateDefaultActionText(" + std::string(entry) + ")\n"));
    }
}

TEST_F(Window, QuittingAsksOnlyWhereSomethingWouldBreak) {
    struct Case {
        bool confirms, disconnects;
        int state, sessions;
        bool asks;
    };
    for (const Case& now : {Case{false, true, Enums::STATE_CONNECTED, 1, false},
                            Case{true, true, Enums::STATE_CONNECTED, 0, true},
                            Case{true, false, Enums::STATE_CONNECTED, 0, false},
                            Case{true, false, Enums::STATE_FREE, 1, true}}) {
        screens.executor.set("confirmConnectionReset", now.confirms);
        screens.executor.set("autoDisconnect", now.disconnects);
        screens.executor.set("connectionState", now.state);
        screens.executor.results["getActiveTlsSessionCnt"] = now.sessions;
        screens.tray.raise("signalQuit");
        settle(screens);
        const std::string quits =
            "quitApplication(" + std::string(now.disconnects ? "true" : "false") + ")\n";
        if (now.asks) {
            EXPECT_THAT(screens.executor.takeCalls(), Not(HasSubstr(quits)));
            screentest::Hand(screens.window()).press("Yes");
        }
        EXPECT_THAT(screens.executor.awaitCalls("quitApplication"), HasSubstr(quits));
        screens.window().show();
    }
}

TEST_F(Window, LeavesWithAWord) {
    settle(screens);
    screens.executor.set("confirmConnectionReset", false);
    screens.executor.set("currentConnection", "Office");
    screens.executor.set("connectionState", Enums::STATE_CONNECTED);
    screens.tray.raise("signalQuit");
    EXPECT_THAT(screens.executor.awaitCalls("quitApplication"),
                HasSubstr("quitApplication(false)"));
    EXPECT_THAT(screens.tray.takeCalls(),
                HasSubstr("showMessage(, The connection to Office stays open."))
        << "those about the connection may come later";
}

/// Some desktops have no tray, and show no minimized windows.
TEST(Closing, TellsOnceHowTheWindowComesBack) {
    for (const bool isTrayMissing : {false, true}) {
        Screens screens;
        settle(screens);
        screens.tray.set("missing", isTrayMissing);
        screens.executor.set("connectionState", Enums::STATE_CONNECTED);
        for (const bool isFirst : {true, false}) {
            screens.window().show();
            screens.tray.takeCalls();
            screens.window().close();
            EXPECT_EQ(screens.tray.takeCalls().find("Start it again") != std::string::npos, isFirst)
                << isTrayMissing;
        }
    }
}

/// How long the random numbers of the last time are good for, in days, or what is wrong with them.
TEST(Start, NeedsAGoodSeed) {
    struct Case {
        int validity, update;
        const char* button;  // or none, when there is nothing to decide
        std::string call;
    };
    const std::string starts = "onApplicationInitialized", quits = "quitApplication";
    for (const Case& now :
         {Case{QmlExecutor::SeedIsValid, 0, "", starts},
          Case{QmlExecutor::FailedToLoadSeedFromFile, QmlExecutor::EntropySeedUpdated, "", starts},
          Case{QmlExecutor::FailedToLoadSeedFromFile, QmlExecutor::EntropySeedUpdateFailed, "Ok",
               quits},
          Case{QmlExecutor::RequiredToUpdateSeed, 0, "Update entropy", starts},
          Case{QmlExecutor::RequiredToUpdateSeed, 0, "Exit", quits}, Case{3, 0, "Skip", starts},
          Case{3, QmlExecutor::EntropySeedUpdateFailed, "Update entropy", starts}}) {
        SCOPED_TRACE(now.validity);
        const std::unique_ptr<Screens> screens = std::make_unique<Screens>();
        screens->executor.results["checkEntropySeedValidity"] = now.validity;
        screens->executor.results["updateEntropySeed"] = now.update;
        settle(*screens);
        if (*now.button) {
            EXPECT_THAT(screens->executor.takeCalls(), Not(HasSubstr(now.call)));
            screentest::Hand(screens->window()).press(now.button);
        }
        EXPECT_THAT(screens->executor.awaitCalls(now.call), HasSubstr(now.call));
    }
}

TEST(Start, NeedsNoNewSeedOnceTheClockIsRight) {
    Screens screens;
    screens.executor.results["checkEntropySeedValidity"] = QmlExecutor::RequiredToUpdateSeed;
    settle(screens);
    EXPECT_THAT(screens.executor.takeCalls(), Not(HasSubstr("onApplicationInitialized")));
    screens.executor.results["checkEntropySeedValidity"] = QmlExecutor::SeedIsValid;
    EXPECT_THAT(screens.executor.awaitCalls("onApplicationInitialized"),
                AllOf(HasSubstr("onApplicationInitialized"), Not(HasSubstr("updateEntropySeed"))));
}

TEST(Start, GoesOnWithoutANewSeedIfTheClockIsRightMeanwhile) {
    Screens screens;
    screens.executor.results["checkEntropySeedValidity"] = QmlExecutor::RequiredToUpdateSeed;
    screens.executor.results["updateEntropySeed"] = QmlExecutor::EntropySeedUpdateInterrupted;
    settle(screens);
    screens.executor.results["checkEntropySeedValidity"] = QmlExecutor::SeedIsValid;
    screentest::Hand(screens.window()).press("Update entropy");
    EXPECT_THAT(screens.executor.awaitCalls("onApplicationInitialized"),
                HasSubstr("onApplicationInitialized"));
}

TEST(Start, EndsWithItsWindowWhileTheSeedIsMade) {
    Screens screens;
    screens.executor.results["checkEntropySeedValidity"] = QmlExecutor::RequiredToUpdateSeed;
    settle(screens);
    screens.executor.ask("getEntropy", {4});
    settle(screens);
    screens.window().close();
    EXPECT_THAT(screens.executor.awaitCalls("entropyCanceled"), Not(HasSubstr("quitApplication")));
    screentest::Hand(screens.window()).press("Ok");
    EXPECT_THAT(screens.executor.awaitCalls("quitApplication"), HasSubstr("quitApplication"));
}

}  // namespace
