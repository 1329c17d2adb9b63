// What the main window does, in front of doubles of everything behind it.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QAccessible>
#include <QApplication>
#include <QQmlExpression>
#include <QQuickItem>
#include <QTest>

#include "gui/app/enums.h"
#include "gui/app/qmlexecutor.h"
#include "gui/tests/doubles/screens.h"
#include "qmlkit/screentest/screentest.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

class Program : public testing::Environment {
    void SetUp() override {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        application_ = std::make_unique<QApplication>(count_, values_);
        screentest::prepare();
        QAccessible::setActive(true);
    }
    void TearDown() override { application_.reset(); }

    int count_ = 1;
    char name_[5] = "test", *values_[2] = {name_, nullptr};
    std::unique_ptr<QApplication> application_;
};

auto* const program = testing::AddGlobalTestEnvironment(new Program);

/// Uses the screens.
struct User {
    /// Until no pop-up is on its way in or out.
    void settle() const {
        for (int still = 0; still < 2; ++still) {
            QTest::qWait(5);
            for (const QObject* child : screens.window().findChildren<QObject*>())
                if (child->inherits("QQuickPopup") &&
                    child->property("visible") != child->property("opened"))
                    still = -1;
        }
    }
    /// Runs a script that knows the ids of the main window.
    QVariant run(const QString& script) const {
        QQmlExpression expression(QQmlEngine::contextForObject(&screens.window()),
                                  &screens.window(), script);
        const QVariant result = expression.evaluate();
        if (expression.hasError()) ADD_FAILURE() << expression.error().toString().toStdString();
        settle();
        return result;
    }

    /// The window that has the user's attention.
    QWindow& front() const {
        QWindow* const modal = QGuiApplication::modalWindow();
        return modal ? *modal : screens.window();
    }
    void press(Qt::Key key) {
        QTest::keyClick(&front(), key);
        settle();
    }
    void type(const char* text) {
        for (; *text; ++text) QTest::keyClick(&front(), *text);
    }
    /// What people know by this name, in the dialog that has their attention.
    QQuickItem& control(const QString& name) const {
        auto& window = *qobject_cast<QQuickWindow*>(&front());
        QQuickItem* dialog = window.activeFocusItem();
        while (dialog && !dialog->inherits("QQuickPopupItem")) dialog = dialog->parentItem();
        std::vector<QQuickItem*> items = {dialog ? dialog : window.contentItem()};
        for (std::size_t i = 0; i < items.size(); ++i) {
            if (!items[i]->isVisible()) continue;
            auto* const told = QAccessible::queryAccessibleInterface(items[i]);
            // Passwords have a description only.
            if (told && told->state().focusable &&
                (name == told->text(QAccessible::Name) ||
                 name == told->text(QAccessible::Description)))
                return *items[i];
            for (auto* child : items[i]->childItems()) items.push_back(child);
        }
        throw std::runtime_error("there is no " + name.toStdString());
    }
    void click(const QString& name) {
        const QQuickItem& item = control(name);
        QPointF place, before;
        do {  // panels slide in
            before = std::exchange(place, item.mapToScene({item.width() / 2, item.height() / 2}));
            QTest::qWait(20);
        } while (place != before);
        QTest::mouseClick(&front(), Qt::LeftButton, {}, place.toPoint());
        settle();
    }
    /// Replaces what stands in a field.
    void enter(const QString& field, const char* text) {
        control(field).forceActiveFocus();
        QTest::keyClick(&front(), Qt::Key_A, Qt::ControlModifier);
        QTest::keyClick(&front(), Qt::Key_Delete);
        type(text);
    }
    void edit(int profile) {
        run(QString("profilesPage.editProfile(%1)").arg(profile));
        modelCalls();
    }
    /// What changed the profiles since the last time.
    std::string modelCalls() { return run("profilesModel.takeCalls()").toString().toStdString(); }
    std::string headerOf(const char* id) const {
        return screens[id].property("headerText").toString().toStdString();
    }

    Screens screens;
};

class Window : public testing::Test, protected User {
protected:
    Window() { screens.window().show(); }
};

