#include <gtest/gtest.h>

#include <QLineEdit>
#include <QSignalSpy>

#include "gui/tests/clicks.h"
#include "k4proto/keys/twcrypt_random.h"

namespace {

class EntropyTest : public testing::Test {
protected:
    EntropyTest() {
        startApplication();
        model_ = std::make_unique<EntropyModel>();
        QObject::connect(model_.get(), &EntropyModel::entropyReady, [this](const QByteArray& seed) {
            ended_ += "ready";
            seed_ = seed;
        });
        QObject::connect(model_.get(), &EntropyModel::entropyFailed,
                         [this] { ended_ += "failed"; });
        QObject::connect(model_.get(), &EntropyModel::entropyCanceled,
                         [this] { ended_ += "canceled"; });
    }

    void start() {
        ended_.clear();
        seed_.clear();
        model_->generateEntropy();
        EXPECT_TRUE(model_->isGenerating());
        ASSERT_TRUE(await(visibleTarget));
    }
    std::unique_ptr<EntropyModel> model_;
    std::string ended_;
    QByteArray seed_;
};

TEST_F(EntropyTest, ClicksAtTheTargetGiveASeedEvenAfterAFailure) {
    start();
    // The generator gives up when time and again the samples are no noise.
    K4MaskedSecContainer<40> seed;
    const unsigned char same = 0;
    for (int i = 0; i < 2000; ++i)
        crypto::getGostRandom(false)->addEntropy({{1, &same, 8}, {0, &same, 4}}, seed);
    hitTarget();
    EXPECT_EQ(ended_, "failed");
    EXPECT_EQ(model_->entropyProgress(), 0);
    EXPECT_FALSE(visibleTarget());

    start();
    EXPECT_GT(giveEntropy(*model_), 22);
    EXPECT_EQ(ended_, "ready");
    EXPECT_EQ(seed_.size(), 40);
    EXPECT_FALSE(model_->isGenerating() || visibleTarget());
}

TEST_F(EntropyTest, AMissTakesBackAHitAndACancelEverything) {
    model_->cancelEntropyGeneration();
    EXPECT_EQ(ended_, "") << "nothing runs";
    start();
    hitTarget();
    hitTarget();
    EXPECT_EQ(model_->entropyProgress(), 6);
    QTest::mouseClick(visibleTarget(), Qt::LeftButton, {},
                      {1, 1});  // a corner, outside of the circle
    QCoreApplication::processEvents();
    EXPECT_EQ(model_->entropyProgress(), 3);
    for (const int left : {3, 0}) {
        QEvent leave(QEvent::WindowDeactivate);  // a click at anything else
        QCoreApplication::sendEvent(visibleTarget(), &leave);
        QCoreApplication::processEvents();
        EXPECT_EQ(model_->entropyProgress(), left) << "the rest of a double click is no miss";
        QTest::qWait(1100);
    }
    model_->cancelEntropyGeneration();
    EXPECT_EQ(ended_, "canceled");
    EXPECT_FALSE(visibleTarget());
}

TEST_F(EntropyTest, SoDoesTypingButNotAHeldKey) {
    start();
    QKeyEvent held(QEvent::KeyPress, Qt::Key_A, {}, "a", true);
    QCoreApplication::sendEvent(visibleTarget(), &held);
    QCoreApplication::processEvents();
    EXPECT_EQ(model_->entropyProgress(), 0);
    for (int typed = 0; model_->isGenerating() && typed < 200; ++typed) {
        QTest::qWait(1 + static_cast<int>(arc4random_uniform(10)));
        QTest::keyClick(visibleTarget(), Qt::Key_A);
        QCoreApplication::processEvents();
    }
    EXPECT_EQ(ended_, "ready");
    EXPECT_EQ(seed_.size(), 40);

    // Whoever goes on typing, however long, writes nothing into the next dialog. After a pause, a
    // password loses no letter.
    QLineEdit next;
    next.show();
    for (int typed = 0; typed < 15; ++typed) {
        QTest::keyClick(&next, Qt::Key_B);
        QTest::qWait(100);
    }
    EXPECT_EQ(next.text(), "");
    QTest::qWait(600);
    QTest::keyClick(&next, Qt::Key_C);
    EXPECT_EQ(next.text(), "c");
}

TEST_F(EntropyTest, ReturnPressesNothingBehindAWord) {
    start();
    QLineEdit dialog;
    dialog.show();
    QSignalSpy pressed(&dialog, &QLineEdit::returnPressed);
    QTest::keyClick(&dialog, Qt::Key_A);
    QTest::keyClick(&dialog, Qt::Key_Return);
    EXPECT_EQ(pressed.count(), 0);
    QTest::qWait(600);
    QTest::keyClick(&dialog, Qt::Key_Return);
    EXPECT_EQ(pressed.count(), 1);
}

TEST_F(EntropyTest, KeysLeadBackToTheWindow) {
    QWindow window;
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    start();
    ASSERT_TRUE(QTest::qWaitForWindowActive(visibleTarget()));
    QTest::keyClick(visibleTarget(), Qt::Key_Escape);
    EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
}

}  // namespace
