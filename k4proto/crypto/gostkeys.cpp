/*
 * Builds OpenSSL private keys from raw numbers, and makes OpenSSL accept public keys filed under
 * an older algorithm number. For the latter, acceptOldKeys registers an engine whose callbacks
 * announce the number in old_key and decode such keys into ordinary GOST R 34.10-2012 ones. For
 * the former, makeOpenSSLKey reads algorithm and curve from a certificate, and convertToEVP_PKEY
 * wraps the number in a PKCS #8 record that OpenSSL then decodes.
 */
#include "k4proto/crypto/gostkeys.h"

#include <openssl/ec.h>
#include <openssl/engine.h>
#include <openssl/err.h>
#include <openssl/objects.h>
#include <openssl/x509.h>

#include <algorithm>

#include "k4proto/connection/log.h"
#include "k4proto/crypto/osslwrap.h"

namespace osslwrap {
namespace {

using Encoded = Owned<ASN1_STRING, ASN1_STRING_free>;

/// The parameters of a key's algorithm: a sequence that names the parameter set. Null when there is
/// none of that number.
Encoded parameters(int paramsetNid) {
    const ASN1_OBJECT* name = OBJ_nid2obj(paramsetNid);
    const int length = name ? i2d_ASN1_OBJECT(name, nullptr) : 0;
    // The length is written as a single byte below, a form that DER allows up to 127 only. The
    // identifier of CryptoPro-A, for one, takes 9 bytes, which makes a sequence of 11: 30 09, then
    // the identifier.
    if (length <= 0 || length > 127) return nullptr;
    std::vector<unsigned char> der(2 + static_cast<std::size_t>(length));
    der[0] = 0x30;
    der[1] = static_cast<unsigned char>(length);
    // i2d_ASN1_OBJECT moves the pointer it is given, hence a separate variable.
    unsigned char* at = der.data() + 2;
    i2d_ASN1_OBJECT(name, &at);
    Encoded sequence(ASN1_STRING_type_new(V_ASN1_SEQUENCE));
    if (sequence) ASN1_STRING_set(sequence.get(), der.data(), static_cast<int>(der.size()));
    return sequence;
}

// The engine callbacks hand out the address of this variable, so it must outlive the engine and be
// set before the engine is registered.
constinit int old_key = NID_undef;

/// Decodes the same point under the identifiers that OpenSSL knows.
int decodeOldKey(EVP_PKEY* key, const X509_PUBKEY* encoded) {
    // The head of a public key record with its lengths already filled in. These 28 bytes and a
    // point of 66 make 94: the outer 0x5C is 92, all but the first two, and 0x43 is 67, the point
    // and the zero byte before it.
    constexpr unsigned char start[] = {
        0x30, 0x5C, 0x30, 0x15,                                      //
        0x06, 0x08, 0x2A, 0x85, 0x03, 0x07, 0x01, 0x01, 0x01, 0x01,  // GOST R 34.10-2012, 256 bits
        0x30, 0x09, 0x06, 0x07, 0x2A, 0x85, 0x03, 0x02, 0x02, 0x23, 0x01,  // CryptoPro-A
        0x03, 0x43, 0x00};
    const unsigned char* point;
    int length;
    // Any other length would contradict the lengths fixed in `start`. The point is borrowed from
    // `encoded`.
    if (!X509_PUBKEY_get0_param(nullptr, &point, &length, nullptr, encoded) || length != 66)
        return 0;
    std::vector<unsigned char> der(std::begin(start), std::end(start));
    der.insert(der.end(), point, point + length);
    const unsigned char* at = der.data();
    const Key known(d2i_PUBKEY(nullptr, &at, static_cast<long>(der.size())));
    if (!known) return 0;
    const auto decoded = static_cast<EC_KEY*>(EVP_PKEY_get0(known.get()));
    // `known` frees its own reference on return, so `key` needs one more, which EVP_PKEY_assign
    // takes over. From here on `key` has the standard type.
    return EC_KEY_up_ref(decoded) && EVP_PKEY_assign(key, NID_id_GostR3410_2012_256, decoded);
}

/// OpenSSL lets an engine decode only those keys that it says it can use.
int oldKeyOperations(ENGINE*, EVP_PKEY_METHOD** method, const int** nids, int) {
    // OpenSSL calls with a null `method` to get the list of numbers, whose count is the result. A
    // request for the operations themselves is refused.
    if (method) return 0;
    *nids = &old_key;
    return 1;
}

int oldKeyFormat(ENGINE*, EVP_PKEY_ASN1_METHOD** method, const int** nids, int) {
    // Made on the first call and shared by all later ones.
    static EVP_PKEY_ASN1_METHOD* const instance = [] {
        // Signatures are checked with keys of the same number.
        const auto made = EVP_PKEY_asn1_new(NID_id_GostR3410_2012_256, 0, "old-gost2012_256", "");
        // Decoding alone is enough: decodeOldKey changes the type of the key, and the methods of
        // that type serve it afterwards.
        EVP_PKEY_asn1_set_public(made, decodeOldKey, nullptr, nullptr, nullptr, nullptr, nullptr);
        return made;
    }();
    if (method)
        *method = instance;
    else
        *nids = &old_key;
    // Means success when the method was asked for, and one number when the list was.
    return 1;
}

}  // namespace

// The number is stored first, because registration already calls the callbacks for their lists.
// The chain stops at the first step that fails, which is logged but not reported to the caller.
// OBJ_add_sigid ties the old signature number to its hash and key, so that OpenSSL knows how to
// check such signatures.
void acceptOldKeys(int oldKeyNid, int oldSignatureNid) {
    old_key = oldKeyNid;
    ENGINE* engine = ENGINE_new();
    if (!engine || !ENGINE_set_id(engine, "kvr-old-keys") ||
        !ENGINE_set_name(engine, "Keys of the older gateways") ||
        !ENGINE_set_pkey_asn1_meths(engine, oldKeyFormat) ||
        !ENGINE_set_pkey_meths(engine, oldKeyOperations) || !ENGINE_add(engine) ||
        !ENGINE_register_pkey_asn1_meths(engine) || !ENGINE_register_pkey_meths(engine) ||
        !OBJ_add_sigid(oldSignatureNid, NID_id_GostR3411_2012_256, oldKeyNid))
        k4proto::log::error("OpenSSL takes no keys of the older gateways: {}", lastError());
    // ENGINE_add holds a reference of its own, so a registered engine survives this.
    ENGINE_free(engine);
}

// The caller owns the result, which is null on failure. The bytes of `key` go into the record in
// reverse order.
EVP_PKEY* convertToEVP_PKEY(const unsigned char* key, int length, int pkeyNid, int paramsetNid) {
    ensureOpenssl();
    // The engine above decodes public keys only, so a private key must go under the standard
    // number.
    if (pkeyNid == oldKeyNid()) pkeyNid = NID_id_GostR3410_2012_256;
    const Owned<PKCS8_PRIV_KEY_INFO, PKCS8_PRIV_KEY_INFO_free> info(PKCS8_PRIV_KEY_INFO_new());
    Encoded paramset = parameters(paramsetNid);
    const auto size = static_cast<std::size_t>(length);
    const auto reversed = static_cast<unsigned char*>(OPENSSL_malloc(size));
    if (reversed) std::reverse_copy(key, key + size, reversed);
    if (!info || !paramset || !reversed ||
        !PKCS8_pkey_set0(info.get(), OBJ_nid2obj(pkeyNid), 0, V_ASN1_SEQUENCE, paramset.get(),
                         reversed, length)) {
        // PKCS8_pkey_set0 takes ownership only when it succeeds. Until then the copy of the key
        // has to be wiped here, while `paramset` frees itself.
        OPENSSL_clear_free(reversed, size);
        return nullptr;
    }
    paramset.release();  // `info` owns both now, and wipes the key
    EVP_PKEY* converted = EVP_PKCS82PKEY(info.get());
    if (converted)
        ERR_clear_error();  // it leaves errors even then
    else
        k4proto::log::debug("osslwrap::convertToEVP_PKEY failed, pkeyNid = {}", pkeyNid);
    return converted;
}

EVP_PKEY* makeOpenSSLKey(const K4MaskedSecContainer<32>& key,
                         const std::vector<char>& certificateDer) {
    const Certificate certificate(getX509(certificateDer));
    if (!certificate) {
        k4proto::log::error("osslwrap::makeOpenSSLKey,   getX509");
        return nullptr;
    }
    const EVP_PKEY* subject = X509_get0_pubkey(certificate.get());
    const int pkeyNid = subject ? EVP_PKEY_get_id(subject) : NID_undef;
    // A certificate with the old number passes too once acceptOldKeys has run, as decodeOldKey has
    // given its key the 2012 type.
    if (pkeyNid != NID_id_GostR3410_2001 && pkeyNid != NID_id_GostR3410_2012_256) {
        k4proto::log::error("osslwrap::makeOpenSSLKey,  wrong pkey_nid == -1");
        return nullptr;
    }
    const auto point = static_cast<const EC_KEY*>(EVP_PKEY_get0(subject));
    const int paramsetNid = EC_GROUP_get_curve_name(EC_KEY_get0_group(point));
    k4proto::log::debug("osslwrap::makeOpenSSLKey pkey_nid: {} paramset_nid: {}",
                        OBJ_nid2sn(pkeyNid), OBJ_nid2sn(paramsetNid));

    // Reversed here and once more in convertToEVP_PKEY: bytes b0 to b31 become b31 to b0, then b0
    // to b31 again. Changing only one of the two places would yield a different key.
    K4SecContainer number = key.body();
    std::reverse(number.data(), number.data() + number.size());
    return convertToEVP_PKEY(number.data(), static_cast<int>(number.size()), pkeyNid, paramsetNid);
}

}  // namespace osslwrap
