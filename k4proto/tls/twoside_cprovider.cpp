/*
 * Holds the credentials for connections in which the user has a certificate too. The constructor
 * creates the container and parses the certificates, with the outcome kept in `valid`; no password
 * is needed until `extract`. That opens the container, proves that its key fits the user
 * certificate, checks the certificates and seeds the generator. Each following seed, from
 * `extract` or from `onNewSeed`, is sealed into the container under the kept password, and the new
 * bytes go to the `onUpdateCryptoContainer` callback.
 */
#include "k4proto/tls/twoside_cprovider.h"

#include "k4proto/keys/keypair.h"
#include "k4proto/log.h"

using k4proto::log::fail;

namespace crypto {

std::shared_ptr<credProvider> credProvider::createTwoSide(const std::vector<char>& container,
                                                          const std::vector<char>& userCert,
                                                          const std::vector<char>& caBundle,
                                                          const std::vector<char>& crl,
                                                          bool needCrl) {
    return std::make_shared<twosideCprovider>(container, userCert, caBundle, crl, needCrl);
}

twosideCprovider::twosideCprovider(const std::vector<char>& container,
                                   const std::vector<char>& userCert,
                                   const std::vector<char>& caBundle, const std::vector<char>& crl,
                                   bool needCrl)
    : credProvider(needCrl), container_(getCurrenContainerFactory()->create(container)) {
    valid = load(userCert, caBundle, crl);
}

bool twosideCprovider::load(const std::vector<char>& certBytes, const std::vector<char>& caBytes,
                            const std::vector<char>& crlBytes) {
    // The initializer list has already tried to create the container, so a null pointer here means
    // that its bytes were unusable.
    if (!container_) return fail(false, "twosideCprovider can`t load pkey storage");
    caBundle = std::make_shared<p7b>();
    if (!caBundle->load(caBytes)) return fail(false, "twosideCprovider can`t load p7b");
    userCert = std::make_shared<x509Cert>();
    if (!userCert->load(certBytes))
        return fail(false, "twosideCprovider user certificate wrong format");
    if (!needCrl) return true;
    k4proto::log::debug("twosideCprovider try load CRL {}", crlBytes.size());
    crl = std::make_shared<crl_ossl>(crlBytes.data(), crlBytes.size());
    return crl->isValid() || fail(false, "twosideCprovider can`t load CRL");
}

cryptoError twosideCprovider::extract(std::shared_ptr<k4proto::CryptoBundle_t> bundle) {
    // Has to come first: after a failed load `container_` or `userCert` may be null, and both are
    // used below without another test.
    if (!valid) return fail(cryptoError::InvalidData, "twosideCprovider extract ! valid");
    Description subject, issuer;
    userCert->info(subject, issuer);
    k4proto::log::info("twosideCprovider extract, use user certificate\tIssuer {} Subj {} ",
                       issuer.toString(), subject.toString());

    K4MaskedSecContainer<40> seed;
    // Returned without a message, since `open` has logged the failure already. As it runs before
    // the certificate checks, a wrong password is reported even if the certificate has expired as
    // well.
    if (const auto result = open(bundle->password, seed); result != cryptoError::NoError)
        return result;
    if (const auto result = validateCertificate(userCert); result != cryptoError::NoError)
        return fail(result, "twosideCprovider validateUserCertificate");
    if (const auto result = validateUserP7B(); result != cryptoError::NoError)
        return fail(result, "twosideCprovider validateUserP7B");

    // Must be set before the seeding below, which ends in `generateAndUpdatePkeyStorage` and seals
    // the container with this member, not with the bundle's password.
    password_ = bundle->password;
    if (const auto result = doInitRandUpdateSeed(seed); result != cryptoError::NoError)
        return fail(result, "twosideCprovider init rand and upgrade pkcs15 fail");
    // Comes last, when the password is in place and the first new seed has been stored, because
    // `onNewSeed` relies on both.
    listen();
    return cryptoError::NoError;
}

// Proves the password by its result: the public key computed from the extracted private key must
// equal the one in the user certificate. Extraction may succeed and still yield another key, and
// this is reported as `WrongPassword`. The seed is read only after the match, so on an earlier
// failure it stays as the caller passed it.
cryptoError twosideCprovider::open(const K4SecContainer& password, K4MaskedSecContainer<40>& seed) {
    if (const auto result = container_->extractPkey(privKey, password);
        result != cryptoError::NoError)
        return fail(result, "twosideCprovider extractPkey");
    K4FixedSecContainer<64> derived, expected;
    if (!generateKeyPair(privKey, derived))
        return fail(cryptoError::InvalidData, "twosideCprovider !generateKeyPair");
    if (!userCert->getPublicKey(expected))
        return fail(cryptoError::InvalidData,
                    "twosideCprovider user certificate !extractPublicKey");
    if (derived != expected)
        return fail(cryptoError::WrongPassword, "twosideCprovider wrong password");
    const auto result = container_->extractSeed(seed, password);
    return result == cryptoError::NoError ? result : fail(result, "twosideCprovider extractSeed");
}

// The generator takes the old seed and fills `next`, which replaces the old one in the container.
// If storing it fails, the whole `extract` fails.
cryptoError twosideCprovider::doInitRandUpdateSeed(const K4MaskedSecContainer<40>& seed) {
    K4SecContainer next;
    if (!random->setCustomSeed(seed.body(), next))
        return fail(cryptoError::GenerateFail, "twosideCprovider setCustomSeed");
    return generateAndUpdatePkeyStorage(next);
}

cryptoError twosideCprovider::generateAndUpdatePkeyStorage(const K4SecContainer& nextSeed) {
    K4MaskedSecContainer<40> seed;
    seed.assign(nextSeed);
    // Covers both the sealing and the callback. With the lock released in between, two threads
    // could deliver their containers in the wrong order, and the older seed would be the one that
    // stays stored. The mutex is not recursive, so the callback must not bring about another new
    // seed on the same thread.
    const std::lock_guard lock(mutex_);
    if (const auto result = container_->updateSeed(seed, password_); result != cryptoError::NoError)
        return fail(result, "twosideCprovider updateSeed");
    // The container in memory already has the new seed at this point; a missing callback or one
    // that returns false means that the stored copy does not.
    if (!onUpdateCryptoContainer || !onUpdateCryptoContainer(container_->getBinary()))
        return fail(cryptoError::UpdateSeedFail, "twosideCprovider UpdateCryptoContainer");
    return cryptoError::NoError;
}

void twosideCprovider::onNewSeed(const K4SecContainer& seed) {
    k4proto::log::debug("twosideCprovider:: OnRandomSeedUpdate ");
    generateAndUpdatePkeyStorage(seed);
}

}  // namespace crypto