TEST_F(Window, MessagesWaitInLineAndBringTheWindowForward) {
    screens.window().hide();
    run("tell('First', 'one'); tell('Second', 'two')");
    EXPECT_TRUE(screens.window().isVisible());
    EXPECT_EQ(headerOf("msgBox"), "First");
    press(Qt::Key_Escape);
    EXPECT_EQ(headerOf("msgBox"), "Second");
    press(Qt::Key_Escape);
    EXPECT_FALSE(screens["msgBox"].property("visible").toBool());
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
     {"Rutoken"},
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
    {"showYesNoDlg", {"Continue?", true}, "", "yesNoDlgResult = yes\n", "yesNoDlgResult = no\n"},
    {"showMessage", {"Information", "Done"}, "", "userAction()\n", "userAction()\n"},
};

TEST_F(Window, EveryQuestionGetsOneAnswer) {
    settle();
    std::string number;
    const auto ask = [&](const Question& question) {
        screens.executor.ask(question.signal, question.arguments);
        settle();
        screens.executor.takeCalls();
        number = std::to_string(screens.executor.property("question").toInt());
    };
    for (const Question& question : questions) {
        SCOPED_TRACE(question.signal);
        ask(question);
        type(question.typed);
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
        front().close();
        settle();
        EXPECT_EQ(screens.executor.takeCalls(), "dismissQuestion(" + number + ")\n");

        ask(question);
        screens.executor.answer();
        settle();
        EXPECT_EQ(screens.executor.takeCalls(), "");
        EXPECT_FALSE(QGuiApplication::modalWindow());
    }
}

TEST_F(Window, NewProfilesAreNamedAfterTheirFirstAddress) {
    edit(-1);
    EXPECT_FALSE(control("Create").isEnabled());
    click("Add");
    enter("Address", "gw9.example.ru");
    click("Add");
    EXPECT_THAT(
        modelCalls(),
        testing::MatchesRegex(
            R"re(addConnection\[-1,"Connection_[A-Z0-9]{5}","gw9.example.ru","443",1,""\])re"));
    click("Create");
    EXPECT_EQ(
        modelCalls(),
        R"(set[-1,{"protocol":1,"authenticationType":0,"profileName":"gw9.example.ru","versionAs":4,"localPort":7500,"certificateIndex":""}])");
}

TEST_F(Window, StoredPasswordsStayUntilTheyAreTypedAnew) {
    const std::tuple<const char*, int, std::string> cases[] = {
        {"", QmlExecutor::Acceptable, "secret"},
        {"abcdef", QmlExecutor::Acceptable, "abcdef"},
        {"\b", QmlExecutor::Acceptable, ""},
        {" ", QmlExecutor::Invalid, ""}};
    for (const auto& [typed, state, saved] : cases) {
        SCOPED_TRACE(typed);
        screens.executor.results["validateProfilePassword"] = state;
        edit(1);
        control("Password").forceActiveFocus();
        type(typed);
        click("Save");
        EXPECT_THAT(modelCalls(), HasSubstr("\"password\":\"" + saved + '"'));
    }
}

TEST_F(Window, AnotherCertificateNeedsAnotherKey) {
    const auto chooseKey = [&] {
        control("Key container").forceActiveFocus();
        press(Qt::Key_Tab);
        press(Qt::Key_Space);
        control("Container").forceActiveFocus();
        press(Qt::Key_Down);
        click("Choose");
        type("Secret1!");
        press(Qt::Key_Return);
    };
    edit(0);
    chooseKey();
    click("Save");
    EXPECT_THAT(
        modelCalls(),
        HasSubstr(R"("certificateIndex":"0","keyStoragePath":"","keyStorageType":2,)"
                  R"("keyContainer":"ivanov","keyIndex":0,"keyPassword":"Secret1!","pin":"")"));
    edit(0);
    chooseKey();
    control("Certificate").forceActiveFocus();
    press(Qt::Key_Down);
    click("Save");
    EXPECT_THAT(modelCalls(),
                AllOf(HasSubstr(R"("certificateIndex":"3")"), Not(HasSubstr("keyIndex"))));
}

/// Reads of the service's lists come at any time, and would undo what was done to the addresses.
TEST_F(Window, TheListIsHeldStillWhileAProfileIsEdited) {
    QObject& model = screens["profilesModel"];
    edit(0);
    EXPECT_TRUE(model.property("is_profile_locked").toBool());
    press(Qt::Key_Escape);
    EXPECT_FALSE(model.property("is_profile_locked").toBool());
}

