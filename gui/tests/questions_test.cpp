#include "gui/shared/questions.h"

#include <gmock/gmock.h>

#include <QQmlContext>
#include <QQuickItem>
#include <QQuickView>
#include <QTest>
#include <future>
#include <string>
#include <thread>
#include <vector>

#include "gui/shared/texts.h"
#include "gui/tests/application.h"

namespace {

using testing::ElementsAre;

class QuestionsTest : public testing::Test {
protected:
    QuestionsTest() {
        startApplication();
        questions_ = std::make_unique<Questions>();
    }

    /// Asks for a text on a thread of its own. What is shown goes into shown_.
    std::future<std::string> askFor(const std::string& what,
                                    std::shared_ptr<Questions::Errand> errand = {}) {
        return std::async(std::launch::async, [=, this] {
            const Questions::For asking(errand);
            const auto given = questions_->ask<answer::Text>([=, this] { shown_.push_back(what); });
            return given ? std::string(plain(given->value)) : "refused";
        });
    }
    bool answerText(const std::string& text) {
        return questions_->answer(answer::Text{KvrSecContainer(text), false, false});
    }
    static std::string result(std::future<std::string>& question) {
        EXPECT_TRUE(await([&] {
            return question.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
        }));
        return question.get();
    }

    std::unique_ptr<Questions> questions_;
    std::vector<std::string> shown_;  // by the GUI thread only
};

TEST_F(QuestionsTest, OneIsOpenAtATimeAndGetsItsOwnAnswer) {
    std::vector<std::future<std::string>> askers;
    for (int i = 0; i < 8; ++i) askers.push_back(askFor(std::to_string(i)));
    for (std::size_t answered = 0; answered < askers.size(); ++answered) {
        ASSERT_TRUE(await([&] { return shown_.size() > answered; }));
        QCoreApplication::processEvents();
        ASSERT_EQ(shown_.size(), answered + 1) << "two are open";
        EXPECT_TRUE(answerText("answer to " + shown_.back()));
        EXPECT_FALSE(answerText("late")) << "the next one is not shown yet";
    }
    for (int i = 0; i < 8; ++i) EXPECT_EQ(result(askers[i]), "answer to " + std::to_string(i));
}

TEST_F(QuestionsTest, WhatFitsNoOpenQuestionGoesNowhere) {
    auto first = askFor("first");
    ASSERT_TRUE(await([&] { return !shown_.empty(); }));
    const int number = questions_->open();
    EXPECT_FALSE(questions_->answer(answer::Consent{true}));
    EXPECT_FALSE(questions_->refuse<answer::YesNo>());
    questions_->dismiss(number);
    EXPECT_EQ(result(first), "refused");

    auto second = askFor("second");
    ASSERT_TRUE(await([&] { return shown_.size() == 2; }));
    questions_->dismiss(number);  // the first dialog takes its time to close
    EXPECT_NE(questions_->open(), number);
    answerText("answer");
    EXPECT_EQ(result(second), "answer");
    EXPECT_EQ(questions_->open(), 0);
}

TEST_F(QuestionsTest, AnErrandEndsWithAllItsQuestions) {
    const auto errand = std::make_shared<Questions::Errand>();
    auto open = askFor("open", errand);
    ASSERT_TRUE(await([&] { return !shown_.empty(); }));
    const int number = questions_->open();
    auto other = askFor("other");
    auto waiting = askFor("waiting", errand);
    std::vector<int> announced;
    QObject::connect(questions_.get(), &Questions::openChanged,
                     [&](int number) { announced.push_back(number); });

    questions_->end(*errand);
    EXPECT_EQ(result(open), "refused");
    EXPECT_EQ(result(waiting), "refused");
    auto later = askFor("later", errand);
    EXPECT_EQ(result(later), "refused");
    ASSERT_TRUE(await([&] { return shown_.size() == 2; }));
    answerText("answer");
    EXPECT_EQ(result(other), "answer");
    EXPECT_THAT(shown_, ElementsAre("open", "other"));
    EXPECT_NE(announced.front(), number) << "the dialog has to know";
}

TEST_F(QuestionsTest, TheGuiThreadStaysAliveWhileItAsks) {
    bool nested = true;
    const auto given = questions_->ask<answer::YesNo>([&] {
        // Only once this has its answer could the outer question get one.
        nested = questions_->ask<answer::Text>([] {}).has_value();
        QTimer::singleShot(0, [&] { questions_->answer(answer::YesNo{true}); });
    });
    EXPECT_TRUE(given && given->yes);
    EXPECT_FALSE(nested);
}

TEST_F(QuestionsTest, ADialogWithALoopOfItsOwnTakesItsTurn) {
    auto before = askFor("before");
    ASSERT_TRUE(await([&] { return !shown_.empty(); }));
    QTimer::singleShot(20, [&] { answerText("answer"); });
    bool ran = false;
    EXPECT_TRUE(questions_->run([&] {
        ran = true;
        EXPECT_EQ(result(before), "answer");
    }));
    EXPECT_TRUE(ran);
}

TEST_F(QuestionsTest, NothingIsAskedAfterTheEnd) {
    auto open = askFor("open"), waiting = askFor("waiting");
    ASSERT_TRUE(await([&] { return !shown_.empty(); }));
    questions_->close();
    EXPECT_EQ(result(open), "refused");
    EXPECT_EQ(result(waiting), "refused");
    EXPECT_FALSE(questions_->ask<answer::Text>([this] { shown_.push_back("after the end"); }));
    EXPECT_EQ(shown_.size(), 1u);
}

TEST_F(QuestionsTest, QuittingTheApplicationRefusesWhatTheGuiThreadAsks) {
    QTimer::singleShot(
        0, [&] { EXPECT_FALSE(questions_->ask<answer::Text>([] { QCoreApplication::quit(); })); });
    QTimer::singleShot(5000, [] { QCoreApplication::exit(1); });
    EXPECT_EQ(QCoreApplication::exec(), 0);
}

/// What a button of the screens calls.
class Asker : public QObject {
    Q_OBJECT

public:
    explicit Asker(std::function<void()> ask) : ask_(std::move(ask)) {}
    Q_INVOKABLE void ask() { ask_(); }

private:
    const std::function<void()> ask_;
};

TEST_F(QuestionsTest, AClickThatAsksLeavesTheMouseToTheAnswer) {
    QQuickWindow::setSceneGraphBackend(QSGRendererInterface::Software);
    QQuickView view;
    Asker asker([&] {
        const auto given = questions_->ask<answer::YesNo>([&] {
            QTest::mouseClick(&view, Qt::LeftButton, {}, {150, 50});
            questions_->answer(answer::YesNo{view.rootObject()->property("yes").toBool()});
        });
        shown_.push_back(given && given->yes ? "yes" : "lost");
    });
    view.rootContext()->setContextProperty("asker", &asker);
    QQmlComponent buttons(view.engine());
    buttons.setData(R"(
        import QtQuick 2.15
        Item {
            property bool yes: false
            MouseArea { width: 100; height: 100; onClicked: asker.ask() }
            MouseArea { x: 100; width: 100; height: 100; onClicked: yes = true }
        })",
                    {});
    view.setContent({}, &buttons, buttons.create());
    view.resize(200, 100);
    view.show();
    QTest::mouseClick(&view, Qt::LeftButton, {}, {50, 50});
    EXPECT_THAT(shown_, ElementsAre("yes"));
}

}  // namespace

#include "questions_test.moc"
