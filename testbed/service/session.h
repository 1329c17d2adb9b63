// The tunnel of one user, from his wish to its end.
//
// The session's thread tries the profile's gateways until one takes the user in, watches over the
// connection, and after a loss tries again. The device is the session's: connections come and go,
// and while there is none, nothing that is meant for the office leaves on another way.
#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <stop_token>
#include <thread>
#include <vector>

#include "testbed/service/client.h"
#include "testbed/service/gateway.h"
#include "testbed/service/questions.h"
#include "testbed/service/reader.h"
#include "testbed/service/way.h"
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
    /// An empty address stands for any, and a long one may be cut as statistics cut it.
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
    enum State : std::int32_t {
        Over,           // there is no device any more, and another session may begin
        Connecting,     // for the first time; the user is asked for what is missing or wrong
        Connected,      // a gateway takes the device's packets
        Disconnecting,  // the user wants no more
        Reconnecting,   // the device's packets are lost until a gateway takes them again; nobody
                        // is asked but for one-time passwords
    };

    // On the session's own thread. Those that answer an End have failed; nothing: a tunnel stands.
    void run();
    std::optional<End> connect();
    std::optional<End> reconnect();
    /// One round. The end is the one that counts most.
    std::optional<End> tryGateways();
    std::optional<End> attempt(const ConnectionConfigStruct& address);
    /// Returns when the tunnel has gone for good.
    void keep();

    /// Asks for a new password when that of the profile's key has expired. The old one still works.
    void renewKeyPassword();
    /// Whether the user has given another password after a refusal.
    bool correctPassword(const End& end);
    /// Whether the profile has another one, changed while the tunnel stood.
    bool takeStoredPassword();
    void storeSecrets();

    /// Waits for news of the connection. False: it is to be closed, since the user leaves, or the
    /// machine has gone to another network.
    bool watch(std::unique_lock<std::mutex>& lock, const auto& news);
    /// Closes the connection, unless it has ended by itself.
    End finish(std::unique_lock<std::mutex>& lock);
    /// False: the user left meanwhile. A new network ends the pause.
    bool pause(std::chrono::steady_clock::time_point end);

    /// Whether the front end hands on the user's answers, save one-time passwords.
    bool asks() const;

    // The connection's, on its threads.
    void onProgress(const std::string& text) override;
    void onUp() override;
    void onEnd(End end) override;
    std::optional<End> objectionTo(const SecContainer& certificate, bool verified) override;
    std::optional<KvrSecContainer> oneTimePassword() override;

    const Options options_;
    Wish wish_;
    _Account profile_;
    std::vector<ConnectionConfigStruct> addresses_;  // the one that worked last comes first
    const std::shared_ptr<Client> client_;
    Questions questions_;
    int wrongPasswords_ = 0;
    std::optional<testbed::TunDevice> device_;  // nothing: connections are only played
    Way way_;                                   // to the gateway of the latest attempt
    std::stop_source attempt_;                  // it is given up
    std::chrono::steady_clock::time_point lastRound_;

    mutable std::mutex mutex_;  // guards what follows
    std::condition_variable_any changed_;
    State state_ = Connecting;
    std::string server_;
    std::optional<Request> request_;  // the connect request, while it waits
    std::vector<Request> leaving_;    // requests to disconnect
    std::unique_ptr<Connection> connection_;
    bool up_ = false;
    std::optional<End> end_;
    Traffic traffic_;                     // of earlier connections
    std::vector<SecContainer> accepted_;  // certificates

    std::stop_source stop_;  // the user wants no tunnel any more
    std::thread thread_;
};

}  // namespace service
