// The machine's revocation lists, and the points from which they are downloaded.
#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <thread>
#include <vector>

#include "testbed/service/client.h"

namespace service {

class Crls {
public:
    Crls() : updater_([this](const std::stop_token& stop) { keepUpToDate(stop); }) {}

    /// Does what a client wants, save updates. Answers the result.
    static int change(Client& client, Change what, const nlohmann::json& data);
    /// Returns at once. The client is told how it ends.
    void update(const std::shared_ptr<Client>& client);
    /// Held around each change of the machine's certificates and lists.
    std::mutex& changes() { return changes_; }

private:
    /// Updates them for clients, and as often as the settings say.
    void keepUpToDate(const std::stop_token& stop);
    void updateFor(std::vector<Busy> clients);

    std::mutex changes_;
    std::mutex mutex_;  // guards those who wait
    std::condition_variable_any wanted_;
    std::vector<Busy> waiting_;
    std::jthread updater_;  // the last member: it uses the others
};

}  // namespace service
