// Looking into the homes of many users, of which one may be on a server that is gone.
#pragma once

#include <chrono>
#include <future>
#include <list>
#include <map>
#include <memory>
#include <string>
#include <thread>
#include <type_traits>
#include <utility>

#include "core/log/log.h"

namespace kvr {

inline constexpr std::chrono::seconds patienceWithHomes(5);

/// The caller is in the user's home as long as somebody holds the answer. Null: somebody else has
/// been waiting there for too long, so the caller would, too.
std::shared_ptr<void> enterHomeOf(const std::string& user);

/// Does work(user) for all users at once, each on a thread of its own, and answers what it does for
/// those whose homes let it finish within some seconds. Otherwise the thread goes on alone, so the
/// work owns all that it uses.
template <typename Work>
auto inHomesOf(const std::list<std::string>& users, const Work& work) {
    using Answer = std::invoke_result_t<const Work&, const std::string&>;
    std::map<std::string, std::future<Answer>> visits;
    for (const std::string& user : users) {
        auto entered = enterHomeOf(user);
        if (!entered) continue;
        std::packaged_task<Answer()> task([work, user, entered]() mutable {
            const auto visit = std::move(entered);
            return work(user);
        });
        visits[user] = task.get_future();
        std::thread(std::move(task)).detach();
    }
    const auto end = std::chrono::steady_clock::now() + patienceWithHomes;
    std::map<std::string, Answer> answers;
    for (auto& [user, answer] : visits) try {
            if (answer.wait_until(end) == std::future_status::ready)
                answers[user] = answer.get();
            else
                log::warning("The home of %s does not answer") % user;
        } catch (const std::exception& error) {
            log::warning("The home of %s: %s") % user % error.what();
        }
    return answers;
}

}  // namespace kvr
