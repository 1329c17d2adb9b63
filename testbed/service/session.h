// The tunnel of one user: the attempts to connect, what he is asked on the way, and what comes
// after a loss.
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <stop_token>
#include <thread>
#include <vector>

#include "testbed/service/client.h"
#include "testbed/service/gateway.h"
#include "testbed/service/reader.h"
#include "testbed/service/wish.h"

namespace service {

class Session : Owner {
public:
    /// Begins at once. The request is finished when the tunnel stands, or none will.
    Session(Request request, const Wish& wish, const _Account& profile, const Options& options);
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;
    /// Ends the tunnel.
    ~Session();

    const std::string& user() const { return wish_.user; }
    /// An empty address stands for any.
    bool leadsTo(const std::string& server) const;
    bool over() const;
    /// What statistics tell of it.
    std::string record() const;

    /// The user's answer to a question.
    void answer(const Client& from, Ask type, Reader content);
    /// Ends the attempts while the request waits.
    void callOff(const Client& from);
    /// The request is finished when the tunnel has gone.
    void disconnect(Request request);

private:
    /// As clients know them.
    enum State : std::int32_t { Over, Connecting, Connected, Disconnecting, Reconnecting };

    struct Question {
        Tell type;
        Ask yes, no;
        std::chrono::seconds limit;  // 0: as long as the client lives
    };
    struct Answer {
        Ask type;
        KvrPasswd secret;
        bool store = false;
    };

    // On the session's own thread.
    void run();
    /// Asks for a new password when that of the profile's key has expired. The old one still works.
    void renewKeyPassword();
    /// Tries until a tunnel stands, which is 0, or there is nothing left to try.
    int connect();
    /// Nothing: the tunnel stands.
    std::optional<End> attempt(const ConnectionConfigStruct& address);
    /// Whether the user has given another password after a refusal.
    bool correctPassword(const End& end);
    void storeSecrets();
    /// Returns when the tunnel has gone for good.
    void keep();
    End awaitEnd();
    bool pause(std::chrono::seconds time);

    // On any. Nothing: the user does not want to, or does not answer.
    std::optional<Answer> ask(const Question& question, const std::string& text);
    std::optional<Answer> askSecret(const Question& question, std::uint32_t attemptsLeft);

    // The connection's, on its threads.
    void onProgress(const std::string& text) override;
    void onUp() override;
    void onEnd(End end) override;
    int objectionTo(const SecContainer& certificate, bool verified) override;
    std::optional<KvrSecContainer> oneTimePassword() override;

    const Options options_;
    Wish wish_;
    _Account profile_;
    const std::shared_ptr<Client> client_;
    int wrongPasswords_ = 0;

    mutable std::mutex mutex_;  // guards what follows
    std::condition_variable_any changed_;
    State state_ = Connecting;
    std::string server_;
    std::optional<Request> request_;  // the connect request, while it waits
    std::vector<Request> leaving_;    // requests to disconnect
    std::unique_ptr<Connection> connection_;
    bool up_ = false;
    std::optional<End> end_;
    Traffic traffic_;  // of earlier connections
    std::optional<Answer> answer_;
    std::vector<SecContainer> accepted_;  // certificates

    std::stop_source stop_;  // the user wants no tunnel any more
    std::thread thread_;
};

}  // namespace service
