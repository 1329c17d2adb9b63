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
        const List& list = entry.second.list;
        return !list.valid() || list.wait_for(0s) == std::future_status::ready;
    });
    std::erase_if(threads_, [this](const auto& threads) {
        return std::ranges::none_of(
            downloads_, [&](const auto& entry) { return entry.second.user == threads.first; });
    });
}

std::vector<Downloads::List> Downloads::load(const std::string& user,
                                             const CrlManager::Urls& points) {
    constexpr int most = 10'000;
    auto count = std::ranges::count_if(
        downloads_, [&](const auto& entry) { return entry.second.user == user; });
    std::vector<List> lists;
    for (const std::string& point : points) {
        const auto [place, isNew] = downloads_.try_emplace(point, user);
        List& list = place->second.list;
        if (isNew && ++count <= most) {
            const auto download = [this, point] {
                auto failures = CrlManager().updateCrls({point}, changes_, 1h, stop_);
                malloc_trim(0);  // long lists take much room
                return failures;
            };
            auto& threads = threads_.try_emplace(user, 8).first->second;
            list = boost::asio::post(threads, boost::asio::use_future(download)).share();
        }
        lists.push_back(list);
    }
    return lists;
}

}  // namespace service
