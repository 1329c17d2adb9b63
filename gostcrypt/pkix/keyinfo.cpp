/*
 * Turns the object identifiers of a GOST public key into the curve and S-boxes that the library's
 * functions take, and signs and verifies with them. Parsing stores identifiers and key bytes in a
 * key record, and validation then looks them up in the tables below and puts the results into the
 * same record. Signing and verifying use the curve and hash S-box found there, so a GOST record
 * must pass validation first. Both get their hash from digest, which goes by the key's algorithm
 * and length. Identifiers are matched by address, so they must be the library's own constants.
 */
#include "gostcrypt/pkix/keyinfo.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <span>

#include "common/wipe.h"
#include "gostcrypt/include/twcrypt.h"
#include "gostcrypt/lib/wide.h"
#include "gostcrypt/libasn/types/certificate.h"

using namespace twc;

namespace {

// Two key identifiers can share one id, as the 2001 and both 256-bit 2012 pairs do, yet differ in
// signature identifier. The signature must therefore be looked up by key identifier, not by id.
constexpr struct {
    const twcASNOid_t& key;
    uint32_t id;
    const twcASNOid_t& signature;
} algorithms[] = {
    {twcASNOidid_GostR3410_94, TWC_KEY_GOSTR3410_94, twcASNOidid_GostR3411_94_with_GostR3410_94},
    {twcASNOidid_GostR3410_2001, TWC_KEY_GOSTR3410_2001,
     twcASNOidid_GostR3411_94_with_GostR3410_2001},
    {twcASNOidid_twcsp_gost3410_2001_key, TWC_KEY_GOSTR3410_2001, twcASNOidid_twcsp_gost3410_2001},
    {twcASNOidid_tc26_gost3410_12_256, TWC_KEY_GOSTR3410_2012_256,
     twcASNOidid_tc26_signwithdigest_gost3410_12_256},
    {twcASNOidid_twcsp_gost3410_2012_key, TWC_KEY_GOSTR3410_2012_256,
     twcASNOidid_twcsp_gost3410_2012},
    {twcASNOidid_tc26_gost3410_12_512, TWC_KEY_GOSTR3410_2012_512,
     twcASNOidid_tc26_signwithdigest_gost3410_12_512},
};

/// What a parameter set is called in the library's functions.
template <typename Value>
struct Meaning {
    // Held by reference because find compares addresses; a copy of the identifier would not match.
    const twcASNOid_t& oid;
    Value value;
};

constexpr Meaning<const gost3410_param_t*> curves[] = {
    {twcASNOidid_GostR3410_2001_CryptoPro_TestParamSet,
     &gost3410_param_GostR3410_2001_CryptoPro_TestParamSet},
    {twcASNOidid_GostR3410_2001_CryptoPro_A_ParamSet,
     &gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet},
    {twcASNOidid_GostR3410_2001_CryptoPro_B_ParamSet,
     &gost3410_param_GostR3410_2001_CryptoPro_B_ParamSet},
    {twcASNOidid_GostR3410_2001_CryptoPro_C_ParamSet,
     &gost3410_param_GostR3410_2001_CryptoPro_C_ParamSet},
    {twcASNOidid_GostR3410_2001_CryptoPro_XchA_ParamSet,
     &gost3410_param_GostR3410_2001_CryptoPro_XchA_ParamSet},
    {twcASNOidid_GostR3410_2001_CryptoPro_XchB_ParamSet,
     &gost3410_param_GostR3410_2001_CryptoPro_XchB_ParamSet},
    {twcASNOidid_tc26_gost_3410_12_256_paramSetA, &gost3410_param_tc26_gost_3410_12_256_paramSetA},
    {twcASNOidid_tc26_gost_3410_12_256_paramSetB, &gost3410_param_tc26_gost_3410_12_256_paramSetB},
    {twcASNOidid_tc26_gost_3410_12_256_paramSetC, &gost3410_param_tc26_gost_3410_12_256_paramSetC},
    {twcASNOidid_tc26_gost_3410_12_256_paramSetD, &gost3410_param_tc26_gost_3410_12_256_paramSetD},
    {twcASNOidid_tc26_gost_3410_12_512_paramSetTest,
     &gost3410_param_tc26_gost_3410_12_512_paramSetTest},
    {twcASNOidid_tc26_gost_3410_12_512_paramSetA, &gost3410_param_tc26_gost_3410_12_512_paramSetA},
    {twcASNOidid_tc26_gost_3410_12_512_paramSetB, &gost3410_param_tc26_gost_3410_12_512_paramSetB},
};

// The two 2012 hashes have no S-box to choose, and digest ignores the value for 2012 keys. Their
// rows exist so that validation accepts the identifiers, which makes 0 a valid result here.
constexpr Meaning<uint32_t> hashes[] = {
    {twcASNOidid_GostR3411_94_TestParamSet, TWC_SBOX_GOSTR3411_94_TEST},
    {twcASNOidid_GostR3411_94_CryptoProParamSet, TWC_SBOX_GOSTR3411_94_CRYPTOPRO},
    {twcASNOidid_GostR3411_94_CryptoPro_B_ParamSet, TWC_SBOX_CRYPTOPRO_B},
    {twcASNOidid_GostR3411_94_CryptoPro_C_ParamSet, TWC_SBOX_CRYPTOPRO_C},
    {twcASNOidid_GostR3411_94_CryptoPro_D_ParamSet, TWC_SBOX_CRYPTOPRO_D},
    {twcASNOidid_tc26_gost3411_12_256, 0},
    {twcASNOidid_tc26_gost3411_12_512, 0},
};

constexpr Meaning<uint32_t> ciphers[] = {
    {twcASNOidid_Gost28147_89_TestParamSet, TWC_SBOX_GOST28147_TEST},
    {twcASNOidid_Gost28147_89_CryptoPro_A_ParamSet, TWC_SBOX_CRYPTOPRO_A},
    {twcASNOidid_Gost28147_89_CryptoPro_B_ParamSet, TWC_SBOX_CRYPTOPRO_B},
    {twcASNOidid_Gost28147_89_CryptoPro_C_ParamSet, TWC_SBOX_CRYPTOPRO_C},
    {twcASNOidid_Gost28147_89_CryptoPro_D_ParamSet, TWC_SBOX_CRYPTOPRO_D},
    {twcASNOidid_tc26_gost_28147_param_Z, TWC_SBOX_TC26_Z},
};

// A null `oid` matches no row and gives `otherwise`, which must be a value that no row holds if
// the caller is to notice the miss.
template <typename Value, size_t Count>
Value find(const Meaning<Value> (&meanings)[Count], const twcASNOid_t* oid, Value otherwise) {
    for (const auto& meaning : meanings)
        if (&meaning.oid == oid) return meaning.value;
    return otherwise;
}

/// The digest that the algorithm signs with a private key of `size` bytes.
twcStatus_t digest(const twcGost3410KeyInfo_t& info, uint64_t size, const binstr_t& data,
                   uint8_t* out) {
    // An algorithm that is neither 2001 nor 2012, including GOST R 34.10-94 and unknown ones,
    // falls through to TWC_STATUS_BAD_ARGUMENT below.
    const auto algorithm = twcpPKIXGost3410AlgorithmId(info.algorithm);
    if (algorithm == TWC_KEY_GOSTR3410_2001) {
        if (size != 32) return TWC_STATUS_BAD_ARGUMENT;
        twcGostHash94Ctx_t hash;
        auto status = twcGostHash94Init(&hash, info.hashSbox, nullptr);
        if (!status) status = twcGostHash94Update(&hash, data.data, data.length);
        return status ? status : twcGostHash94Finalize(&hash, out);
    }
    const bool is_2012 =
        algorithm == TWC_KEY_GOSTR3410_2012_256 || algorithm == TWC_KEY_GOSTR3410_2012_512;
    // The key's length decides, whatever hash the certificate names.
    if (!is_2012 || (size != 32 && size != 64)) return TWC_STATUS_BAD_ARGUMENT;
    twcGostHash2012Ctx_t hash;
    // The hash width in bits follows from the key: 32 bytes give 8 * 32 = 256, 64 bytes give 512.
    // `out` must therefore have room for 64 bytes.
    auto status = twcGostHash2012Init(&hash, static_cast<uint32_t>(8 * size));
    if (!status) status = twcGostHash2012Update(&hash, data.data, data.length);
    return status ? status : twcGostHash2012Finalize(&hash, out);
}

/// Whoever can guess k has the private key, and some processes sign without ever seeding the
/// generator.
twcStatus_t drawBytes(std::span<uint8_t> out) {
    const auto status = random_generate(nullptr, out.data(), out.size(), nullptr, nullptr);
    // Only TWC_STATUS_FAILED leads to the system's entropy; success and other errors go straight
    // back to the caller.
    if (status != TWC_STATUS_FAILED) return status;
    // getentropy returns 0 on success and refuses more than 256 bytes at once; k takes at most 64.
    return getentropy(out.data(), out.size()) ? TWC_STATUS_FAILED : TWC_STATUS_OK;
}

/// Draws until k is below the order of the base point: reduced to it, larger numbers would make
/// some values likelier than others, and enough signatures would tell the private key.
twcStatus_t drawK(const gost3410_param_t& curve, std::span<uint8_t> k) {
    // Ties the private key's length, which sets the size of k, to the curve: 256 bits need 32
    // bytes. A 64-byte key on a 256-bit curve stops here.
    if (k.size() != curve.bits / 8) return TWC_STATUS_BAD_ARGUMENT;
    const auto compare = k.size() == 32 ? wide.cmp256 : wide.cmp512;
    do {
        if (const auto status = drawBytes(k)) return status;
    } while (compare(k.data(), curve.q) != 0);
    return TWC_STATUS_OK;
}

/// Whether NULL stands for the parameters. No type of parameters has that form, so the decoder has
/// left it out.
bool hasNullParameters(const Members& identifier) {
    constexpr uint8_t null[] = {5, 0};
    // The first member is the algorithm identifier, and its length includes the header, so the
    // rest of the content is whatever follows it. With 10 bytes of content and an identifier of 8,
    // the last two must be 05 00. Absent parameters leave an empty rest, which does not match.
    return std::ranges::equal(part(identifier->content).subspan(identifier.inside()->length), null);
}

}  // namespace

