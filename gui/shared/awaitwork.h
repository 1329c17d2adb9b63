// Waiting for work that takes its time, while the screens stay alive. Where nobody has to wait, a
// Worker does (gui/shared/worker.h).
#pragma once

#include <chrono>
#include <future>
#include <thread>
#include <type_traits>
#include <utility>

#include "gui/shared/eventloop.h"
#include "gui/shared/inputpause.h"

/// Runs the work on a thread of its own and answers what it answers, or throws. The calling thread
/// handles its events meanwhile, so anything that the user can do may happen before this returns.
/// When the application quits first, `giveUp` has to end the work.
template <typename Work, typename GiveUp>
auto awaitWork(Work work, GiveUp giveUp) {
    EventLoop loop;
    std::packaged_task<std::invoke_result_t<Work&>()> task(std::move(work));
    auto result = task.get_future();
    std::thread worker([&] {
        task();
        QMetaObject::invokeMethod(&loop, "quit", Qt::QueuedConnection);
    });
    loop.exec();
    if (result.wait_for(std::chrono::seconds(0)) != std::future_status::ready) giveUp();
    worker.join();
    return result.get();
}

/// The same for what the user has asked for: he can't go on where he started it.
template <typename Work, typename GiveUp = void (*)()>
auto awaitUndisturbed(
    Work work, GiveUp giveUp = [] {}) {
    const InputPause pause;
    return awaitWork(std::move(work), std::move(giveUp));
}
