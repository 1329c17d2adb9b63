// Revocation lists on their way from their servers, several at once. Nobody waits for the slow
// servers that another user's certificates name, nor for the first few of his own.
#pragma once

#include <atomic>
#include <boost/asio/thread_pool.hpp>
#include <future>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>
#include <utility>
#include <vector>

#include "core/certs/crlmanager.h"

namespace service {

/// Used by one thread.
class Downloads {
public:
    /// Ready once the list is stored, or there is a reason why not. Not valid: the user names too
    /// many.
    using List = std::shared_future<std::list<std::string>>;

    /// `changes` is held around each change of the machine's lists.
    Downloads(std::mutex& changes, std::stop_token stop)
        : changes_(changes), stop_(std::move(stop)) {}

    /// From now on, what has come can be asked for anew.
    void beginRound();
    /// Asks for the lists of these points, unless they are on their way, and returns at once.
    std::vector<List> load(const std::string& user, const CrlManager::Urls& points);

private:
    /// Several users may have it in line, and the first who gets there does it for all.
    struct Task {
        explicit Task(auto download) : work(std::move(download)) {}

        std::packaged_task<std::list<std::string>()> work;
        const List list = work.get_future().share();
        std::atomic_flag hasBegun;
    };
    struct Download {
        std::string user;
        std::shared_ptr<boost::asio::thread_pool> threads;  // all of the user's share them
        std::shared_ptr<Task> task;
    };

    std::shared_ptr<Task> makeTask(const std::string& point) const;

    std::mutex& changes_;
    const std::stop_token stop_;
    std::multimap<std::string, Download> downloads_;  // by address
};

}  // namespace service
