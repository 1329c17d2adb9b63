/*
 * Teaches OpenSSL a further identifier for public keys by registering a small engine. Its two
 * callbacks announce the number in `old_key`, and one of them supplies the method that decodes
 * such keys. The decoder puts the point behind a header with known identifiers, lets OpenSSL parse
 * the result and hands the EC key inside to the caller's object.
 */
#include "k4proto/keys/oldkeys.h"

#include <openssl/ec.h>
#include <openssl/engine.h>
#include <openssl/objects.h>
#include <openssl/x509.h>

#include <algorithm>
#include <array>

#include "k4proto/keys/openssl.h"
#include "k4proto/log.h"

namespace osslwrap {
namespace {

constinit int old_key = NID_undef;

/// Decodes the same point under the identifiers that OpenSSL knows.
int decodeOldKey(EVP_PKEY* key, const X509_PUBKEY* encoded) {
    // The lengths hold for a point of 66 bytes only: 0x43 is 67, the point and the count of unused
    // bits; 0x5C is 92, the 23 bytes of the algorithm and 69 of the bit string.
    constexpr unsigned char start[] = {
        0x30, 0x5C, 0x30, 0x15,                                      //
        0x06, 0x08, 0x2A, 0x85, 0x03, 0x07, 0x01, 0x01, 0x01, 0x01,  // GOST R 34.10-2012, 256 bits
        0x30, 0x09, 0x06, 0x07, 0x2A, 0x85, 0x03, 0x02, 0x02, 0x23, 0x01,  // CryptoPro-A
        0x03, 0x43, 0x00};
    const unsigned char* point;
    int length;
    constexpr int pointLength = 66;
    if (!X509_PUBKEY_get0_param(nullptr, &point, &length, nullptr, encoded) ||
        length != pointLength)
        return 0;
    std::array<unsigned char, sizeof start + pointLength> der;
    std::copy_n(point, pointLength, std::ranges::copy(start, der.begin()).out);
    const unsigned char* at = der.data();
    const Key known(d2i_PUBKEY(nullptr, &at, static_cast<long>(der.size())));
    if (!known) return 0;
    const auto decoded = static_cast<EC_KEY*>(EVP_PKEY_get0(known.get()));
    // `known` drops its own reference on return, so the caller's key needs one more, which the
    // assignment takes over.
    return EC_KEY_up_ref(decoded) && EVP_PKEY_assign(key, NID_id_GostR3410_2012_256, decoded);
}

/// OpenSSL lets an engine decode only those keys that it says it can use.
int oldKeyOperations(ENGINE*, EVP_PKEY_METHOD** method, const int** nids, int) {
    // OpenSSL calls with `method` set to ask for an implementation, of which there is none, and
    // with null to ask for the list of numbers. The result then is the length of that list.
    if (method) return 0;
    *nids = &old_key;
    return 1;
}

int oldKeyFormat(ENGINE*, EVP_PKEY_ASN1_METHOD** method, const int** nids, int) {
    static EVP_PKEY_ASN1_METHOD* const instance = [] {
        // Signatures are checked with keys of the same number.
        const auto made = EVP_PKEY_asn1_new(NID_id_GostR3410_2012_256, 0, "old-gost2012_256", "");
        EVP_PKEY_asn1_set_public(made, decodeOldKey, nullptr, nullptr, nullptr, nullptr, nullptr);
        return made;
    }();
    if (method)
        *method = instance;
    else
        *nids = &old_key;
    return 1;
}

}  // namespace

void acceptOldKeys(int oldKeyNid, int oldSignatureNid) {
    // Must precede the registration, during which OpenSSL asks the callbacks for their numbers.
    old_key = oldKeyNid;
    ENGINE* engine = ENGINE_new();
    if (!engine || !ENGINE_set_id(engine, "kvr-old-keys") ||
        !ENGINE_set_name(engine, "Keys of the older gateways") ||
        !ENGINE_set_pkey_asn1_meths(engine, oldKeyFormat) ||
        !ENGINE_set_pkey_meths(engine, oldKeyOperations) || !ENGINE_add(engine) ||
        !ENGINE_register_pkey_asn1_meths(engine) || !ENGINE_register_pkey_meths(engine) ||
        !OBJ_add_sigid(oldSignatureNid, NID_id_GostR3411_2012_256, oldKeyNid))
        k4proto::log::error("OpenSSL takes no keys of the older gateways: {}", lastError());
    // Gives up the local reference; OpenSSL's list holds its own once the engine is added.
    ENGINE_free(engine);
}

}  // namespace osslwrap
