/*
 * Makes a key pair from the record's seed, seals the private key and builds the request for its
 * certificate. generatePKCS10 runs the steps in a fixed order, each fed by the one before: seed,
 * private key, public key, container, request, PEM. The generator and `seed` pass through the
 * first steps into seal, which puts the seed into the container beside the key. Each failure is
 * logged and ends the run with its own code.
 */
#include "k4proto/certificates/request.h"

#include <utility>

#include "common/base64.h"
#include "common/require.h"
#include "k4proto/keys/pkey_container.h"
#include "k4proto/keys/twcrypt_random.h"
#include "k4proto/log.h"

using k4proto::log::error;

namespace crypto {
namespace {

// The text goes to the log, and the table has neither the password nor the seed, so they do not
// get there.
std::string describe(const pcks10Info& info) {
    static constexpr std::pair<const char*, std::string pcks10Info::*> fields[] = {
        {"commonName", &pcks10Info::commonName},
        {"surname", &pcks10Info::surname},
        {"givenName", &pcks10Info::givenName},
        {"title", &pcks10Info::title},
        {"emailUser", &pcks10Info::emailUser},
        {"streetAddress", &pcks10Info::streetAddress},
        {"localityName", &pcks10Info::localityName},
        {"stateOrProvinceName", &pcks10Info::stateOrProvinceName},
        {"countryName", &pcks10Info::countryName},
        {"organizationName", &pcks10Info::organizationName},
        {"organizationUnitName", &pcks10Info::organizationUnitName},
        {"SNILS", &pcks10Info::SNILS},
        {"OGRN", &pcks10Info::OGRN},
        {"INN", &pcks10Info::INN},
        {"OGRNIP", &pcks10Info::OGRNIP},
    };
    std::string text = "Certificate request info:\n";
    // The parentheses are needed because += groups from right to left; each field becomes a line
    // such as "commonName = gate1".
    for (const auto& [name, field] : fields) ((text += name) += " = ") += info.*field + "\n";
    return text + "version = " + (info.version ? "KAVREL_VER_4" : "KAVREL_VER_3") + "\n";
}

/// Puts the key and the generator's next seed under the record's password.
bool seal(const pcks10Info& info, const randomInterface& random,
          const K4MaskedSecContainer<32>& key, K4MaskedSecContainer<40>& seed,
          std::vector<char>& out) {
    const bool forK4 = info.version == 1;
    K4SecContainer salt, newerSeed;
    if (!random.generate(salt, forK4 ? 24 : 32, newerSeed)) {
        error("encryptPKey random can`t generate salt");
        return false;
    }
    // A seed that came with the salt replaces the earlier one. This has to happen before the
    // container is made, since that is where the seed is stored.
    if (!newerSeed.empty()) seed.assign(newerSeed);
    const auto container = forK4 ? createPcks15Container() : createPBKDF2Container();
    if (!container->generate(key, seed, info.password, salt, 0)) {
        error("{}", forK4 ? "ecryptPKey random can`t generate PKCS15"
                          : "encryptPKey can`t generate PBKDF");
        return false;
    }
    // Reached only when the container is ready, so a failure leaves `out` untouched. With 100
    // bytes in `out` and a container of 60, K4 ends with 60 bytes and K3 with 160.
    if (forK4) out.clear();
    out.insert(out.end(), container->getBinary().begin(), container->getBinary().end());
    return true;
}

std::string toPem(const std::vector<unsigned char>& der) {
    const std::string base64 = kvr::encode64(der);
    std::string pem = "-----BEGIN NEW CERTIFICATE REQUEST-----\n";
    // Lines of 64 characters, the last one shorter: 100 bytes of DER give 136 characters, in lines
    // of 64, 64 and 8.
    for (std::size_t at = 0; at < base64.size(); at += 64) pem += base64.substr(at, 64) + "\n";
    return pem + "-----END NEW CERTIFICATE REQUEST-----\n";
}

}  // namespace

int generatePKCS10(const pcks10Info& info, std::vector<char>& derRequest,
                   std::vector<char>& keyContainer, std::vector<char>& pemRequest,
                   bool useOpenSsl) {
    // The later steps rely on this range. seal takes anything but 1 for K3 and makeCertRequestOssl
    // anything but 0 for K4, so a version of 2 would mix the two kinds.
    KVR_REQUIRE(info.version <= 1, "a request is for K3 or K4 gateways");
    k4proto::log::debug("{}", describe(info));
    if (!info.nextSeed) {
        error("generatePKCS10_15 set null seed");
        return noSeed;
    }
    const auto random = getGostRandom(false);
    K4MaskedSecContainer<40> seed;
    // The generator must have the record's seed before it is asked for the private key.
    if (!random->setCustomSeed(*info.nextSeed, seed)) {
        error("generatePKCS10 random can`t set seed");
        return noRandom;
    }
    K4MaskedSecContainer<32> privateKey;
    if (!random->generate(privateKey, seed, nullptr)) {
        error("generatePKCS10 random can`t generate");
        return noRandom;
    }
    K4FixedSecContainer<64> publicKey;
    if (!generateKeyPair(privateKey, publicKey)) {
        error("generatePKCS10 random can`t generate public key");
        return noPublicKey;
    }
    if (!seal(info, *random, privateKey, seed, keyContainer)) {
        error("generatePKCS10 can`t encrypt PKey");
        return notSealed;
    }
    const auto der = useOpenSsl ? makeCertRequestOssl(info, privateKey)
                                : makeCertRequestTwc(info, privateKey, publicKey);
    if (der.empty()) {
        error("{}", useOpenSsl ? "generatePKCS10 can`t generate PKCS10 with openssl"
                               : "generatePKCS10 random can`t generate PKCS10");
        return notBuilt;
    }
    // Both forms come from the same bytes and are written only now, so after a failure the
    // caller's two request buffers are as they were.
    derRequest.assign(der.begin(), der.end());
    const std::string pem = toPem(der);
    pemRequest.assign(pem.begin(), pem.end());
    return generated;
}

}  // namespace crypto
