/*
 * Builds a PKCS#10 certificate request in libtwcrypt's own structure, from which CertRequest
 * derives. The constructor sets the key's algorithm and parameters, names and extensions are added
 * next, and sign() comes last, since it signs and encodes what is there by then.
 */
#include "gostcontexts/certrequest.h"

#include <cstring>

#include "common/require.h"

namespace kvr::gost {

CertRequest::CertRequest(const twcASNOid_t& key, const twcASNOid_t& digest) {
    const twcStatus_t status = twcPKCS10Init(this);
    KVR_REQUIRE(status == TWC_STATUS_OK);
    // Only the address is kept, as with `digest` below, so both identifiers must outlive this
    // object.
    keyInfo.algorithm = &key;
    keyInfo.publicKeyParamSet = &twcASNOidid_GostR3410_2001_CryptoPro_XchA_ParamSet;
    keyInfo.digestParamSet = &digest;
    keyInfo.encryptionParamSet = &twcASNOidid_Gost28147_89_CryptoPro_A_ParamSet;
}

CertRequest::~CertRequest() {
    binstr_free(&body);
    binstr_free(&signature);
    twcPKCS10Free(this);
}

void CertRequest::addName(const twcASNOid_t& attribute, const twcASNType_t& type,
                          const char* text) {
    binstr_t value;
    __binstr_init(&value, text, std::strlen(text));
    twcX509NameAddValue(&subject, &attribute, &type, &value, 0);
}

void CertRequest::addExtensions(std::span<const std::uint8_t> extensions) {
    binstr_t value;
    __binstr_init(&value, extensions.data(), extensions.size());
    twcPKCS10AttributeAdd(this, &twcASNOidcertReqExtensions, &value);
}

twcStatus_t CertRequest::sign(const std::uint8_t* public_key, const std::uint8_t* private_key,
                              std::vector<std::uint8_t>& der) {
    // The mask stays zeroed, as the private key is given in plain.
    genkey_pair_t keys{};
    __binstr_init(&keys.secret.key, private_key, 32);
    __binstr_init(&keys.public_key, public_key, 64);
    binstr_t out{};
    const twcStatus_t status = twcpPKCS10CreateRequestReal(this, &keys, &out);
    if (status) return status;
    // The library's buffer is copied and then freed here. On failure `der` keeps what it had.
    der.assign(out.data, out.data + out.length);
    binstr_free(&out);
    return status;
}

}  // namespace kvr::gost