uint32_t twcpPKIXGost3410AlgorithmId(const twcASNOid_t* oid) {
    for (const auto& algorithm : algorithms)
        if (&algorithm.key == oid) return algorithm.id;
    return TWC_KEY_OTHER;
}

const twcASNOid_t* twc::signatureAlgorithm(const twcASNOid_t* key) {
    for (const auto& algorithm : algorithms)
        if (&algorithm.key == key) return &algorithm.signature;
    return nullptr;
}

// Resets the record before reading, so fields that a shorter form of parameters leaves out are
// null when validation sees them.
twcStatus_t twcpPKIXGost3410ParseSubjectPublicKeyInfo(const Members& source,
                                                      twcGost3410KeyInfo_t* info) {
    *info = {};
    Members field = source.inside();
    const Members identifier = field.take();
    Members parameters = identifier.inside();
    info->algorithm = parameters.take().oid();
    // The curve stays null for such keys even though the status is TWC_STATUS_OK, so callers must
    // look at the algorithm before they use the rest.
    if (twcpPKIXGost3410AlgorithmId(info->algorithm) == TWC_KEY_OTHER) return TWC_STATUS_OK;

    if (parameters->type == &twcASNTypeX509GostR3410_2001_PublicKeyParameters ||
        parameters->type == &twcASNTypeX509GostR3410_2012_PublicKeyParameters) {
        Members set = parameters.inside();
        info->publicKeyParamSet = set.take().oid();
        // The digest set may be absent. One is then chosen from the algorithm, because validation
        // refuses a null one.
        if (set)
            info->digestParamSet = set.take().oid();
        else
            info->digestParamSet = info->algorithm == &twcASNOidid_tc26_gost3410_12_256
                                       ? &twcASNOidid_tc26_gost3411_12_256
                                       : &twcASNOidid_tc26_gost3411_12_512;
        info->encryptionParamSet = set.oid();
    } else if (parameters || hasNullParameters(identifier)) {
        // Without a parameter structure of the two known types the key gets these fixed sets. The
        // cipher set stays null for validation to fill in.
        info->publicKeyParamSet = &twcASNOidid_GostR3410_2001_CryptoPro_A_ParamSet;
        info->digestParamSet = &twcASNOidid_GostR3411_94_CryptoProParamSet;
    } else {
        return TWC_STATUS_SHORT_INPUT;
    }

    // The key is wrapped twice: the BIT STRING holds an encoded OCTET STRING, whose content is the
    // key itself.
    const Members key = field.inside();  // of the BIT STRING
    if (!key.is(twcASNTagOCTET_STRING)) return TWC_STATUS_SHORT_INPUT;
    // Points into the decoded object's bytes without copying them, so that object must outlive the
    // record.
    info->publicKey = key->content;
    return twcpPKIXGost3410SubjectPublicKeyInfoValidate(info);
}

