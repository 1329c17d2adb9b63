// Connections to the newer gateways.
#include "k4proto/client.h"

#include <strings.h>

#include <atomic>

#include "core/messages/engine.h"
#include "core/messages/general.h"
#include "k4proto/certificates/cert.h"
#include "k4proto/keys/platform.h"
#include "testbed/gateway/program.h"
#include "testbed/k4client/tunnel.h"
#include "testbed/service/gateway.h"
#include "testbed/service/trust.h"

namespace service {
namespace {

using k4proto::Errors;
using kvr::messages::k4proto_enum_string;

End endOf(Errors error) {
    using enum Errors;
    const auto cause = [&] {
        switch (error) {
            case LoginFail:
                return End::WrongUserPassword;
            case DecryptFail:
                return End::WrongKeyPassword;
            case WrongOTP:
                return End::WrongOneTimePassword;
            case InactivityTimeout:  // which the user wanted
                return End::ForGood;
            default:
                return recoverable(error) ? End::MayRecover : End::ForGood;
        }
    }();
    const auto result = [&] {
        switch (error) {
            case NoError:  // the user wanted no more
                return -3000;
            case LoginFail:
            case LoginFailOnProxy:
            case WrongOTP:
            case NeedOTP:
                return -1154;
            case VerifyServerCertChain:
                return -1012;
            case CheckValidationValue:
                return -1017;
            case RootCertNotFound:
            case CrlOrRootFileParseFail:
                return -1088;
            case ClientCertExpired:
                return -1023;
            case DecryptFail:
                return -1086;
            case UserCertificateRevoke:
                return -1025;
            case RootCertificateRevoke:
                return -1222;
            case ServerCertificateRevoke:
                return -1015;
            case UpdateSeedFail:
            case RandomBroken:
                return -1081;
            case InternalNonfatalError:
            case InternalFatalError:
                return -1035;
            default:
                return -1034;
        }
    }();
    return {cause, result, k4proto_enum_string(error)};
}

k4proto::ConnectionParams paramsOf(const _Account& profile, const ConnectionConfigStruct& address) {
    k4proto::ConnectionParams params;
    params.serverIp = address.address;
    params.serverPort = address.tcpPort;
    const _proxy_params& proxy = address.proxy;
    params.useProxy = !proxy.address.empty();
    params.proxyIp = proxy.address;
    params.proxyPort = proxy.port;
    params.proxyLogin = proxy.login;
    params.proxyPassword = proxy.password;
    if (strcasecmp(proxy.auth.c_str(), "basic") == 0) params.authType = k4proto::BasicAuth;
    if (strcasecmp(proxy.auth.c_str(), "ntlm") == 0) params.authType = k4proto::NTLMAuth;
    params.inactiveTimeoutSec =
        static_cast<std::int32_t>(profile.connection.params.disconnectOnTimeout);
    return params;
}

K4SecContainer plain(const KvrPasswd& password) {
    KvrSecContainer bytes;
    password.getPasswdContainer(bytes);
    return K4SecContainer(std::span(bytes.data(), bytes.size()));
}

std::shared_ptr<k4proto::CryptoBundle_t> freshSeed() {
    auto bundle = std::make_shared<k4proto::CryptoBundle_t>();
    bundle->seed.init(40);
    crypto::systemRandom(bundle->seed.data(), bundle->seed.size());
    return bundle;
}

class K4Connection final : public Connection, TunnelFactory {
public:
    K4Connection(const _Account& profile, const ConnectionConfigStruct& address,
                 const Options& options, Owner& owner)
        : options_(options), owner_(owner), address_(address.address) {
        const std::string bundle = testbed::readFile(options.authorities);
        client_ = std::make_unique<k4proto::client>(
            paramsOf(profile, address), Bytes(bundle.begin(), bundle.end()), Bytes(),
            K4SecContainer(profile.userConfig.login), plain(profile.userConfig.password),
            std::shared_ptr<TunnelFactory>(std::shared_ptr<void>(), this));
        listen();
        client_->startConnect();
    }

    void close() override { client_->disconnect(); }
    Traffic traffic() const override {
        k4proto::SessionStat stat;
        client_->getSessionStat(stat);
        return {stat.receivedPackets, stat.sentPackets, stat.receivedBytes, stat.sentBytes};
    }

private:
    using Bytes = k4proto::client::Bytes;

    /// The tunnel stands when its device is up, which no callback tells.
    class Device final : public k4client::DeviceTunnel {
    public:
        Device(const std::string& name, Owner& owner) : DeviceTunnel(name), owner_(owner) {}
        bool up(const k4proto::IpConfig& config, std::string& error) override {
            if (!DeviceTunnel::up(config, error)) return false;
            owner_.onUp();
            return true;
        }

    private:
        Owner& owner_;
    };
    std::shared_ptr<Tunnel> create() override {
        return std::make_shared<Device>(options_.device, owner_);
    }

    void listen() {
        client_->setOnConnecting([this](k4proto::ConnectingStage stage) {
            owner_.onProgress(k4proto_enum_string(stage));
        });
        client_->setOnDisconnected([this](Errors error) {
            owner_.onEnd(endOf(refused_ ? Errors::VerifyServerCertChain : error));
        });
        client_->setOnIdle([] {});
        client_->setOnReconnecting([](Errors) {});
        client_->setOnNetworkAvailable([] { return true; });
        client_->setOnServerVerify(
            [this](const Bytes& certificate) { return accepts(certificate, false); });
        client_->setOnServerVerified(
            [this](const Bytes& certificate) { return accepts(certificate, true); });
        client_->setGetOTP([this]() -> std::shared_ptr<K4SecContainer> {
            const auto password = owner_.oneTimePassword();
            if (!password) return nullptr;
            return std::make_shared<K4SecContainer>(std::span(password->data(), password->size()));
        });
        client_->setGetSeedOnly(freshSeed);
        client_->setOnWipe([] {});
        client_->setOnUpdateSeed([](const K4SecContainer&) { return true; });
    }

    bool accepts(const Bytes& certificate, bool verified) {
        crypto::x509Cert parsed;
        const std::string der(certificate.begin(), certificate.end());
        // Others of the chain are authorities, who need no name.
        const bool isGateway = !parsed.load(certificate) || !parsed.isCA();
        const bool known = verified && (!isGateway || isServerAt(der, address_));
        const bool accepted = owner_.accepts(der, known);
        if (!accepted) refused_ = true;  // to the library, it's a TLS error like any other
        return accepted;
    }

    const Options& options_;
    Owner& owner_;
    const std::string address_;
    std::atomic<bool> refused_ = false;
    std::unique_ptr<k4proto::client> client_;
};

}  // namespace

std::unique_ptr<Connection> connectK4(const _Account& profile,
                                      const ConnectionConfigStruct& address, const Options& options,
                                      Owner& owner) {
    return std::make_unique<K4Connection>(profile, address, options, owner);
}

}  // namespace service
