/*
 * Derives public keys, reads certificate requests and lists the usages and policies of a new one
 * as text. One reader takes just the public key, through twcrypt; the other parses with OpenSSL,
 * checks the key's algorithm and length, and then fills the whole printable form. The hash of that
 * form and the seed password come from the same 256-bit hash helper.
 */
#include "k4proto/keys/keypair.h"

#include <openssl/objects.h>
#include <twcrypt.h>

#include <algorithm>
#include <array>
#include <span>
#include <string_view>

#include "common/wipe.h"
#include "k4proto/keys/crypto_context.h"
#include "k4proto/keys/osslwrap.h"
#include "k4proto/log.h"

using k4proto::log::error;

namespace {

using Bytes = std::vector<unsigned char>;

Bytes bytes(std::string_view text) {
    return {text.begin(), text.end()};
}

Bytes hashOf(const Bytes& data) {
    const auto hash = legacyK3proto::create_hash_12_context(256);
    hash->hash(data.data(), data.size());
    return {hash->result(), hash->result() + 32};
}

// The comma goes in front of each item but the first: "a" and then "b" give "a,b".
void add(std::string& list, const std::string& item) {
    if (!list.empty()) list += ',';
    list += item;
}

/// The key alone, without its wrapping; empty when it has another length.
Bytes publicKeyOf(X509_PUBKEY* info) {
    const unsigned char* wrapped;
    int length;
    if (!X509_PUBKEY_get0_param(nullptr, &wrapped, &length, nullptr, info)) return {};
    const osslwrap::Owned<ASN1_OCTET_STRING, ASN1_OCTET_STRING_free> key(
        d2i_ASN1_OCTET_STRING(nullptr, &wrapped, length));
    // The bit string holds an octet string around the key: two bytes of header and 64 of key make
    // 66. The data belongs to `key`, so it is copied out before that is freed.
    if (!key || ASN1_STRING_length(key.get()) != crypto::gost_public_key_len) return {};
    const unsigned char* data = ASN1_STRING_get0_data(key.get());
    return {data, data + crypto::gost_public_key_len};
}

}  // namespace

namespace crypto {

bool generateKeyPair(const K4MaskedSecContainer<32>& privateKey,
                     K4FixedSecContainer<64>& publicKey) {
    const K4SecContainer secret = privateKey.body();
    // The library also writes out a private half. It goes to this local buffer, while the public
    // half is written straight into the caller's container, which is to be used only on success.
    kvr::Wiped<std::array<std::uint8_t, 32>> reduced;
    genkey_pair_t keys{};
    __binstr_init(&keys.secret.key, reduced.data(), reduced.size());
    __binstr_init(&keys.public_key, publicKey.data(), publicKey.size());
    sign2012_ctx_t context{};
    __sign2012_ctx_init(&context, &gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet);
    context.keys = &keys;
    const twcStatus_t status = sign2012_generate_pair(&context, secret.data());
    if (status) error("generateKeyPair sign2012_generate_pair ret {} ", status);
    return status == TWC_STATUS_OK;
}

void pcks10Info::setNextSeed(const K4SecContainer& seed) {
    // A new container each time, so copies of this object made earlier keep the seed they had. The
    // shared pointer is what keeps the object copyable, as a masked container is not.
    nextSeed = std::make_shared<K4MaskedSecContainer<40>>();
    nextSeed->assign(seed);
}

std::string pcks10Info::getKeyUsageStr() const {
    std::string list;
    // The map runs by rising bit, which sets the order of the names: 0xC0 gives
    // "nonRepudiation,digitalSignature".
    for (const auto& [bit, name] : keyUsageStrValues)
        if (keyUsage & bit) add(list, name);
    return list;
}

std::string pcks10Info::getCertificatePoliciesStr() const {
    std::string list;
    // Class 3 lists the policies ending in 1, 2 and 3. Class 0 gives an empty text, and classes
    // above 6 list the same six as class 6.
    for (int n = 1; n <= std::min<int>(signToolClass, 6); ++n)
        add(list, "1.2.643.100.113." + std::to_string(n));
    return list;
}

bool getPcks10Info(const std::vector<unsigned char>& der, pcks10Info& info) {
    binstr_t source;
    __binstr_init(&source, der.data(), der.size());
    twcPKCS10_t request;
    if (twcPKCS10ParseBinary(&request, &source)) {
        error("getPcks10Info twcPKCS10ParseBinary");
        return false;
    }
    const binstr_t& key = request.keyInfo.publicKey;
    const bool fits = key.length == gost_public_key_len;
    if (fits)
        info.publicKey.assign(key.data, key.length);
    else if (key.length)
        error("getPcks10Info: the public key has {} bytes", key.length);
    else
        error("getPcks10Info twcPKCS10 key is NULL");
    // The key's bytes belong to the request, so they are copied before this. A key of another
    // length leaves `info` as it was.
    twcPKCS10Free(&request);
    return fits;
}

bool getPkcs10PrintableFormInfo(const std::vector<unsigned char>& der,
                                pkcs10PrintableFormInfo& out) {
    // Has to precede the parsing, so that the older gateways' identifiers are registered by then.
    osslwrap::ensureOpenssl();
    const unsigned char* source = der.data();
    const osslwrap::Request request(d2i_X509_REQ(nullptr, &source, static_cast<long>(der.size())));
    if (!request) {
        error("getPkcs10PrintableFormInfo: failed to parse a request");
        return false;
    }
    // The key's own object would name the kind that OpenSSL handles it as.
    X509_PUBKEY* const key = X509_REQ_get_X509_PUBKEY(request.get());
    ASN1_OBJECT* algorithm = nullptr;
    X509_PUBKEY_get0_param(&algorithm, nullptr, nullptr, nullptr, key);
    const int keyNid = OBJ_obj2nid(algorithm);
    if (keyNid != NID_id_GostR3410_2012_256 && keyNid != osslwrap::oldKeyNid()) {
        error("getPcks10PrintableFormInfo unsupported key algorithm");
        return false;
    }
    const Bytes publicKey = publicKeyOf(key);
    if (publicKey.empty()) {
        error("getPcks10PrintableFormInfo failed to extract a public key");
        return false;
    }
    const ASN1_BIT_STRING* signature;
    X509_REQ_get0_signature(request.get(), &signature, nullptr);
    const std::span value(signature->data, static_cast<std::size_t>(signature->length));
    // The checks all lie above, so a rejected request leaves `out` untouched.
    out.publicKey = publicKey;
    out.keyAlgorithm = bytes(OBJ_nid2sn(keyNid));
    // Encodes the signed part again, without the signature, so the hash is over what the signature
    // covers.
    out.requestInfoHash = hashOf(osslwrap::encode(i2d_re_X509_REQ_tbs, request.get()));
    // Read from the last byte to the first: 01 02 03 becomes 03 02 01.
    out.signature.assign(value.rbegin(), value.rend());
    out.signatureAlgorithm = bytes(OBJ_nid2sn(X509_REQ_get_signature_nid(request.get())));
    out.hashAlgorithm = bytes(twcASNOidid_tc26_gost3411_12_256.name);
    return true;
}

std::string getAnonimTlsSeedPass(const std::string& text) {
    const Bytes hash = hashOf(bytes(text));
    // Raw bytes, not hexadecimal digits: there may be zeros among them, so the length counts and
    // not a terminator.
    return {hash.begin(), hash.end()};
}

}  // namespace crypto
