/*
 * Makes a certificate request without a dialog: Generate() checks the form's data, copies it into
 * the library's structure, adds the seed and hands the result to the processor. Bad data is told
 * by the return value alone, while every later outcome goes to the processor and the method
 * returns 0.
 */
#include "core/request/genrequest.h"

#include "core/messages/codes.h"
#include "core/secrets/kvr_passwd.h"
#include "k4proto/certificates/request.h"
#include "k4proto/keys/twcrypt_random.h"

namespace {

crypto::pcks10Info describe(const CertRequestData& data) {
    crypto::pcks10Info info;
    info.password = K4SecContainer(data.keyPassword);
    // False for rasVersion 3, true for any other value.
    info.version = data.rasVersion != 3;
    info.commonName = data.commonName;
    info.surname = data.surname;
    info.givenName = data.givenName;
    info.title = data.position;
    info.emailUser = data.email;
    info.streetAddress = data.streetAddress;
    info.localityName = data.localityName;
    info.stateOrProvinceName = data.stateName;
    info.countryName = data.countryName;
    info.organizationName = data.organizationName;
    info.organizationUnitName = data.organizationUnitName;
    info.SNILS = data.snils;
    info.OGRN = data.ogrn;
    info.INN = data.inn;
    info.OGRNIP = data.ogrnip;
    info.keyUsage = data.keyUsage;
    info.extendedKeyUsage = data.extendedKeyUsage;
    info.signToolClass = data.dsAgentClass;
    return info;
}

}  // namespace

int GenRequest::Generate(const std::string& seed, std::shared_ptr<GenReqProcessor> processor) {
    const CertRequestData& data = processor->getData();
    if (data.keyPassword.empty() || data.commonName.empty() || data.requestFileName.empty())
        return kvr::result::invalidValue;
    if (data.keyPassword.size() > KvrPasswd::capacity) return kvr::result::passwordTooLong;

    // Only a V4 processor can take the result. With another kind the pointer is null, nothing is
    // made and the error callback runs.
    const auto taker = std::dynamic_pointer_cast<GenReqProcessorV4>(processor);
    std::vector<char> der, pem, container;
    bool made = false;
    // A seed of the wrong length also leads to the error callback and not to a return code.
    if (taker && seed.size() == crypto::gost_seed_len) {
        crypto::pcks10Info info = describe(data);
        info.setNextSeed(K4SecContainer(seed));
        made = crypto::generatePKCS10(info, der, container, pem, true) == crypto::generated;
    }
    if (!made) {
        processor->onCertReqGenError(-kvr::result::requestNotMade);
        return 0;
    }
    // Both forms were made above; taker can't be null here, since made is set only when it isn't.
    const std::vector<char>& request = data.pemForm ? pem : der;
    taker->onCertReqGenSuccess({request.begin(), request.end()},
                               {container.begin(), container.end()});
    return 0;
}
