/*
 * Builds a PKCS#10 request, has it signed and collects what the printed form shows.
 * make_cert_request() picks the key and hash identifiers by algorithm number, lets addSubject()
 * translate the caller's numbered fields into attributes, and signs. The form is written only
 * after signing has succeeded, so a failure leaves it as it was.
 */
#include "k3crypto/core/certrequest.h"

#include <algorithm>

#include "common/require.h"
#include "gostcontexts/certrequest.h"
#include "k3crypto/core/crypto.h"
#include "k3crypto/log.h"

namespace {

using kvr::gost::CertRequest;

/// One for each answer of Cert::getClientVersion.
constexpr struct {
    const twcASNOid_t& key;
    const twcASNOid_t& hash;
} algorithms[] = {
    {twcASNOidid_twcsp_gost3410_2001_key, twcASNOidid_GostR3411_94_CryptoProParamSet},
    {twcASNOidid_twcsp_gost3410_2012_key, twcASNOidid_tc26_gost3411_12_256},
    {twcASNOidid_GostR3410_2001, twcASNOidid_GostR3411_94_CryptoProParamSet},
};

void addSubject(CertRequest& request, const std::map<unsigned, std::string>& subject) {
    static constexpr struct {
        unsigned key;
        const twcASNOid_t& attribute;
        const twcASNType_t& type;
    } known[] = {
        {0, twcASNOidpkcs9_emailAddress, twcASNTypeUTF8String},
        {3, twcASNOidid_at_commonName, twcASNTypeUTF8String},
        {6, twcASNOidid_at_countryName, twcASNTypePrintableString},
        {7, twcASNOidid_at_localityName, twcASNTypeUTF8String},
        {8, twcASNOidid_at_stateOrProvinceName, twcASNTypeUTF8String},
        {10, twcASNOidid_at_organizationName, twcASNTypeUTF8String},
        {11, twcASNOidid_at_organizationalUnitName, twcASNTypeUTF8String},
        {13, twcASNOidid_at_description, twcASNTypeUTF8String},
    };
    // The table drives the loop, so fields enter in its order, a key it does not list is ignored
    // and an absent one adds nothing. Each value is passed as a C string and so ends at its first
    // zero byte.
    for (const auto& [key, attribute, type] : known)
        if (const auto text = subject.find(key); text != subject.end())
            request.addName(attribute, type, text->second.c_str());
}

using Bytes = K3Proto::CertRequest::PrintableFormInfo::Bytes;

Bytes bytes(std::string_view text) {
    return {text.begin(), text.end()};
}

}  // namespace

std::string Crypto::make_cert_request(const std::map<unsigned, std::string>& subject, int algorithm,
                                      const unsigned char* public_key,
                                      const unsigned char* private_key,
                                      K3Proto::CertRequest::PrintableFormInfo& form) {
    KVR_REQUIRE(algorithm >= 1 && algorithm <= 3);
    // The row is the algorithm's number less one, so the order of the rows matters: 2 selects the
    // second, with the 2012 key and the 256-bit hash.
    const auto& [key, hash] = algorithms[algorithm - 1];
    CertRequest request(key, twcASNOidid_GostR3411_94_CryptoProParamSet);
    addSubject(request, subject);
    request.addExtensions(kvr::gost::clientExtensions);
    std::vector<std::uint8_t> der;
    if (const auto status = request.sign(public_key, private_key, der)) {
        Log::err("twcPKCS10CreateRequest error %d", status);
        return {};
    }

    // Must agree with the hash column of `algorithms`, since the form shows this digest beside
    // that name: only the second row has the 2012 hash.
    const auto context =
        algorithm == 2 ? create_hash_12_context(256) : create_hash_context(StandartSbox::Hash94);
    context->hash(request.body.data, request.body.length);
    const auto& signature = request.signature;
    // The signature goes into the form back to front: bytes 01 02 03 would appear as 03 02 01.
    form = {.publicKey = {public_key, public_key + public_key_size},
            .keyAlgorithm = bytes(key.name),
            .digest = {context->result(), context->result() + 32},
            .signature = {std::reverse_iterator(signature.data + signature.length),
                          std::reverse_iterator(signature.data)},
            .signatureAlgorithm = bytes(request.signatureAlgorithm->name),
            .hashAlgorithm = bytes(hash.name)};
    return {der.begin(), der.end()};
}
