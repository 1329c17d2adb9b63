// Credentials for the TLS of one session.
#pragma once

#include <boost/signals2/connection.hpp>

#include <functional>
#include <memory>
#include <vector>

#include "common/api.h"
#include "k4proto/certificates/cert.h"
#include "k4proto/certificates/crl.h"
#include "k4proto/certificates/p7b.h"
#include "k4proto/cryptobundle.h"
#include "k4proto/k4proto_errors.h"
#include "k4proto/keys/crypto_error.h"
#include "k4proto/keys/scontainer.h"
#include "k4proto/keys/twcrypt_random.h"

namespace crypto {

/// The session sets the callbacks, calls `extract` once and then lets its TLS read the fields.
class KVR_API credProvider : public std::enable_shared_from_this<credProvider> {
public:
    /// Mutual TLS: the user proves to hold the key of `userCert`.
    static std::shared_ptr<credProvider> createTwoSide(const std::vector<char>& container,
                                                       const std::vector<char>& userCert,
                                                       const std::vector<char>& caBundle,
                                                       const std::vector<char>& crl, bool needCrl);
    /// Only the gateway proves who it is.
    static std::shared_ptr<credProvider> createOneSide(const std::vector<char>& caBundle,
                                                       const std::vector<char>& crl, bool needCrl);

    credProvider(const credProvider&) = delete;
    credProvider& operator=(const credProvider&) = delete;
    virtual ~credProvider() = default;

    /// Checks certificates, opens the key, seeds the random generator and has the next seed stored.
    /// What did not load in the constructor is reported here.
    virtual cryptoError extract(std::shared_ptr<k4proto::CryptoBundle_t> bundle) = 0;

    // They run on the thread that wants random bytes, usually that of TLS. False: not stored.
    std::function<bool(const std::vector<char>&)> onUpdateCryptoContainer;  // mutual TLS
    std::function<bool(const K4SecContainer&)> onUpdateSeed;                // server-only TLS
    std::function<void(k4proto::Errors)> onRandomFail;

    K4MaskedSecContainer<32> privKey;    // mutual TLS, after extract
    std::shared_ptr<x509Cert> userCert;  // mutual TLS
    std::shared_ptr<p7b> caBundle;       // what the gateway's chain must lead to
    std::shared_ptr<crl_ossl> crl;       // with needCrl
    bool needCrl;
    std::shared_ptr<randomInterface> random;
    bool valid = false;  // everything loaded

protected:
    explicit credProvider(bool needCrl);

    /// From now on the callbacks hear of the generator. They may run while the owner lets this
    /// object go, which then lives until they return.
    void listen();
    /// The generator has a new seed to store.
    virtual void onNewSeed(const K4SecContainer&) {}

    /// The bundle's own certificates.
    cryptoError validateUserP7B() const;
    /// The user's certificate against the bundle.
    cryptoError validateCertificate(std::shared_ptr<x509Cert> cert) const;

private:
    boost::signals2::scoped_connection randomFail_, seedUpdate_;
};

/// The same checks for certificates at hand. The CRL is read only with `needCrl`.
KVR_API cryptoError validateCustomP7B(const std::vector<char>& p7b, const std::vector<char>& crl,
                                      bool needCrl);
KVR_API cryptoError validateCustomX509(const std::vector<char>& cert, const std::vector<char>& p7b,
                                       const std::vector<char>& crl, bool needCrl);
/// The same without a CRL, of a bundle that has been read: reading it writes a line about each of
/// its certificates into the log.
KVR_API cryptoError validateCustomP7B(const Certificates& certificates);
KVR_API cryptoError validateCustomX509(const std::vector<char>& cert, const Certificates& issuers);
/// Whether the password opens a PKCS #15 container with the certificate's key.
KVR_API cryptoError checkPkeyPasswordNoMac(const std::vector<char>& cert,
                                           const std::vector<char>& container,
                                           const std::vector<char>& password);

}  // namespace crypto
