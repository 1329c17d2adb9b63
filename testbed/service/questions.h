// What a session asks its user, through the front end that wanted the tunnel.
#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <utility>

#include "core/secrets/kvr_passwd.h"
#include "testbed/service/client.h"
#include "testbed/service/reader.h"

namespace service {

/// One at a time. Nothing, or false: the user does not want to, or does not answer in time; or the
/// answer is of no use any more, which `stop` tells.
class Questions {
public:
    struct Secret {
        KvrPasswd text;
        bool store;  // in the profile
    };

    Questions(std::shared_ptr<Client> client, std::string profile)
        : client_(std::move(client)), profile_(std::move(profile)) {}

    /// The old one has expired. The front end changes the key itself.
    std::optional<Secret> newKeyPassword(const std::stop_token& stop);
    // Those that the user gave were wrong.
    std::optional<Secret> keyPassword(std::uint32_t attemptsLeft, const std::stop_token& stop);
    std::optional<Secret> userPassword(std::uint32_t attemptsLeft, const std::stop_token& stop);
    std::optional<Secret> oneTimePassword(const std::stop_token& stop);
    bool trustsServer(const std::string& text, const std::stop_token& stop);

    /// From the front end.
    void answer(Ask type, Reader content);

private:
    struct Question {
        Tell type;
        Ask yes, no;
        std::chrono::seconds limit;  // 0: as long as the client lives
    };
    struct Answer {
        Ask type;
        Secret secret;
    };
    std::optional<Secret> ask(const Question& question, const std::string& text,
                              const std::stop_token& stop);
    std::string aboutSecret(std::uint32_t attemptsLeft) const;

    const std::shared_ptr<Client> client_;
    const std::string profile_;
    std::mutex mutex_;  // guards what follows
    std::condition_variable_any answered_;
    std::deque<std::pair<Tell, std::string>> unanswered_;  // front ends answer one after the other
    std::optional<Answer> answer_;
};

}  // namespace service
