#include "k3crypto/auth/certchain.h"

#include "k3crypto/core/record.h"
#include "k3crypto/log.h"

using namespace K3CRYPTO;

namespace {

struct CertList : twcX509CertChain_t {
    CertList() { twcX509CertChainInit(this); }
    CertList(const CertList&) = delete;
    ~CertList() { twcX509CertChainFree(this); }
};

int append(twcX509Cert_st* cert, void* certs) {
    static_cast<std::vector<Cert>*>(certs)->emplace_back(
        SecContainer(cert->asn.input.data, cert->asn.input.length));
    return 0;
}

}  // namespace

CertChain::CertChain(const SecContainer& der) {
    const auto bundle = parseRecord(der, twcPKCS7ParseBinary, twcPKCS7Free);
    if (!bundle) {
        Log::err(" CertChain::LoadCert twcPKCS7ParseBinary error");
        return;
    }
    CertList list;
    if (twcPKCS7ExtractCertChain(bundle.get(), &list) != TWC_STATUS_OK)
        Log::err(" CertChain::FillPkcs7Chain twcPKCS7ExtractCertChain error");
    twcX509CertChainForEach(&list, append, &certs_);
}