// Works in place and stops at the first problem, so after a failure the derived fields may be only
// partly filled. Unlike parsing, it treats an algorithm outside the table as an error.
twcStatus_t twcpPKIXGost3410SubjectPublicKeyInfoValidate(twcGost3410KeyInfo_t* info) {
    if (!info || !info->algorithm) return TWC_STATUS_BAD_ARGUMENT;
    if (twcpPKIXGost3410AlgorithmId(info->algorithm) == TWC_KEY_OTHER) return TWC_STATUS_BAD_FORMAT;
    // Keys under the two tc26 identifiers default to parameter set Z; the others, including the
    // twcsp 2012 key, default to CryptoPro A.
    const bool tc26 = info->algorithm == &twcASNOidid_tc26_gost3410_12_256 ||
                      info->algorithm == &twcASNOidid_tc26_gost3410_12_512;
    if (!info->encryptionParamSet)
        info->encryptionParamSet = tc26 ? &twcASNOidid_tc26_gost_28147_param_Z
                                        : &twcASNOidid_Gost28147_89_CryptoPro_A_ParamSet;

    // Marks a failed lookup. Zero cannot do that, as it is the proper S-box value of the 2012
    // hashes.
    constexpr uint32_t none = ~0u;
    if (!info->publicKeyParamSet) return TWC_STATUS_BAD_ARGUMENT;
    info->curve = find<const gost3410_param_t*>(curves, info->publicKeyParamSet, nullptr);
    if (!info->curve) return TWC_STATUS_BAD_FORMAT;
    if (!info->digestParamSet) return TWC_STATUS_BAD_ARGUMENT;
    info->hashSbox = find(hashes, info->digestParamSet, none);
    if (info->hashSbox == none) return TWC_STATUS_SHORT_INPUT;
    info->cipherSbox = find(ciphers, info->encryptionParamSet, none);
    if (info->cipherSbox == none) return TWC_STATUS_BAD_FORMAT;
    // A public key is two coordinates of bits / 8 bytes each, hence bits / 4: 64 bytes on a
    // 256-bit curve, 128 on a 512-bit one.
    return info->publicKey.length == info->curve->bits / 4 ? TWC_STATUS_OK
                                                           : TWC_STATUS_LENGTH_MISMATCH;
}

