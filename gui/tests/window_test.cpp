// What the main window does, in front of doubles of everything behind it.
#include <gtest/gtest.h>

#include <QApplication>
#include <QTest>

#include "gui/app/qmlexecutor.h"
#include "gui/tests/doubles/screens.h"
#include "qmlkit/screentest/screentest.h"

namespace {

class Program : public testing::Environment {
    void SetUp() override {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        application_ = std::make_unique<QApplication>(count_, values_);
        screentest::prepare();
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

}  // namespace
