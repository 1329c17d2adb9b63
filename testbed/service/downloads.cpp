#include "testbed/service/downloads.h"

#include <malloc.h>

#include <algorithm>
#include <boost/asio/post.hpp>
#include <boost/asio/use_future.hpp>
#include <chrono>

namespace service {

using namespace std::chrono_literals;

void Downloads::beginRound() {
    std::erase_if(downloads_, [](const auto& entry) {
        return entry.second.list.wait_for(0s) == std::future_status::ready;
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
        const auto known = std::find_if(begin, end, [&](const auto& entry) {
            return entry.second.user == user || *entry.second.hasBegun;
        });
        List& list = lists.emplace_back(known == end ? List() : known->second.list);
        if (list.valid() || ++count > most) continue;
        const auto hasBegun = std::make_shared<std::atomic<bool>>(false);
        const auto download = [this, point, hasBegun] {
            *hasBegun = true;
            auto failures = CrlManager().updateCrls({point}, changes_, 1h, stop_);
            malloc_trim(0);  // long lists take much room
            return failures;
        };
        if (!threads) threads = std::make_shared<boost::asio::thread_pool>(8);
        list = boost::asio::post(*threads, boost::asio::use_future(download)).share();
        downloads_.emplace(point, Download{user, threads, hasBegun, list});
    }
    return lists;
}

}  // namespace service
