// The PPP connection to a gateway: a link, a login, then a network. Everything but the outbox
// belongs to one thread.
#pragma once

#include <optional>
#include <span>

#include "k3proto/ppp/eap.h"
#include "k3proto/ppp/ipcp.h"
#include "k3proto/ppp/lcp.h"
#include "k3proto/ppp/outbox.h"
#include "k3proto/ppp/pap.h"

namespace PPP {

class NodeObserver {
public:
    virtual void onConnecting(K3Proto::ConnectingStage stage) = 0;
    virtual void onConnected(const K3Proto::IpConfig& config) = 0;
    /// Why the connection is about to end. The first reason counts, unless it is UnknownError.
    virtual void onDisconnecting(K3Proto::Error error) = 0;
    virtual void onNotify(K3Proto::Error error) = 0;
    /// An IP packet from the network.
    virtual void onPacket(std::string_view packet) = 0;
    /// Whether the user has left. Asked when he could have done so unnoticed.
    virtual bool givenUp() const = 0;

protected:
    ~NodeObserver() = default;
};

class PppNode : LcpObserver, EapObserver, PapObserver, IpcpObserver {
public:
    /// How the client logs in with EAP.
    struct Certificates {
        K3Proto::ClientId clientId;
        K3Proto::ICredProvider& credentials;
        const std::string &clientCert, &caChain, &crls;
        K3Proto::ProtoVersion version;
    };
    struct Password {
        std::string name, password;
    };

    PppNode(NodeObserver& observer, Outbox& outbox, Timers& timers, const Times& times,
            const Certificates& login);
    /// For lines, as the outbox is. Without a login the gateway must not ask for one.
    PppNode(NodeObserver& observer, Outbox& outbox, Timers& timers, const Times& times,
            const std::optional<Password>& login);

    enum class Readiness { ready, failed, cancelled };
    /// Asks for the credentials. Only for EAP, and before connect().
    Readiness init();
    void connect();
    /// Says good-bye. The connection is over when the gateway has answered, or has had its time.
    void disconnect(K3Proto::Error reason = K3Proto::Error::UnknownError);
    bool isOver() const { return phase_ == Phase::over; }
    /// It ends because chance left no keys for its frames.
    bool lacksKeys() const { return eap_ && eap_->lacksKeys(); }

    /// Records or datagrams that came together. What gets decrypted in them is wiped afterwards.
    void receive(std::span<const std::span<char>> records);
    /// Any part of a line.
    void receive(std::string_view bytes);

private:
    enum class Phase { dead, establish, authenticate, network, terminate, over };

    void receiveEncrypted(std::span<const std::span<char>> records);
    void receiveFrame(std::string_view bytes, bool encrypted);
    void startNetwork();
    void refuse(K3Proto::Error error);

    void sendLcp(std::string_view packet) override { outbox_.send(Proto::lcp, packet); }
    void onLcpOpened() override;
    void onLcpClosing(K3Proto::Error reason) override;
    void onLcpClosed(K3Proto::Error reason) override;

    void sendEap(std::string_view packet) override;
    void repeatEap(std::string_view packet) override { outbox_.send(Proto::eap, packet); }
    void onAuthSuccess(std::shared_ptr<K3Proto::Session> session) override;
    void onAuthFailed(K3Proto::Error error) override { refuse(error); }
    void onNotify(K3Proto::Error error) override;
    bool givenUp() const override { return observer_.givenUp(); }

    void sendPap(std::string_view packet) override { outbox_.send(Proto::pap, packet); }
    void onPapAnswer(bool accepted) override;

    void sendIpcp(std::string_view packet) override { outbox_.send(Proto::ipcp, packet); }
    void onIpcpOpened() override;
    void onIpcpClosing() override;
    void onIpcpClosed() override;

    NodeObserver& observer_;
    Outbox& outbox_;
    const Times& times_;
    Phase phase_ = Phase::dead;
    std::optional<EapNode> eap_;
    std::optional<PapNode> pap_;
    LcpNode lcp_;
    IpcpNode ipcp_;
    Timer login_;  // a gateway that goes on answering echoes may still have forgotten it

    std::optional<LineReader> line_;  // nothing: records come
    std::shared_ptr<K3Proto::Session> session_;
};

}  // namespace PPP
