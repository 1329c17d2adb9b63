// Waiting for what nothing ends early: a question to a silent name server, for instance.
#pragma once

#include <chrono>
#include <functional>
#include <future>
#include <optional>
#include <thread>
#include <type_traits>
#include <utility>

namespace kvr {

/// Does the work on a thread of its own. Answers and throws what the work does, or answers nothing
/// soon after `givenUp` says so: the thread goes on alone then, so the work owns all that it uses.
template <typename Work>
auto unlessGivenUp(Work work, const std::function<bool()>& givenUp)
    -> std::optional<std::invoke_result_t<Work&>> {
    std::packaged_task<std::invoke_result_t<Work&>()> task(std::move(work));
    auto result = task.get_future();
    std::thread(std::move(task)).detach();
    while (result.wait_for(std::chrono::milliseconds(100)) != std::future_status::ready)
        if (givenUp()) return {};
    return result.get();
}

}  // namespace kvr
