// The client's side of the authentication: EAP with the gateways' own method.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <string>
#include <string_view>

#include "k3crypto/interfaces.h"
#include "k3proto/client.h"
#include "k3proto/ppp/message.h"

namespace PPP {

class EapObserver {
public:
    /// A packet for the gateway: code, identifier, length and data.
    virtual void sendEap(std::string_view packet) = 0;
    /// The last one again, which got lost or was asked for twice: the login has come no further.
    virtual void repeatEap(std::string_view packet) { sendEap(packet); }
    /// The last call of a good exchange; the frames of the network go through the session.
    virtual void onAuthSuccess(std::shared_ptr<K3Proto::Session> session) = 0;
    /// The last call of any other one.
    virtual void onAuthFailed(K3Proto::Error error) = 0;
    virtual void onNotify(K3Proto::Error error) = 0;
    /// Whether the connection has been given up, which may happen while the user decides on the
    /// gateway's certificate.
    virtual bool givenUp() const = 0;

protected:
    ~EapObserver() = default;
};

/// Runs on the thread of its attempt, which it holds while the user decides.
class EapNode {
public:
    using Clock = std::chrono::steady_clock;
    enum class FilterMode { forbidUnprotected = 0, permitUnprotected = 1, user = 2 };

    EapNode(EapObserver& observer, K3Proto::ClientId clientId, K3Proto::ICredProvider& credentials,
            const std::string& clientCert, const std::string& caChain, const std::string& crls,
            K3Proto::ProtoVersion version, std::function<Clock::time_point()> now = Clock::now);

    /// What Auth::init answers.
    int init();
    /// A packet from the gateway. Malformed ones and old identifiers are passed over; whoever
    /// repeats the last question gets the last answer again, also when all is over.
    void receive(std::string_view packet);

    /// Both sides have proved themselves, but the table that frames get their keys from is of no
    /// use. Chance does that to one handshake in 5500.
    bool lacksKeys() const { return lacksKeys_; }

    // What the gateway said of its networks.
    const std::list<K3Proto::Route>& protectedNetworks() const { return protected_; }
    const std::list<K3Proto::Route>& filterNetworks() const { return filter_; }
    FilterMode filterMode() const { return mode_; }

private:
    enum class State {
        idle,        // the gateway has to ask who the client is
        identified,  // its first message is due
        greeted,     // the second, with its certificate
        proven,      // the third, with its networks
        waiting,     // its verdict
        over,        // whatever comes now is too late
    };

    void identify(std::uint8_t id);
    void takeFragment(std::string_view data);
    void takeMessage(const std::string& bytes);
    void greet();
    void prove(const EAP::Message& message);
    void confirm(const EAP::Message& message, const std::string& bytes);
    void finish();

    void readRequirements(const std::string& data);
    void readMode(const std::string& data);
    void readNetworks(std::string data, std::list<K3Proto::Route>& networks);

    bool answerAgain();
    void repeat();
    void send(std::uint8_t code, std::string_view data);
    bool reply(const EAP::Message& message);
    void fail(K3Proto::Error error, const char* reason = nullptr);

    EapObserver& observer_;
    const K3Proto::ClientId clientId_;
    K3Proto::ICredProvider& credentials_;
    const std::string clientCert_, caChain_, crls_;
    const K3Proto::ProtoVersion version_;
    const std::function<Clock::time_point()> now_;
    const std::shared_ptr<K3Proto::Auth> auth_;

    State state_ = State::idle;
    std::uint8_t id_ = 0;  // of the last packet that counted
    std::string parts_;    // of an unfinished message
    std::string answer_;   // to that packet; empty while there is none
    Clock::time_point answered_;
    std::list<K3Proto::Route> protected_, filter_;
    FilterMode mode_ = FilterMode::forbidUnprotected;
    bool lacksKeys_ = false;
};

}  // namespace PPP
