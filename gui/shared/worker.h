// Work that takes its time, such as looking for tokens or checking certificates, beside the GUI
// thread. A model keeps a worker as its last member:
//
//     worker_.start([context] { return check(context); },             // on a thread of its own
//                   [this](auto answers) { show(std::move(answers)); });  // in the GUI thread
//
// Tasks run one after another, and only the latest counts: what is not yet done for an earlier one
// is left out. After a task that throws nothing is shown.
#pragma once

#include <QObject>
#include <QThreadPool>
#include <atomic>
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
        pool_.start([this, task, find = std::move(find), show = std::move(show)] {
            if (task != latest_) return;
            guarded("Worker", [&] {
                auto found = find();
                QMetaObject::invokeMethod(
                    this,
                    [this, task, show, found = std::move(found)]() mutable {
                        if (task == latest_) show(std::move(found));
                    },
                    Qt::QueuedConnection);
            });
        });
    }
    void cancel() { ++latest_; }

private:
    QThreadPool pool_;
    std::atomic<int> latest_ = 0;
};
