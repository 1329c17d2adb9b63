#include "k3crypto/auth/initialkeyinfo.h"

#include <twcrypt.h>

#include <cstring>

#include "common/wipe.h"
#include "gostcontexts/seed.h"
#include "k3crypto/log.h"
#include "k3crypto/random/random.h"

namespace K3CRYPTO {
namespace {

using Result = K3Proto::Auth::InitResult;

/// The password that the store hands out does not stay in memory.
struct ShortCredentials : K3Proto::Credentials {
    ~ShortCredentials() { kvr::wipe(password.data(), password.size()); }
};

bool getUserKey(const StoredPrivateKey& record, const SecContainer& password, const Cert& cert,
                KeyFactory::PrivateKey& key) {
    KeyFactory::PrivateKey stored;
    if (!KeyFactory::decryptKeyOnly(record, &stored, password)) {
        Log::err("Could not decrypt private key with supplied password");
        return false;
    }
    SecContainer plain;
    stored.body(plain);
    if (cert.Check(plain)) {
        Log::err("Private key is not compliment to certificate");
        return false;
    }
    key.assign(plain);
    return true;
}

/// Seeds the process's generator, and stores the record with a new seed.
///
/// What seeds it is the system's noise and not the stored seed: if the new one could not be stored,
/// the generator would repeat itself.
Result startRandom(StoredPrivateKey record, const SecContainer& password,
                   K3Proto::ICredProvider& store) {
    SecContainer noise;
    Random::Seed().body(noise);
    Random::Seed next;
    Result result = Result::Failed;
    if (kvr::gost::startFromSeed(nullptr, noise.data(), nullptr) &&
        Random::generate(&next, nullptr) && KeyFactory::updateSeed(record, password, next))
        result =
            store.storeKeyContainer(&record, sizeof record) ? Result::Ready : Result::SeedNotStored;
    if (result != Result::Ready) random_revoke_all_entropy(nullptr);
    return result;
}

}  // namespace

InitialKeyInfo::InitialKeyInfo(const std::string& userCert, const std::string& caBundle,
                               const std::string& crlBundle)
    : cert(SecContainer(userCert)), authorities(SecContainer(caBundle)) {
    if (!crlBundle.empty()) crl.emplace(SecContainer(crlBundle));
}

Result InitialKeyInfo::unlock(const K3Proto::ClientId& clientId, K3Proto::ICredProvider& store) {
    ShortCredentials credentials;
    const auto& [container, password] = static_cast<const K3Proto::Credentials&>(credentials);
    if (!store.getCredentials(clientId, credentials))
        return container.empty() || password.empty() ? Result::NoCredentials : Result::Failed;

    if (crl && !crl->crlIsValid()) return Result::BadAuthorities;
    if (!authorities.getSize()) {
        Log::err("CryptoAuth::init root.p7b cannot be parsed");
        return Result::BadAuthorities;
    }

    StoredPrivateKey record;
    if (container.size() != sizeof record) {
        Log::err("CryptoAuth::init wrong size of key container");
        return Result::Failed;
    }
    std::memcpy(&record, container.data(), sizeof record);
    const SecContainer secret(password);
    if (!getUserKey(record, secret, cert, key)) return Result::Failed;
    return Random::isReady() ? Result::Ready : startRandom(record, secret, store);
}

}  // namespace K3CRYPTO
