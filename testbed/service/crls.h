// The machine's revocation lists, and the points from which they are downloaded.
#pragma once

#include <condition_variable>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <thread>
#include <vector>

#include "testbed/service/client.h"
#include "testbed/service/downloads.h"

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
    using Waiting = std::multimap<std::string, Busy>;  // by the user's name

    /// A client who has been told that lists take long, and hears when the last of them has come.
    struct Late {
        Busy waiting;
        std::vector<Downloads::List> lists;
    };

    /// Updates them for clients, and as often as the settings say.
    void keepUpToDate(const std::stop_token& stop);
    static void updateFor(Waiting clients, Downloads& downloads, std::list<Late>& late);

    std::mutex changes_;
    std::mutex mutex_;  // guards those who wait
    std::condition_variable_any wanted_;
    Waiting waiting_;
    std::jthread updater_;  // the last member: it uses the others
};

}  // namespace service
