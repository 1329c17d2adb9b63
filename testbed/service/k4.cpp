// Connections to the newer gateways.
#include "core/messages/codes.h"
#include "k4proto/client.h"

#include <strings.h>

#include <optional>

#include "core/messages/download.h"
#include "core/messages/engine.h"
#include "k4proto/certificates/cert.h"
#include "k4proto/keys/platform.h"
#include "testbed/k4client/server.h"
#include "testbed/k4client/tunnel.h"
#include "testbed/service/failure.h"
#include "testbed/service/gateway.h"
#include "testbed/service/identity.h"
#include "testbed/service/trust.h"

namespace service {
namespace {

using k4proto::Errors;
using kvr::messages::k4proto_enum_string;

End endOf(Errors error) {
    using enum Errors;
    const auto chance = [&] {
        switch (error) {
            // The user's own: his login, his certificate and key, his wish. That he is revoked
            // isn't among it: gateways say so in clear, and so can anybody on the way.
            case NoError:
            case LoginFail:
            case WrongOTP:
            case ClientCertExpired:
            case RootCertificateRevoke:
            case RootCertNotFound:
            case CrlOrRootFileParseFail:
            case DecryptFail:
            case UpdateSeedFail:
            case RandomBroken:
            case InactivityTimeout:
                return End::ForGood;
            case TimeOutOnProxy:
                return End::MayRecover;
            default:
                return recoverable(error) ? End::MayRecover : End::NotHere;
        }
    }();
    const auto wrong = error == LoginFail     ? End::UserPassword
                       : error == DecryptFail ? End::KeyPassword
                       : error == WrongOTP    ? End::OneTimePassword
                                              : End::None;
    const auto result = [&] {
        switch (error) {
            case NoError:  // the user wanted no more
                return kvr::result::terminatedByUser;
            case LoginFail:
            case WrongOTP:
            case NeedOTP:
                return kvr::result::authenticationFailed;
            case VerifyServerCertChain:
                return kvr::result::invalidGatewayChain;
            case CheckValidationValue:
                return kvr::result::gatewayNotAuthentic;
            case RootCertNotFound:
            case CrlOrRootFileParseFail:
                return kvr::result::rootCertificateNotLoaded;
            case ClientCertExpired:
                return kvr::result::certificateExpired;
            case DecryptFail:
                return kvr::result::wrongKeyPassword;
            case UserCertificateRevoke:
                return kvr::result::certificateRevoked;
            case RootCertificateRevoke:
                return kvr::result::authorityRevoked;
            case ServerCertificateRevoke:
                return kvr::result::gatewayCertificateRevoked;
            case UpdateSeedFail:
            case RandomBroken:
                return kvr::result::randomNotReady;
            case InternalNonfatalError:
            case InternalFatalError:
                return kvr::result::systemError;
            case ServerUnreach:
            case PortUnreach:
            case ServerTimeout:
            case ServerNotResponding:
            case TlsNegotiationFail:  // what answers may be the login page of a hotel
                return kvr::result::gatewayNotReached;
            default:
                return kvr::result::connectionFailed;
        }
    }();
    const std::string reason =
        error == NoError ? kvr::messages::error_string(result) : k4proto_enum_string(error);
    return {chance, result, reason, wrong};
}

k4proto::ConnectionParams paramsOf(const Plan& plan) {
    k4proto::ConnectionParams params;
    params.serverIp = plan.address.proxy.address.empty() ? plan.host : plan.address.address;
    params.serverPort = plan.address.tcpPort;
    const _proxy_params& proxy = plan.address.proxy;
    params.useProxy = !proxy.address.empty();
    params.proxyIp = plan.host;
    params.proxyPort = proxy.port;
    params.proxyLogin = proxy.login;
    params.proxyPassword = proxy.password;
    if (strcasecmp(proxy.auth.c_str(), "basic") == 0) params.authType = k4proto::BasicAuth;
    if (strcasecmp(proxy.auth.c_str(), "ntlm") == 0) params.authType = k4proto::NTLMAuth;
    params.inactiveTimeoutSec =
        static_cast<std::int32_t>(plan.profile.connection.params.disconnectOnTimeout);
    return params;
}

K4SecContainer plain(const KvrPasswd& password) {
    K4SecContainer bytes;
    password.getPasswdContainer(bytes);
    return bytes;
}

SecContainer secret(const std::vector<char>& bytes) {
    return SecContainer(std::string_view(bytes.data(), bytes.size()));
}

class K4Connection final : public Connection, TunnelFactory {
public:
    K4Connection(const Plan& plan, Owner& owner) : plan_(plan), owner_(owner) {
        const UserConfigStruct& user = plan_.profile.userConfig;
        const std::shared_ptr<TunnelFactory> tunnels(std::shared_ptr<void>(), this);
        if (user.authType == 0) {
            const SecContainer& certificate = identity_.emplace(plan_).certificate();
            if (const int result = revocationOf(certificate)) throw Failure(result);
            client_ = std::make_unique<k4proto::client>(
                paramsOf(plan_), Bytes(certificate.begin(), certificate.end()),
                authoritiesFor(certificate), Bytes(), tunnels);
        } else {
            client_ = std::make_unique<k4proto::client>(paramsOf(plan_), authoritiesFor({}),
                                                        Bytes(), K4SecContainer(user.login),
                                                        plain(user.password), tunnels);
        }
        listen();
        client_->startConnect();
    }

