// The client's side of the authentication: EAP with the gateways' own method.
#pragma once

#include <list>
#include <memory>
#include <string>
#include <string_view>

#include "k3crypto/interfaces.h"
#include "k3proto/client.h"

namespace PPP {

class EapObserver {
public:
    /// A packet for the gateway: code, identifier, length and data.
    virtual void sendEap(std::string_view packet) = 0;
    /// The last call of a good exchange; the frames of the network go through the session.
    virtual void onAuthSuccess(std::shared_ptr<K3Proto::Session> session) = 0;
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
    enum class FilterMode { forbidUnprotected = 0, permitUnprotected = 1, user = 2 };

    EapNode(EapObserver& observer, K3Proto::ClientId clientId, K3Proto::ICredProvider& credentials,
            const std::string& clientCert, const std::string& caChain, const std::string& crls,
            K3Proto::ProtoVersion version);

    /// What Auth::init answers.
    int init();
    /// A packet from the gateway. Malformed ones and old identifiers are passed over.
    void receive(std::string_view packet);

    // What the gateway said of its networks.
    const std::list<K3Proto::Route>& protectedNetworks() const { return protected_; }
    const std::list<K3Proto::Route>& filterNetworks() const { return filter_; }
    FilterMode filterMode() const { return mode_; }

private:
    std::list<K3Proto::Route> protected_, filter_;
    FilterMode mode_ = FilterMode::forbidUnprotected;
};

}  // namespace PPP
