/*
 * Decodes a PKCS #7 ContentInfo and gathers the certificates in it. A bundle is initialised,
 * parsed, read by extraction and at last freed. Extraction walks the decoded values in index order
 * and parses each outermost certificate anew, from its own bytes, into the caller's chain.
 */
#include <cstdlib>

#include "gostcrypt/libasn/engine.h"
#include "gostcrypt/libasn/types/types.h"

namespace {

twcStatus_t addCertificate(twcX509CertChain_t* chain, const twcASNValue_t& value) {
    auto* cert = static_cast<twcX509Cert_st*>(std::malloc(sizeof(twcX509Cert_st)));
    if (!cert) return TWC_STATUS_NO_MEMORY;
    const binstr_t der{value.length, const_cast<uint8_t*>(value.start)};
    const twcStatus_t status = twcX509CertParseBinary(cert, &der);
    // The chain gets the certificate only once it has parsed; before that, a failure has to
    // release it here.
    if (status)
        std::free(cert);
    else
        twcX509CertChainAddTail(chain, cert);
    return status;
}

}  // namespace

twcStatus_t twcPKCS7Init(twcPKCS7_t* bundle) {
    return twcASNObjectInit(&bundle->asn);
}

twcStatus_t twcPKCS7ParseBinary(twcPKCS7_t* bundle, const binstr_t* der) {
    return twcASNObjectDecodeBinary(&bundle->asn, &twcASNTypePKCS7ContentInfo, der);
}

// A bundle without certificates gives an empty chain and TWC_STATUS_OK.
twcStatus_t twcPKCS7ExtractCertChain(const twcPKCS7_t* bundle, twcX509CertChain_t* chain) {
    twcX509CertChainInit(chain);
    const uint8_t* end = bundle->asn.input.data;  // of the last certificate, with all that is in it
    for (uint64_t i = 0; const twcASNValue_t* value = twcpASNObjectValue(&bundle->asn, i); ++i) {
        // A certificate that starts before `end` lies inside the last one taken.
        if (value->type != &twcASNTypeX509Certificate || value->start < end) continue;
        if (const auto status = addCertificate(chain, *value)) {
            twcX509CertChainFree(chain);
            return status;
        }
        end = value->start + value->length;
    }
    return TWC_STATUS_OK;
}

void twcPKCS7Free(twcPKCS7_t* bundle) {
    twcASNObjectFree(&bundle->asn);
}