// Writes all three parameter sets, also those that were filled in by default. Each is
// dereferenced, so none may be null; validation sees to that.
Encoding twcpX509SubjectPKInfoEncode(const twcGost3410KeyInfo_t& info) {
    const Encoding parameters =
        element(twcASNTypeSEQUENCE, {part(*info.publicKeyParamSet), part(*info.digestParamSet),
                                     part(*info.encryptionParamSet)});
    return element(
        twcASNTypeX509SubjectPublicKeyInfo,
        {element(twcASNTypeX509AlgorithmIdentifier, {part(*info.algorithm), parameters}),
         element(twcASNTypeBIT_STRING, {element(twcASNTypeOCTET_STRING, {part(info.publicKey)})})});
}

twcStatus_t twcpPKIXGost3410CreateSignature(const twcGost3410KeyInfo_t* info,
                                            const genkey_t* secret, const binstr_t* data,
                                            binstr_t* signature) {
    const uint64_t size = secret->key.length;
    uint8_t hash[64];
    // Must come before k is drawn: it lets only sizes 32 and 64 through, which keeps the span
    // below inside the 64-byte array.
    if (const auto status = digest(*info, size, *data, hash)) return status;
    kvr::Wiped<std::array<uint8_t, 64>> k;
    if (const auto status = drawK(*info->curve, {k.data(), size})) return status;

    // Work on a copy, so that the caller's signature is replaced only after success.
    binstr_t out = *signature;
    if (!out.data && binstr_alloc(&out, 2 * size)) return TWC_STATUS_NO_MEMORY;
    // A signature is two numbers of the key's size, so a 32-byte key needs a buffer of exactly 64
    // bytes. A larger one is refused too.
    if (out.length != 2 * size) return TWC_STATUS_OVERFLOW;
    // Signing takes the secret half alone; the public half stays empty.
    genkey_pair_t keys{*secret, {}};
    sign2012_ctx_t context{.params = nullptr, .keys = &keys, .k = {size, k.data()}, .flags = 0};
    auto status = __sign2012_ctx_init(&context, info->curve);
    if (!status) status = sign2012_sign(&context, out.data, hash);
    // On failure only a buffer allocated here is freed; one that the caller brought remains the
    // caller's.
    if (!status)
        *signature = out;
    else if (!signature->data)
        binstr_free(&out);
    return status;
}

twcStatus_t twcpPKIXGost3410VerifySignature(const twcGost3410KeyInfo_t* info,
                                            const binstr_t* public_key, const binstr_t* data,
                                            const binstr_t* signature) {
    uint8_t hash[64];
    // A public key is twice as long as the private one, so half of it gives digest the size that
    // signing used: 64 / 2 = 32.
    if (const auto status = digest(*info, public_key->length / 2, *data, hash)) return status;
    // sign2012_verify receives a bare pointer, so the length has to be checked here. Signature and
    // public key are both twice the private key's size.
    if (signature->length != public_key->length) return TWC_STATUS_LENGTH_MISMATCH;
    genkey_pair_t keys{{}, *public_key};
    sign2012_ctx_t context{.params = nullptr, .keys = &keys, .k = {}, .flags = 0};
    if (const auto status = __sign2012_ctx_init(&context, info->curve)) return status;
    return sign2012_verify(&context, signature->data, hash);
}

// An issuer whose key is not GOST has no curve, but digest rejects its algorithm before the curve
// is needed.
twcStatus_t twcpPKIXGost3410CertSignVerifier(const twcX509Cert_st* issuer, const binstr_t* data,
                                             const binstr_t* signature) {
    return twcpPKIXGost3410VerifySignature(&issuer->keyInfo, &issuer->keyInfo.publicKey, data,
                                           signature);
}
