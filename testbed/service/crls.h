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
    static int change(Client& client, Change what, const std::string& user,
                      const nlohmann::json& data);
    /// Returns at once. The client is told how it ends.
    void update(const std::shared_ptr<Client>& client);

private:
    /// Updates them for clients, and as often as the settings say.
    void keepUpToDate(const std::stop_token& stop);
    void updateNow();

    std::mutex mutex_;
    std::condition_variable_any wanted_;
    std::vector<std::shared_ptr<Client>> waiting_;
    std::jthread updater_;
};

}  // namespace service