    void close(bool) override { client_->disconnect(); }
    Traffic traffic() const override {
        k4proto::SessionStat stat;
        client_->getSessionStat(stat);
        return {stat.receivedPackets, stat.sentPackets, stat.receivedBytes, stat.sentBytes};
    }

private:
    using Bytes = k4proto::client::Bytes;
    using Bundle = k4proto::CryptoBundle_t;

    /// The tunnel stands when its device is up, which no callback tells.
    class Device final : public k4client::DeviceTunnel {
    public:
        Device(testbed::TunDevice& device, Owner& owner) : DeviceTunnel(device), owner_(owner) {}
        bool up(const k4proto::IpConfig& config, std::string& error) override {
            if (!DeviceTunnel::up(config, error)) return false;
            owner_.onUp();
            return true;
        }

    private:
        Owner& owner_;
    };
    std::shared_ptr<Tunnel> create() override {
        return std::make_shared<Device>(*plan_.device, owner_);
    }

    void listen() {
        client_->setOnConnecting([this](k4proto::ConnectingStage stage) {
            owner_.onProgress(k4proto_enum_string(stage));
        });
        client_->setOnDisconnected([this](Errors error) { end(error); });
        client_->setOnIdle([] {});
        client_->setOnReconnecting([](Errors) {});
        client_->setOnNetworkAvailable([] { return true; });
        client_->setOnServerVerify([this](const Bytes& der) { return accepts(der, false); });
        client_->setOnServerVerified([this](const Bytes& der) { return accepts(der, true); });
        client_->setGetOTP([this] {
            const auto password = owner_.oneTimePassword();
            if (!password)
                objection_ = End{End::ForGood, kvr::result::terminatedByUser,
                                 kvr::messages::one_time_code_missing()};
            return password ? std::make_shared<K4SecContainer>(*password) : nullptr;
        });
        client_->setGetSeedOnly([] {
            auto bundle = std::make_shared<Bundle>();
            bundle->seed.init(40);
            crypto::systemRandom(bundle->seed.data(), bundle->seed.size());
            return bundle;
        });
        client_->setOnUpdateSeed([](const K4SecContainer&) { return true; });
        client_->setGetCryptoBundle([this] { return key(); });
        client_->setOnUpdateCryptoContainer(
            [this](const Bytes& container) { return identity_->replaceKey(secret(container)); });
        client_->setOnWipe([] {});
    }

    /// Null: the key is not there, any more.
    std::shared_ptr<Bundle> key() try {
        const SecContainer container = identity_->key();
        auto bundle = std::make_shared<Bundle>();
        bundle->keyContainer.assign(container.begin(), container.end());
        bundle->password = plain(plan_.profile.userConfig.password);
        return bundle;
    } catch (const Failure& failure) {
        objection_ = End{End::ForGood, failure.result, failure.what()};
        return nullptr;
    }

    bool accepts(const Bytes& der, bool verified) {
        crypto::x509Cert certificate;
        certificate.load(der);
        // The others of the chain are authorities, who need no address. A gateway may be one, too.
        if (verified && certificate.isCA()) return gatewayIsAccepted_ = true;
        const bool known = verified && k4client::isServerAt(certificate, plan_.address.address);
        objection_ = owner_.objectionTo(secret(der), known);
        gatewayIsAccepted_ = !objection_;
        return gatewayIsAccepted_;
    }

    void end(Errors error) {
        // The library cannot tell it from other faults of TLS.
        if (objection_) return owner_.onEnd(*objection_);
        // After the gateway's certificate comes the user's own. Until then it may be the login page
        // of a hotel, which cannot know whether the user is revoked.
        const bool certificateIsShown = gatewayIsAccepted_ && identity_;
        if (error == Errors::UserCertificateRevoke && !certificateIsShown)
            error = Errors::TlsNegotiationFail;
        End end = endOf(error);
        if (error == Errors::PortUnreach && !plan_.address.proxy.address.empty())
            end.reason = kvr::messages::proxy_connecting_failed();
        if (error == Errors::TlsNegotiationFail && certificateIsShown) {
            end.result = kvr::result::certificateCheckFailed;
            end.reason = kvr::messages::error_string(end.result);
        }
        owner_.onEnd(std::move(end));
    }

    const Plan plan_;
    Owner& owner_;
    std::optional<Identity> identity_;
    std::optional<End> objection_;  // of ours
    bool gatewayIsAccepted_ = false;
    std::unique_ptr<k4proto::client> client_;
};

}  // namespace

std::unique_ptr<Connection> connectK4(const Plan& plan, Owner& owner) {
    return std::make_unique<K4Connection>(plan, owner);
}

}  // namespace service
