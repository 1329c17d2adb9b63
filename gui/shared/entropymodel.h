// Collects entropy from the user, who clicks at a moving target: the moments of the clicks and how
// far they are from its centre are samples for the process's GOST generator. Whoever can't use a
// mouse types letters instead. Once the generator has enough, it hands out a seed.
//
// Every collection ends with one of entropyReady(), entropyFailed() and entropyCanceled().
#pragma once

#include <QByteArray>
#include <QPointer>
#include <QRect>
#include <QTimer>
#include <QWindow>
#include <cstdint>
#include <memory>
#include <vector>

#include "core/request/rdtscreader.h"
#include "core/secrets/kvr_mask_scontainer.h"
#include "gui/shared/target.h"
#include "gui/shared/worker.h"

namespace crypto {
class randomInterface;
struct Entropy;
}  // namespace crypto

class EntropyModel : public QObject {
    Q_OBJECT

    /// Percent. Writing 0 also takes back what both generators have collected.
    Q_PROPERTY(
        int entropyProgress READ entropyProgress WRITE setEntropyProgress NOTIFY entropyUpdate)

public:
    explicit EntropyModel(QObject* parent = nullptr);
    ~EntropyModel() override;

    /// The target appears after a quarter of a second, in which the processor's counter is
    /// measured.
    Q_INVOKABLE void generateEntropy();
    Q_INVOKABLE void cancelEntropyGeneration();
    Q_INVOKABLE bool isGenerating() const { return generating_; }

    int entropyProgress() const { return progress_; }
    void setEntropyProgress(int progress);

    bool eventFilter(QObject* receiver, QEvent* event) override;

signals:
    void entropyUpdate(int progress);
    void entropyReady(QByteArray nextSeed);  // 40 bytes
    void entropyFailed();                    // the generator takes no more samples
    void entropyCanceled();

protected:
    /// That of the last collection, once.
    KvrSecContainer takeSeed() { return std::exchange(nextSeed_, {}); }

private:
    void showTarget();
    QRect screen() const;
    void moveTarget();
    void onTargetClicked(int x, int y);
    void onTyped();
    void onTargetMissed();
    unsigned char timeSinceLast();
    void take(const std::vector<crypto::Entropy>& samples);
    void showProgress();
    void end();

    std::shared_ptr<crypto::randomInterface> random_;
    KvrSecContainer nextSeed_;
    bool generating_ = false;
    int progress_ = 0;
    int clickProgress_ =
        0;  // the generator estimates little at first: every hit shows all the same

    std::shared_ptr<RdtscReader> counter_;
    std::uint64_t lastValue_ = 0;  // at the last sample
    // Nobody stops typing at once, and the next dialog isn't meant until there was a pause.
    QTimer typing_;
    QPointer<Target> target_;
    QTimer moving_;
    QPointer<QWindow> window_;  // stays in sight meanwhile
    Worker worker_;
};
