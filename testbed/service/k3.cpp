// Connections to the older gateways, and those that are only played.
#include <strings.h>

#include <optional>

#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/engine.h"
#include "k3proto/client.h"
#include "k3proto/services.h"
#include "testbed/service/failure.h"
#include "testbed/service/gateway.h"
#include "testbed/service/identity.h"
#include "testbed/service/trust.h"

namespace service {
namespace {

using K3Proto::Error;
using kvr::messages::k3proto_enum_string;

End::Chance chanceOf(Error error) {
    switch (error) {
        using enum Error;
        case ServerUnreach:
        case PortUnreach:
        case ServerTimeout:
        case DisconnectedByServer:
        case ServerNotResponding:
        case TimeOutOnProxy:
            return End::MayRecover;
        // The user's own. What a gateway says of him isn't among it: that comes before the gateway
        // has proved itself, so a hotel could end the tunnel with it.
        case LoginFail:
        case DecryptFail:
        case UpdateSeedFail:
        case CrlOrRootFileParseFail:
        case InactivityTimeout:
            return End::ForGood;
        default:
            return End::NotHere;
    }
}

int resultOf(Error error) {
    switch (error) {
        using enum Error;
        case LoginFail:
            return kvr::result::authenticationFailed;
        case InvalidServerCert:
        case VerifyServerCertChain:
            return kvr::result::invalidGatewayChain;
        case CheckValidationValue:
            return kvr::result::gatewayNotAuthentic;
        case ClientCertExpired:
            return kvr::result::certificateExpired;
        case ClientCertRevoked:
            return kvr::result::certificateRevoked;
        case RootCertNotFound:
        case CrlOrRootFileParseFail:
            return kvr::result::rootCertificateNotLoaded;
        case DecryptFail:
            return kvr::result::wrongKeyPassword;
        case UpdateSeedFail:
            return kvr::result::randomNotReady;
        case InternalFatalError:
            return kvr::result::systemError;
        case ServerUnreach:
        case PortUnreach:
        case ServerTimeout:
        case ServerNotResponding:
            return kvr::result::gatewayNotReached;
        default:
            return kvr::result::connectionFailed;
    }
}

End endOf(Error error) {
    // The engine's name for whatever else networks and firewalls answer.
    if (error == Error::InternalNonfatalError) error = Error::ServerUnreach;
    return {chanceOf(error), resultOf(error), k3proto_enum_string(error),
            error == Error::DecryptFail ? End::KeyPassword : End::None};
}

K3Proto::ProxyAuth authOf(const std::string& name) {
    if (strcasecmp(name.c_str(), "basic") == 0) return K3Proto::ProxyAuth::Basic;
    if (strcasecmp(name.c_str(), "ntlm") == 0) return K3Proto::ProxyAuth::NTLM;
    return K3Proto::ProxyAuth::NoAuth;
}

K3Proto::ConnectionParams paramsOf(const Plan& plan) {
    const ConnectionConfigStruct& address = plan.address;
    const _proxy_params& proxy = address.proxy;
    K3Proto::ConnectionParams params;
    params.useProxy = !proxy.address.empty();
    params.serverAddress = params.useProxy ? address.address : plan.host;
    params.serverPort = address.isTcp ? address.tcpPort : address.udpPort;
    params.localPort = plan.profile.connection.params.localPort;
    params.transport = address.isTcp ? K3Proto::Transport::Tcp : K3Proto::Transport::Udp;
    params.proxyParams = {plan.host, proxy.port, authOf(proxy.auth), proxy.login, proxy.password};
    return params;
}

std::string text(const auto& bytes) {
    return {bytes.begin(), bytes.end()};
}

K3Proto::ProtoVersion versionOf(const SecContainer& certificate) {
    std::string text;
    unsigned int time;
    K3Proto::ProtoVersion version{};
    K3Proto::getX509CertDescription(certificate.data(), certificate.size(), text, text, text, text,
                                    text, text, text, text, &time, &time, &version);
    return version;
}

class K3Connection final : public Connection,
                           K3Proto::ICredProvider,
                           K3Proto::IStatusMonitor,
                           K3Proto::IDataMonitor {
public:
    K3Connection(const Plan& plan, Owner& owner)
        : plan_(plan), owner_(owner), client_(plan.options.fake, *this, *this, this) {
        auto params = paramsOf(plan_);
        std::string certificate, authorities;
        if (!plan_.options.fake) {
            const SecContainer& own = identity_.emplace(plan_).certificate();
            certificate = text(own);
            authorities = text(issuersOf(own));
            params.protoVersion = versionOf(own);
        }
        const auto timeout = plan_.profile.connection.params.disconnectOnTimeout;
        client_.connect(params, plan_.profile.name, certificate, authorities, "",
                        static_cast<int>(timeout), 0, 0);
    }

    void close(bool cutOff) override {
        if (cutOff) client_.setNetworkFlag(false);
        client_.disconnect();
    }
    Traffic traffic() const override {
        const auto stat = client_.getSessionStat();
        return {stat.receivedPackets, stat.sentPackets, stat.receivedBytes, stat.sentBytes};
    }

private:
    bool getCredentials(const K3Proto::ClientId&, K3Proto::Credentials& out) override try {
        if (plan_.options.fake) return true;
        KvrSecContainer password;
        plan_.profile.userConfig.password.getPasswdContainer(password);
        out = {text(identity_->key()), text(password)};
        return true;
    } catch (const Failure& failure) {
        objection_ = End{End::ForGood, failure.result, failure.what()};
        return false;
    }
    void afterCredentials() override {}
    bool storeKeyContainer(const void* data, std::size_t length) override {
        return identity_->replaceKey({static_cast<const unsigned char*>(data), length});
    }
    bool acceptServerCert(const std::string& certificate, const std::string&,
                          const std::vector<std::string>& others, bool verified) override {
        // The engine knows the issuers of the user only.
        std::vector<std::string> chain{certificate};
        chain.insert(chain.end(), others.begin(), others.end());
        const bool known = verified || isTrusted(chain);
        objection_ = owner_.objectionTo(SecContainer(certificate), known);
        return !objection_;
    }

    void onSocketCreated(int) override {}
    void onConnecting(K3Proto::ConnectingStage stage) override {
        owner_.onProgress(k3proto_enum_string(stage));
    }
    void onConnected(const K3Proto::IpConfig& config) override try {
        if (plan_.device) open(config);
        owner_.onUp();
    } catch (const std::exception& error) {
        kvr::log::error("Device %s: %s") % plan_.options.device % error.what();
        error_ = Error::InternalFatalError;
        client_.disconnect();
    }
    void onReconnecting(Error) override {}
    void onFailed(Error error) override {
        error_ = error;
        if (plan_.options.fake) onDisconnected();  // nothing else follows
    }
    void onNotify(Error notice) override { owner_.onProgress(k3proto_enum_string(notice)); }
    void onDisconnected() override {
        if (plan_.device) plan_.device->disconnect();
        if (objection_)
            owner_.onEnd(*objection_);
        else if (error_)
            owner_.onEnd(endOf(*error_));
        else
            owner_.onEnd({End::ForGood, kvr::result::terminatedByUser, {}});
    }
    void onData(const char* data, std::size_t length) override {
        if (plan_.device) plan_.device->write(reinterpret_cast<const unsigned char*>(data), length);
    }

    void open(const K3Proto::IpConfig& config) {
        std::set<testbed::Subnet> networks;
        for (const auto& [net, prefix] : config.protectedNetworks) networks.emplace(net, prefix);
        plan_.device->connect(
            testbed::addressOf(config.address), networks,
            [this](const unsigned char* packet, std::size_t length) {
                client_.sendData(reinterpret_cast<const char*>(packet), length);
            },
            [this](const std::string& text) {
                kvr::log::error("Device %s: %s") % plan_.options.device % text;
                client_.disconnect();
            });
    }

    const Plan plan_;
    Owner& owner_;
    std::optional<Identity> identity_;
    std::optional<End> objection_;  // of ours
    std::optional<Error> error_;
    K3Proto::Client client_;
};

}  // namespace

std::unique_ptr<Connection> connectK3(const Plan& plan, Owner& owner) {
    return std::make_unique<K3Connection>(plan, owner);
}

}  // namespace service
