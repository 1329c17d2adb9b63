#include <span>

#include "gostcrypt/lib/vector.h"
#include "gostcrypt/libasn/types/crl.h"
#include "gostcrypt/pkix/extensions.h"
#include "gostcrypt/pkix/name.h"

using namespace twc;

namespace {

std::span<twcX509CRLEntry_t> entriesOf(const twcX509CRL_t* crl) {
    return {static_cast<twcX509CRLEntry_t*>(crl->entries.data), crl->entries.count};
}

bool isTime(const Members& field) {
    return field.is(twcASNTagUTCTime) || field.is(twcASNTagGeneralizedTime);
}

twcStatus_t readEntry(Members field, twcpVector_t* entries) {
    if (const auto status = twcpVectorExpand(entries)) return status;
    auto& entry = static_cast<twcX509CRLEntry_t*>(entries->data)[entries->count++];
    entry = {};
    entry.serialNumber = field.take()->content;
    if (const auto status = asnp_time2tm(&entry.revocationDate, &*field.take())) return status;
    return field ? ext_get_all(field, &entry.extensions) : TWC_STATUS_OK;
}

twcStatus_t readBody(Members field, twcX509CRL_t* crl) {
    crl->version = 1;
    if (field.is(twcASNTagINTEGER)) {
        const binstr_t& version = field.take()->content;
        if (version.length != 1 || version.data[0] != 1) return TWC_STATUS_SHORT_INPUT;
    }
    crl->tbsSignatureAlgorithm = field.take().inside().oid();

    twcStatus_t status = get_rdname(field.take(), &crl->issuer);
    if (!status) status = asnp_time2tm(&crl->thisUpdate, &*field.take());
    if (!status && isTime(field)) status = asnp_time2tm(&crl->nextUpdate, &*field.take());

    if (field.is(twcASNTagSEQUENCE))
        for (Members entry = field.take().inside(); entry && !status; entry.next())
            status = readEntry(entry.inside(), &crl->entries);
    if (!status && field.is(twcASNTagexplicit0))
        status = ext_get_all(field.inside(), &crl->extensions);
    return status;
}

twcStatus_t readList(twcX509CRL_t* crl) {
    Members field = Members(crl->asn).inside();
    crl->tbs = field.encoding();
    if (const auto status = readBody(field.take().inside(), crl)) return status;
    crl->signatureAlgorithm = field.take().inside().oid();
    crl->signature = field->content;
    return TWC_STATUS_OK;
}

}  // namespace

twcStatus_t twcX509CRLInit(twcX509CRL_t* crl) {
    *crl = {};
    twcStatus_t status = twcASNObjectInit(&crl->asn);
    if (!status) status = twcX509NameInit(&crl->issuer);
    if (!status) status = twcpVectorInit(&crl->entries, 512, sizeof(twcX509CRLEntry_t));
    return status;
}

twcStatus_t twcX509CRLParseBinary(twcX509CRL_t* crl, const binstr_t* der) {
    twcStatus_t status = twcX509CRLInit(crl);
    if (!status) status = twcASNObjectDecodeBinary(&crl->asn, &twcASNTypeX509CertificateList, der);
    if (!status) status = readList(crl);
    if (status) twcX509CRLFree(crl);
    return status;
}

int twcX509CRLForEach(const twcX509CRL_t* crl,
                      int (*callback)(const twcX509CRLEntry_t* entry, void* user), void* user) {
    for (const auto& entry : entriesOf(crl))
        if (const int result = callback(&entry, user)) return result;
    return 0;
}

twcStatus_t twcX509CRLVerify(const twcX509CRL_t* crl, const twcX509Cert_st* issuer) {
    return twcX509CertVerifyBlob(issuer, &crl->tbs, &crl->signature);
}

void twcX509CRLFree(twcX509CRL_t* crl) {
    for (auto& entry : entriesOf(crl)) ext_free_all(&entry.extensions);
    twcpVectorFree(&crl->entries);
    ext_free_all(&crl->extensions);
    twcX509NameFree(&crl->issuer);
    twcASNObjectFree(&crl->asn);
    *crl = {};
}
