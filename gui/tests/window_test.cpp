// What the main window does, in front of doubles of everything behind it.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QAccessible>
#include <QApplication>
#include <QQuickItem>
#include <QTest>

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

class Window : public testing::Test {
protected:
    Window() { screens.window().show(); }

    /// Lets everything happen that takes no more than an animation.
    static void settle() { QTest::qWait(130); }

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
        QMetaObject::invokeMethod(&screens["profilesPage"], "editProfile",
                                  Q_ARG(QVariant, profile));
        settle();
        modelCalls();
    }
    /// What changed the profiles since the last time.
    std::string modelCalls() {
        QVariant calls;
        QMetaObject::invokeMethod(&screens["profilesModel"], "takeCalls",
                                  Q_RETURN_ARG(QVariant, calls));
        return calls.toString().toStdString();
    }
    std::string headerOf(const char* id) const {
        return screens[id].property("headerText").toString().toStdString();
    }

    Screens screens;
};

TEST_F(Window, MessagesWaitInLineAndBringTheWindowForward) {
    screens.window().hide();
    for (const char* text : {"First", "Second"})
        QMetaObject::invokeMethod(&screens.window(), "tell", Q_ARG(QVariant, text),
                                  Q_ARG(QVariant, text));
    settle();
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

}  // namespace
