#include "gostcrypt/libasn/types/certificate.h"
#include "gostcrypt/pkix/extensions.h"
#include "gostcrypt/pkix/keyinfo.h"
#include "gostcrypt/pkix/name.h"

using namespace twc;

namespace {

twcStatus_t readVersion(const Members& integer, uint32_t* version) {
    if (integer->content.length != 1 || integer->content.data[0] > 2) return TWC_STATUS_SHORT_INPUT;
    *version = integer->content.data[0];
    return TWC_STATUS_OK;
}

twcStatus_t readBody(Members field, twcX509Cert_st* cert) {
    twcStatus_t status = TWC_STATUS_OK;
    if (field.is(twcASNTagexplicit0)) status = readVersion(field.take().inside(), &cert->version);
    if (status) return status;
    cert->serialNumber = field.take()->content;
    cert->tbsSignatureAlgorithm = field.take().inside().oid();

    if ((status = get_rdname(field.take(), &cert->issuer))) return status;
    Members time = field.take().inside();
    if ((status = asnp_time2tm(&cert->notBefore, &*time.take()))) return status;
    if ((status = asnp_time2tm(&cert->notAfter, &*time))) return status;
    if ((status = get_rdname(field.take(), &cert->subject))) return status;

    if ((status = twcpPKIXGost3410ParseSubjectPublicKeyInfo(field.take(), &cert->keyInfo)))
        return status;
    if (twcpPKIXGost3410AlgorithmId(cert->keyInfo.algorithm) != TWC_KEY_OTHER)
        cert->verifier = twcpPKIXGost3410CertSignVerifier;

    if (field.is(twcASNTagimplicit1)) cert->issuerUniqueID = field.take()->content;
    if (field.is(twcASNTagimplicit2)) cert->subjectUniqueID = field.take()->content;
    return field.is(twcASNTagexplicit3) ? ext_get_all(field.inside(), &cert->extensions)
                                        : TWC_STATUS_OK;
}

twcStatus_t readCertificate(twcX509Cert_st* cert) {
    Members field = Members(cert->asn).inside();
    cert->tbs = field.encoding();
    if (const auto status = readBody(field.take().inside(), cert)) return status;
    cert->signatureAlgorithm = field.take().inside().oid();
    cert->signature = field->content;
    return TWC_STATUS_OK;
}

}  // namespace

twcStatus_t twcX509CertInit(twcX509Cert_st* cert) {
    *cert = {};
    twcStatus_t status = twcASNObjectInit(&cert->asn);
    if (!status) status = twcX509NameInit(&cert->issuer);
    if (!status) status = twcX509NameInit(&cert->subject);
    return status;
}

twcStatus_t twcX509CertParseBinary(twcX509Cert_st* cert, const binstr_t* der) {
    twcStatus_t status = twcX509CertInit(cert);
    if (!status) status = twcASNObjectDecodeBinary(&cert->asn, &twcASNTypeX509Certificate, der);
    if (!status) status = readCertificate(cert);
    if (status) twcX509CertFree(cert);
    return status;
}

twcStatus_t twcX509CertCopy(twcX509Cert_st* target, const twcX509Cert_st* source) {
    return twcX509CertParseBinary(target, &source->asn.input);
}

twcStatus_t twcX509CertCopyRaw(binstr_t* out, const twcX509Cert_st* cert) {
    return binstr_dup(out, &cert->asn.input);
}

void twcX509CertFree(twcX509Cert_st* cert) {
    ext_free_all(&cert->extensions);
    twcX509NameFree(&cert->issuer);
    twcX509NameFree(&cert->subject);
    twcASNObjectFree(&cert->asn);
    const twcX509CertChain_t link = cert->link;  // a list may hold the record
    *cert = {};
    cert->link = link;
}

twcStatus_t twcX509CertVerify(const twcX509Cert_st* issuer, const twcX509Cert_st* cert) {
    // Only the inner one is signed; RFC 5280 wants them equal.
    if (cert->signatureAlgorithm != cert->tbsSignatureAlgorithm) return TWC_STATUS_FAILED;
    return twcX509CertVerifyBlob(issuer, &cert->tbs, &cert->signature);
}

twcStatus_t twcX509CertVerifyBlob(const twcX509Cert_st* issuer, const binstr_t* data,
                                  const binstr_t* signature) {
    return issuer->verifier ? issuer->verifier(issuer, data, signature) : TWC_STATUS_BAD_FORMAT;
}
