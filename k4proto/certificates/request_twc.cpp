/*
 * Builds a PKCS #10 certificate request for a GOST key pair and returns it as DER. The version in
 * the caller's info picks both the algorithm identifiers and the extensions. Subject names and
 * extensions go in first, because the signature made at the end covers them.
 */
#include "gostcontexts/certrequest.h"
#include "k4proto/certificates/request.h"
#include "k4proto/log.h"

using namespace kvr::literals;
using crypto::pcks10Info;

namespace {

// The rows hold references into info, so nothing is copied, and their order is the order of the
// addName calls.
void addSubject(kvr::gost::CertRequest& request, const pcks10Info& info) {
    const struct {
        const twcASNOid_t& attribute;
        const twcASNType_t& type;
        const std::string& value;
    } entries[] = {
        {twcASNOidid_at_commonName, twcASNTypeUTF8String, info.commonName},
        {twcASNOidid_at_surname, twcASNTypeUTF8String, info.surname},
        {twcASNOidid_at_givenName, twcASNTypeUTF8String, info.givenName},
        {twcASNOidid_at_title, twcASNTypeUTF8String, info.title},
        {twcASNOidpkcs9_emailAddress, twcASNTypeIA5String, info.emailUser},
        {twcASNOidid_at_streetAddress, twcASNTypeUTF8String, info.streetAddress},
        {twcASNOidid_at_localityName, twcASNTypeUTF8String, info.localityName},
        {twcASNOidid_at_stateOrProvinceName, twcASNTypeUTF8String, info.stateOrProvinceName},
        {twcASNOidid_at_countryName, twcASNTypePrintableString, info.countryName},
        {twcASNOidid_at_organizationName, twcASNTypeUTF8String, info.organizationName},
        {twcASNOidid_at_organizationalUnitName, twcASNTypeUTF8String, info.organizationUnitName},
        {twcASNOidSNILS, twcASNTypeUTF8String, info.SNILS},
        {twcASNOidOGRN, twcASNTypeUTF8String, info.OGRN},
        {twcASNOidINN, twcASNTypeUTF8String, info.INN},
        {twcASNOidOGRNIP, twcASNTypeUTF8String, info.OGRNIP},
    };
    // Empty fields are skipped: with just commonName and countryName filled in, addName runs
    // twice, commonName first.
    for (const auto& [attribute, type, value] : entries)
        if (!value.empty()) request.addName(attribute, type, value.c_str());
}

/// The newer gateways want a policy beside the extensions for all clients.
std::vector<std::uint8_t> extensionsFor(std::uint32_t version) {
    const auto& common = kvr::gost::clientExtensions;
    std::vector<std::uint8_t> extensions(common.begin(), common.end());
    // Version 1 alone gets the policy; 0 and 2 both keep the common list as it is.
    if (version == 1) {
        constexpr auto policy = "30130603551d20040c300a300806062a8503647101"_hex;
        extensions.insert(extensions.end(), policy.begin(), policy.end());
        // The second byte holds the length of the list in DER's short form, so it grows by the 21
        // bytes appended, and the sum must stay below 128.
        extensions[1] += policy.size();
    }
    return extensions;
}

}  // namespace

std::vector<unsigned char> crypto::makeCertRequestTwc(const pcks10Info& info,
                                                      const K4MaskedSecContainer<32>& privateKey,
                                                      const K4FixedSecContainer<64>& publicKey) {
    // Version 0 selects the older pair of identifiers, and any other value the newer pair.
    const bool old = info.version == 0;
    kvr::gost::CertRequest request(
        old ? twcASNOidid_twcsp_gost3410_2012_key : twcASNOidid_tc26_gost3410_12_256,
        old ? twcASNOidid_GostR3411_94_CryptoProParamSet : twcASNOidid_tc26_gost3411_12_256);
    addSubject(request, info);
    request.addExtensions(extensionsFor(info.version));
    std::vector<unsigned char> der;
    // A nonzero result means failure. It is only logged, and the caller then gets der as sign left
    // it.
    if (request.sign(publicKey.data(), privateKey.body().data(), der))
        k4proto::log::error("twcPKCS10CreateRequest error");
    return der;
}
