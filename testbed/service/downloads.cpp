#include "testbed/service/downloads.h"

#include <malloc.h>

#include <algorithm>
#include <boost/asio/post.hpp>
#include <chrono>

namespace service {

using namespace std::chrono_literals;

void Downloads::beginRound() {
    std::erase_if(downloads_, [](const auto& entry) {
        return entry.second.task->list.wait_for(0s) == std::future_status::ready;
    });
}

std::shared_ptr<Downloads::Task> Downloads::makeTask(const std::string& point) const {
    return std::make_shared<Task>([this, point] {
        auto failures = CrlManager().updateCrls({point}, changes_, 1h, stop_);
        malloc_trim(0);  // long lists take much room
        return failures;
    });
}

std::vector<Downloads::List> Downloads::load(const std::string& user,
                                             const CrlManager::Urls& points) {
    constexpr int most = 10'000;
    int count = 0;
    std::shared_ptr<boost::asio::thread_pool> threads;
    for (const auto& [point, download] : downloads_) {
        if (download.user != user) continue;
        ++count;
        threads = download.threads;
    }
    std::vector<List> lists;
    for (const std::string& point : points) {
        const auto [begin, end] = downloads_.equal_range(point);
        const bool isOnItsWay = std::any_of(begin, end, [&](const auto& entry) {
            return entry.second.user == user || entry.second.task->hasBegun.test();
        });
        if (!isOnItsWay && ++count > most) {
            lists.emplace_back();
            continue;
        }
        const auto task = begin != end ? begin->second.task : makeTask(point);
        lists.push_back(task->list);
        if (isOnItsWay) continue;
        if (!threads) threads = std::make_shared<boost::asio::thread_pool>(8);
        boost::asio::post(*threads, [task] {
            if (!task->hasBegun.test_and_set()) task->work();
        });
        downloads_.emplace(point, Download{user, threads, task});
    }
    return lists;
}

}  // namespace service
