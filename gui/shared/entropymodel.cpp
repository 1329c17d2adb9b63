#include "gui/shared/entropymodel.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QScreen>
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>

#include "core/cryptoloader.h"
#include "core/log/log.h"
#include "k3proto/services.h"
#include "k4proto/keys/twcrypt_random.h"

using namespace std::chrono_literals;

namespace {

constexpr int hitProgress = 3, mostHitProgress = 66;
constexpr int margin = 15;  // pixels between the target and the edges

int anywhere(int start, int length, int size) {
    const int room = std::max(1, length - size - 2 * margin);
    return start + margin + static_cast<int>(arc4random_uniform(static_cast<unsigned>(room)));
}

}  // namespace

EntropyModel::EntropyModel(QObject* parent)
    : QObject(parent), random_(crypto::getGostRandom(false)) {
    connect(&moving_, &QTimer::timeout, this, &EntropyModel::moveTarget);
    typing_.setSingleShot(true);
    typing_.setInterval(500ms);
    connect(&typing_, &QTimer::timeout, this, [this] {
        if (!generating_) qApp->removeEventFilter(this);
    });
}

EntropyModel::~EntropyModel() {
    end();
}

void EntropyModel::setEntropyProgress(int progress) {
    if (progress == 0) {
        const CryptoLoader::Use olderGateways;
        K3Proto::Random::revokeAllEntropy();
        random_ = crypto::getGostRandom(true);
    }
    progress_ = progress;
    clickProgress_ = std::min(progress, mostHitProgress);
}

void EntropyModel::generateEntropy() {
    if (generating_) {
        kvr::log::debug("Already in the process of generating entropy");
        return;
    }
    kvr::log::debug("Start entropy generation");
    generating_ = true;
    // A generator that has refused a sample once takes no more.
    random_ = crypto::getGostRandom(true);
    progress_ = clickProgress_ = 0;
    emit entropyUpdate(0);
    worker_.start([] { return std::make_shared<RdtscReader>(); },
                  [this](std::shared_ptr<RdtscReader> counter) {
                      counter_ = std::move(counter);
                      lastValue_ = counter_->value();
                      showTarget();
                  });
}

void EntropyModel::showTarget() {
    window_ = QGuiApplication::focusWindow();
    if (window_) window_->setFlag(Qt::WindowStaysOnTopHint);
    target_ = new Target(screen());
    // Once the mouse event is over: the last click ends the target.
    connect(target_, &Target::clicked, this, &EntropyModel::onTargetClicked, Qt::QueuedConnection);
    connect(target_, &Target::missed, this, &EntropyModel::onTargetMissed, Qt::QueuedConnection);
    // The target has taken the keyboard from the dialog with "Cancel".
    if (window_) connect(target_, &Target::typed, window_, &QWindow::requestActivate);
    qApp->installEventFilter(this);
    moveTarget();
}

/// The one with the window: nobody looks for the target on another.
QRect EntropyModel::screen() const {
    const QScreen* const screen = window_ ? window_->screen() : QGuiApplication::primaryScreen();
    return screen ? screen->availableGeometry() : QRect();
}

void EntropyModel::moveTarget() {
    if (!target_) return;
    const QRect room = screen();
    target_->move(anywhere(room.left(), room.width(), target_->width()),
                  anywhere(room.top(), room.height(), target_->height()));
    target_->show();
    target_->raise();
    moving_.start(2s);
}

void EntropyModel::onTargetClicked(int x, int y) {
    if (!target_) return;
    const unsigned char time = timeSinceLast();
    const auto distance = static_cast<unsigned char>(
        static_cast<int>(std::hypot(x - target_->width() / 2, y - target_->height() / 2)));
    take({{1, &time, 8}, {0, &distance, 4}});
}

/// All that is typed, whichever window has the keyboard. Neither a space between words nor the
/// Return behind one presses "Cancel".
bool EntropyModel::eventFilter(QObject* /*receiver*/, QEvent* event) {
    // The window below is kept in front, too, and each click at it raises it above the target.
    if (target_ &&
        (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::WindowDeactivate))
        target_->raise();
    if (event->type() != QEvent::KeyPress) return false;
    const auto& key = *static_cast<const QKeyEvent*>(event);
    const bool isText = !key.text().isEmpty() && key.text().front().isPrint();
    const bool isReturn = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    if (!isText && !(isReturn && typing_.isActive())) return false;
    typing_.start();
    // A key that is held comes at the machine's pace. And the last one ends what it is sent to.
    if (generating_ && isText && !key.isAutoRepeat())
        QMetaObject::invokeMethod(this, &EntropyModel::onTyped, Qt::QueuedConnection);
    return true;
}

void EntropyModel::onTyped() {
    if (!target_ || !counter_->can_be_used()) return;
    const unsigned char time = timeSinceLast();
    take({{1, &time, 8}});
}

unsigned char EntropyModel::timeSinceLast() {
    const std::uint64_t value = counter_->value();
    return static_cast<unsigned char>(value - std::exchange(lastValue_, value));
}

void EntropyModel::take(const std::vector<crypto::Entropy>& samples) {
    K4MaskedSecContainer<40> seed;
    if (random_->addEntropy(samples, seed) == 1) {
        kvr::log::debug("Failed to add next chunk of entropy");
        progress_ = clickProgress_ = 0;
        nextSeed_ = {};
        end();
        emit entropyFailed();
    } else if (random_->isReady()) {
        kvr::log::debug("Entropy ready");
        end();
        progress_ = 100;
        emit entropyUpdate(progress_);
        nextSeed_ = seed.body();
        emit entropyReady(QByteArray(reinterpret_cast<const char*>(nextSeed_.data()),
                                     static_cast<int>(nextSeed_.size())));
    } else {
        if (clickProgress_ < mostHitProgress) clickProgress_ += hitProgress;
        showProgress();
        moveTarget();
    }
}

void EntropyModel::onTargetMissed() {
    if (!target_) return;
    random_->revokeLastEntropy();
    if (clickProgress_ >= hitProgress) clickProgress_ -= hitProgress;
    showProgress();
}

void EntropyModel::showProgress() {
    progress_ = std::max(clickProgress_, random_->getReadyPercent());
    emit entropyUpdate(progress_);
    kvr::log::debug("Entropy ready percent: %d") % progress_;
}

void EntropyModel::cancelEntropyGeneration() {
    if (!generating_) return;
    nextSeed_ = {};
    end();
    emit entropyCanceled();
    kvr::log::debug("User canceled entropy generation");
}

void EntropyModel::end() {
    generating_ = false;
    worker_.cancel();
    if (typing_.isActive())
        typing_.start();
    else
        qApp->removeEventFilter(this);
    moving_.stop();
    counter_.reset();
    if (target_) {
        target_->hide();
        target_->deleteLater();
        target_ = nullptr;
    }
    if (window_) window_->setFlag(Qt::WindowStaysOnTopHint, false);
    window_ = nullptr;
}
