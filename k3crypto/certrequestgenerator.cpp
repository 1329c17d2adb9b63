/*
 * Turns a user's form data into a certificate request for a key, a password-protected container
 * for that key and the values for the printed form. generate() runs make(), which checks the
 * input, gets the key from takeKey(), derives the public half, encrypts the container and has the
 * request signed, in that order. A step that fails ends the run, so the observer hears either one
 * error or one success.
 */
#include "k3crypto/certrequestgenerator.h"

#include <optional>

#include "k3crypto/core/certrequest.h"
#include "k3crypto/core/signature.h"
#include "k3crypto/keyfactory.h"
#include "k3crypto/random/random.h"

namespace {

using K3Proto::CertRequest::Info;
using Error = K3Proto::CertRequest::Observer::Error;

struct Made {
    std::string request;
    StoredPrivateKey container;
    K3Proto::CertRequest::PrintableFormInfo form;
};

/// The given private key, or a new one. `seed` changes when the generator asks for it.
std::optional<Error> takeKey(const std::string& given, FixedSecContainer<32>& key,
                             KeyFactory::Seed& seed) {
    // A given key is taken as raw bytes and must have exactly 32 of them; the seed then stays as
    // it came in.
    if (!given.empty()) {
        if (given.size() != key.size()) return Error::BadInput;
        key.assign(SecContainer(given));
        return {};
    }
    KeyFactory::Seed next;
    if (!K3CRYPTO::Random::generate(&key, &next)) return Error::NotReady;
    SecContainer plain;
    next.body(plain);
    // An empty body means there is no replacement, and the seed from the form goes on to encrypt
    // the container.
    if (!plain.empty()) seed.assign(plain);
    return {};
}

std::optional<Error> make(const Info& info, Made& out) {
    KeyFactory::Seed seed;
    if (info.seed.size() != seed.size()) return Error::BadInput;
    // Asked even when a key is given, because a GOST signature needs fresh random numbers too.
    if (!K3CRYPTO::Random::isReady()) return Error::NotReady;
    seed.assign(SecContainer(info.seed));
    FixedSecContainer<32> key;
    if (const auto error = takeKey(info.privateKey, key, seed)) return error;

    unsigned char publicKey[Crypto::public_key_size];
    if (!Crypto::create_sig_context()->generate_key_pair(publicKey, key.data()))
        return Error::PublicKeyFailed;
    KeyFactory::PrivateKey masked;
    masked.assign(key);
    if (!KeyFactory::encryptKey(masked, seed, &out.container, SecContainer(info.password)))
        return Error::KeyContainerFailed;

    const std::map<unsigned, std::string> subject{{0, info.email},
                                                  {3, info.commonName},
                                                  {6, info.country},
                                                  {7, info.locality},
                                                  {8, info.stateOrProvince},
                                                  {10, info.organization},
                                                  {11, info.organizationalUnit},
                                                  {13, info.description}};
    // The form counts the algorithms the other way round: 0, 1 and 2 become 3, 2 and 1, which is
    // the range make_cert_request() accepts.
    out.request =
        Crypto::make_cert_request(subject, 3 - info.algorithm, publicKey, key.data(), out.form);
    if (out.request.empty()) return Error::RequestFailed;
    return {};
}

}  // namespace

void CertRequestGenerator::generate(K3Proto::CertRequest::Observer& observer, const Info& info) {
    Made made;
    if (const auto error = make(info, made)) {
        observer.onCertReqGenError(*error);
        return;
    }
    const auto* container = reinterpret_cast<const char*>(&made.container);
    observer.onCertReqGenSuccess(made.request, {container, sizeof made.container}, made.form);
}
