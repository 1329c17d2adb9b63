#include "core/users/homes.h"

#include <algorithm>
#include <mutex>

namespace kvr {

std::shared_ptr<void> enterHomeOf(const std::string& user) {
    using Clock = std::chrono::steady_clock;
    struct Visitors {
        std::mutex mutex;
        std::multimap<std::string, Clock::time_point> entered;
    };
    static const auto all = std::make_shared<Visitors>();  // which some may outlive
    const std::lock_guard lock(all->mutex);
    const auto now = Clock::now();
    const auto [begin, end] = all->entered.equal_range(user);
    if (std::any_of(begin, end, [&](auto& one) { return now - one.second >= patienceWithHomes; }))
        return nullptr;
    return {all.get(), [visitors = all, place = all->entered.emplace(user, now)](void*) {
                const std::lock_guard leaving(visitors->mutex);
                visitors->entered.erase(place);
            }};
}

}  // namespace kvr
