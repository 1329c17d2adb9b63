/*
 * Holds the credentials for connections in which the user shows no certificate. The constructor
 * parses the trust anchors and, if one is needed, the CRL, and keeps the outcome in `valid`,
 * because a constructor has no result to return. `extract` comes later: it seeds the generator,
 * then looks at `valid`, checks the bundle and calls `listen` last. The seed that follows, from
 * `extract` or from `onNewSeed`, leaves through the `onUpdateSeed` callback.
 */
#include "k4proto/tls/oneside_cprovider.h"

#include "k4proto/log.h"

using k4proto::log::fail;

namespace crypto {

std::shared_ptr<credProvider> credProvider::createOneSide(const std::vector<char>& caBundle,
                                                          const std::vector<char>& crl,
                                                          bool needCrl) {
    return std::make_shared<onesideCprovider>(caBundle, crl, needCrl);
}

onesideCprovider::onesideCprovider(const std::vector<char>& caBundle, const std::vector<char>& crl,
                                   bool needCrl)
    : credProvider(needCrl) {
    valid = load(caBundle, crl);
}

bool onesideCprovider::load(const std::vector<char>& caBytes, const std::vector<char>& crlBytes) {
    caBundle = std::make_shared<p7b>();
    if (!caBundle->load(caBytes)) return fail(false, "onesideCprovider can`t load p7b");
    // Without `needCrl` the CRL bytes are not even parsed, so a broken CRL cannot spoil `valid`
    // here.
    if (!needCrl) return true;
    crl = std::make_shared<crl_ossl>(crlBytes.data(), crlBytes.size());
    return crl->isValid() || fail(false, "onesideCprovider can`t load CRL");
}

cryptoError onesideCprovider::extract(std::shared_ptr<k4proto::CryptoBundle_t> bundle) {
    // Comes before the test of `valid`, so the successor of the seed is stored even if the
    // certificates turn out unusable. A bad seed therefore hides a bad bundle.
    if (const auto result = doInitRandUpdateSeed(bundle->seed); result != cryptoError::NoError)
        return fail(result, "onesideCprovider doUpdateSeed");
    if (!valid) return fail(cryptoError::InvalidData, "onesideCprovider extract ! valid");
    if (const auto result = validateUserP7B(); result != cryptoError::NoError)
        return fail(result, "onesideCprovider validateUserP7B");
    listen();
    return cryptoError::NoError;
}

cryptoError onesideCprovider::doInitRandUpdateSeed(const K4SecContainer& seed) {
    // Any other length is refused before the generator sees it.
    if (seed.size() != gost_seed_len) {
        k4proto::log::error("onesideCprovider setCustomSeed wrong set seed len {}", seed.size());
        return cryptoError::GenerateFail;
    }
    K4SecContainer next;
    if (!random->setCustomSeed(seed, next))
        return fail(cryptoError::GenerateFail, "onesideCprovider setCustomSeed");
    return store(next) ? cryptoError::NoError : cryptoError::UpdateSeedFail;
}

bool onesideCprovider::store(const K4SecContainer& seed) const {
    // An empty callback counts as a failure, just like one that returns false.
    return (onUpdateSeed && onUpdateSeed(seed)) || fail(false, "onesideCprovider onUpdateSeed");
}

void onesideCprovider::onNewSeed(const K4SecContainer& seed) {
    k4proto::log::debug("onesideCprovider OnRandomSeedUpdate ");
    store(seed);
}

}  // namespace crypto
