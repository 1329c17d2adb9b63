// Sessions as programs make them: over a websocket, with the user's own credentials.
#include <utility>

#include "k4proto/connection/k4proto_impl.h"

namespace k4proto {
namespace {

using connection::connector;
using crypto::credProvider;

// Mutual TLS: the user's certificate is held from the start, while the private key arrives in the
// bundle each time a provider is made.
class MutualSession final : public client::details {
public:
    // Takes its byte arrays by value and moves them on, so a caller's copy is made once. The flag
    // given to the base is true here and false in LoginSession.
    MutualSession(const ConnectionParams& params, client::Bytes userCert, client::Bytes caBundle,
                  client::Bytes crl, std::shared_ptr<TunnelFactory> tunnelFactory)
        : details(params, true, std::move(tunnelFactory)),
          userCert_(std::move(userCert)),
          caBundle_(std::move(caBundle)),
          crl_(std::move(crl)) {}

private:
    // The user is known by the certificate, so the argument, a one-time password in LoginSession,
    // goes unused.
    std::shared_ptr<connector> makeConnector(const K4SecContainer&) override {
        return connector::createWssConnector(params_);
    }
    std::shared_ptr<credProvider> makeProvider(const CryptoBundle_t& bundle) override {
        return credProvider::createTwoSide(bundle.keyContainer, userCert_, caBundle_, crl_,
                                           params_.needCrl);
    }

    const client::Bytes userCert_, caBundle_, crl_;
};

// Server-only TLS: the gateway shows a certificate, and the user is known by the login and
// password that go to the connector.
class LoginSession final : public client::details {
public:
    LoginSession(const ConnectionParams& params, client::Bytes caBundle, client::Bytes crl,
                 const K4SecContainer& login, const K4SecContainer& password,
                 std::shared_ptr<TunnelFactory> tunnelFactory)
        : details(params, false, std::move(tunnelFactory)),
          caBundle_(std::move(caBundle)),
          crl_(std::move(crl)),
          login_(login),
          password_(password) {}

private:
    // Login and password are the same for every connector; only the one-time password is new with
    // each call.
    std::shared_ptr<connector> makeConnector(const K4SecContainer& otp) override {
        return connector::createWssConnector(params_, login_, password_, otp);
    }
    // No key of the user takes part, so the bundle is left alone.
    std::shared_ptr<credProvider> makeProvider(const CryptoBundle_t&) override {
        return credProvider::createOneSide(caBundle_, crl_, params_.needCrl);
    }

    const client::Bytes caBundle_, crl_;
    const K4SecContainer login_, password_;
};

}  // namespace

// The three arrays have one type, so the compiler does not notice when they are passed in the
// wrong order.
client::client(const ConnectionParams& params, const Bytes& userCert, const Bytes& caBundle,
               const Bytes& crl, std::shared_ptr<TunnelFactory> tunnelFactory)
    : client(std::make_shared<MutualSession>(params, userCert, caBundle, crl,
                                             std::move(tunnelFactory))) {}

client::client(const ConnectionParams& params, const Bytes& caBundle, const Bytes& crl,
               const K4SecContainer& login, const K4SecContainer& password,
               std::shared_ptr<TunnelFactory> tunnelFactory)
    : client(std::make_shared<LoginSession>(params, caBundle, crl, login, password,
                                            std::move(tunnelFactory))) {}

}  // namespace k4proto