TEST_F(Window, OneClickConnectsTheDefaultProfile) {
    screens.executor.takeCalls();
    run("profilesModel.stored[0].connections.splice(1); profilesModel.refresh()");
    click("Connect");
    EXPECT_THAT(screens.executor.takeCalls(), HasSubstr("connectWithDefaultProfile(-1)\n"));

    // Several addresses leave the choice to the user.
    run("profilesPage.selectedProfile = 'Branch 17'; profilesPage.restoreSelection()");
    click("Connect");
    control("Server").forceActiveFocus();
    press(Qt::Key_Down);
    click("Connect");
    EXPECT_THAT(screens.executor.takeCalls(), HasSubstr("connectWithProfile(Branch 17, , , 1)\n"));
}

TEST_F(Window, AnotherProfileTakesTheTunnelOverOnlyAfterAYes) {
    screens.executor.set("connectionState", Enums::STATE_CONNECTED);
    screens.executor.set("currentConnection", "Branch 2");
    const auto ask = [&] {
        screens.tray.raise("signalConnect", {0});
        settle();
        screens.executor.takeCalls();
        screens.tray.takeCalls();
    };
    ask();
    press(Qt::Key_Escape);
    EXPECT_EQ(screens.executor.takeCalls(), "");
    EXPECT_EQ(screens.tray.takeCalls(), "showMessage(Connecting, Action canceled by user, 1)\n");
    ask();
    click("Continue");
    EXPECT_EQ(screens.executor.takeCalls(), "disconnectLink()\nconnectWithDefaultProfile(-1)\n");

    // The one that is connected stays as it is.
    for (const char* script : {"profilesPage.connect(1, 1)", "profilesPage.edit(1)",
                               "profilesPage.remove('Branch 2')"}) {
        SCOPED_TRACE(script);
        run(script);
        EXPECT_TRUE(screens["msgBox"].property("visible").toBool());
        press(Qt::Key_Escape);
        EXPECT_EQ(screens.executor.takeCalls(), "");
    }
}

TEST_F(Window, AProfileIsDeletedByItsNameWhereverItIsByThen) {
    run("profilesPage.selectedProfile = 'Branch 17'; profilesPage.restoreSelection()");
    click("Delete");
    run("profilesModel.stored.shift(); profilesModel.refresh(); profilesModel.takeCalls()");
    click("Delete");
    EXPECT_EQ(modelCalls(), "remove[1]");
}

TEST_F(Window, TheTrayOffersWhatTheTunnelAllows) {
    settle();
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
        settle();
        const std::string quits =
            "quitApplication(" + std::string(now.disconnects ? "true" : "false") + ")\n";
        if (now.asks) {
            EXPECT_THAT(screens.executor.takeCalls(), Not(HasSubstr(quits)));
            click("Yes");
        }
        EXPECT_THAT(screens.executor.takeCalls(), HasSubstr(quits));
        screens.window().show();
    }
}

/// How long the random numbers of the last time are good for, in days, or what is wrong with them.
TEST(Start, NeedsAGoodSeed) {
    struct Case {
        int validity, update;
        const char* button;  // or none, when there is nothing to decide
        std::string calls;
    };
    const std::string starts = "onApplicationInitialized()", quits = "quitApplication(false)";
    for (const Case& now :
         {Case{QmlExecutor::SeedIsValid, 0, "", starts},
          Case{QmlExecutor::FailedToLoadSeedFromFile, QmlExecutor::EntropySeedUpdated, "", starts},
          Case{QmlExecutor::FailedToLoadSeedFromFile, QmlExecutor::EntropySeedUpdateFailed, "Ok",
               quits},
          Case{QmlExecutor::RequiredToUpdateSeed, 0, "Update entropy", starts},
          Case{QmlExecutor::RequiredToUpdateSeed, 0, "Exit", quits}, Case{3, 0, "Skip", starts},
          Case{3, QmlExecutor::EntropySeedUpdateFailed, "Update entropy", starts}}) {
        SCOPED_TRACE(now.validity);
        User user;
        user.screens.executor.results["checkEntropySeedValidity"] = now.validity;
        user.screens.executor.results["updateEntropySeed"] = now.update;
        user.settle();
        if (*now.button) {
            EXPECT_THAT(user.screens.executor.takeCalls(), Not(HasSubstr(now.calls)));
            user.click(now.button);
        }
        EXPECT_THAT(user.screens.executor.takeCalls(), HasSubstr(now.calls));
    }
}

}  // namespace
