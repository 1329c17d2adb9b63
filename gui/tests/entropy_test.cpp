#include <gtest/gtest.h>

#include <QApplication>
#include <QTest>
#include <QVariant>

#include "gui/shared/entropymodel.h"
#include "gui/tests/application.h"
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

    static Target* target() {
        for (QWidget* window : QApplication::topLevelWidgets())
            if (auto* const target = qobject_cast<Target*>(window); target && target->isVisible())
                return target;
        return nullptr;
    }
    void start() {
        ended_.clear();
        seed_.clear();
        model_->generateEntropy();
        EXPECT_TRUE(model_->isGenerating());
        ASSERT_TRUE(await(target));
    }
    /// Somewhere in the circle, as people do.
    static void hit() {
        const int off = static_cast<int>(arc4random_uniform(40));
        QTest::qWait(1 + static_cast<int>(arc4random_uniform(10)));
        QTest::mouseClick(target(), Qt::LeftButton, {},
                          target()->rect().center() + QPoint(off, 20 - off));
        QCoreApplication::processEvents();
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
    hit();
    EXPECT_EQ(ended_, "failed");
    EXPECT_EQ(model_->entropyProgress(), 0);
    EXPECT_FALSE(target());

    start();
    int hits = 0;
    while (ended_.empty() && ++hits < 100) {
        hit();
        EXPECT_GE(model_->entropyProgress(), std::min(66, 3 * hits));
    }
    EXPECT_EQ(ended_, "ready");
    EXPECT_EQ(seed_.size(), 40);
    EXPECT_GT(hits, 22);
    EXPECT_FALSE(model_->isGenerating() || target());
}

TEST_F(EntropyTest, AMissTakesBackAHitAndACancelEverything) {
    model_->cancelEntropyGeneration();
    EXPECT_EQ(ended_, "") << "nothing runs";
    start();
    hit();
    hit();
    EXPECT_EQ(model_->entropyProgress(), 6);
    QTest::mouseClick(target(), Qt::LeftButton, {}, {1, 1});  // a corner, outside of the circle
    QCoreApplication::processEvents();
    EXPECT_EQ(model_->entropyProgress(), 3);
    QEvent leave(QEvent::WindowDeactivate);  // a click at anything else
    QCoreApplication::sendEvent(target(), &leave);
    QCoreApplication::processEvents();
    EXPECT_EQ(model_->entropyProgress(), 0);
    model_->cancelEntropyGeneration();
    EXPECT_EQ(ended_, "canceled");
    EXPECT_FALSE(target());
}

}  // namespace
