// Work that takes its time, such as looking for tokens or checking certificates, beside the GUI
// thread. A model keeps a worker as its last member:
//
//     worker_.start([context] { return check(context); },             // on a thread of its own
//                   [this](auto answers) { show(std::move(answers)); });  // in the GUI thread
//
// Tasks run one after another, and only the latest counts: what is not yet begun for an earlier one
// is left out. A long one can take a parameter, a function that tells whether it is still the
// latest. After a task that throws nothing is shown.
#pragma once

#include <QObject>
#include <QThreadPool>
#include <atomic>
#include <type_traits>
#include <utility>

#include "gui/shared/guarded.h"

class Worker : public QObject {
public:
    Worker() { pool_.setMaxThreadCount(1); }
    /// Waits for the running task, which may use what was there before the worker.
    ~Worker() override {
        cancel();
        pool_.waitForDone();
    }

    template <typename Find, typename Show>
    void start(Find find, Show show) {
        const int task = ++latest_;
        const auto isLatest = [this, task] { return task == latest_; };
        const auto work = [this, isLatest, find = std::move(find), show = std::move(show)] {
            if (!isLatest()) return;
            guarded("Worker", [&] {
                auto found = [&] {
                    if constexpr (std::is_invocable_v<const Find&>)
                        return find();
                    else
                        return find(isLatest);
                }();
                QMetaObject::invokeMethod(
                    this,
                    [isLatest, show, found = std::move(found)]() mutable {
                        if (isLatest()) show(std::move(found));
                    },
                    Qt::QueuedConnection);
            });
        };
        // Once the GUI thread is done with what it does now: another task may follow at once.
        QMetaObject::invokeMethod(
            this,
            [this, isLatest, work] {
                if (isLatest()) pool_.start(work);
            },
            Qt::QueuedConnection);
    }
    void cancel() { ++latest_; }

private:
    QThreadPool pool_;
    std::atomic<int> latest_ = 0;
};
