/*
 * Builds and reads PKCS #10 certification requests. Creation validates the key, encodes the body,
 * signs those bytes and wraps body, algorithm and signature into the result. Parsing decodes the
 * input into the request's `asn` object and lets `body`, `signature` and the public key point into
 * it. The two buffers therefore have different owners: during creation they are allocated and must
 * be freed, after parsing they go away with `asn`.
 */
#include <algorithm>
#include <new>
#include <stdexcept>

#include "gostcrypt/lib/vector.h"
#include "gostcrypt/libasn/types/pkcs10.h"
#include "gostcrypt/pkix/keyinfo.h"
#include "gostcrypt/pkix/name.h"

using namespace twc;

namespace {

std::span<twcPKCS10Attribute_t> attributesOf(const twcPKCS10_t* request) {
    return {static_cast<twcPKCS10Attribute_t*>(request->attributes.data),
            request->attributes.count};
}

std::span<binstr_t> valuesOf(const twcPKCS10Attribute_t& attribute) {
    return {static_cast<binstr_t*>(attribute.values.data), attribute.values.count};
}

twcStatus_t addValue(twcPKCS10Attribute_t& attribute, const binstr_t* value) {
    if (const auto status = twcpVectorExpand(&attribute.values)) return status;
    const auto status =
        binstr_dup(static_cast<binstr_t*>(attribute.values.data) + attribute.values.count, value);
    // Counted only once the copy exists, so freeAttribute does not meet a slot that was never
    // filled.
    if (!status) ++attribute.values.count;
    return status;
}

void freeAttribute(twcPKCS10Attribute_t& attribute) {
    for (auto& value : valuesOf(attribute)) binstr_free(&value);
    twcpVectorFree(&attribute.values);
}

// ---- writing

Encoding encodeAttributes(const twcPKCS10_t* request) {
    // Without attributes the tagged element is still written, with empty content, as PKCS #10
    // requires the field.
    Encoding attributes;
    for (const auto& attribute : attributesOf(request)) {
        Encoding values;
        for (const auto& value : valuesOf(attribute)) append(values, part(value));
        append(attributes, element(twcASNTypePKCS10Attribute,
                                   {part(*attribute.oid), element(twcASNTypeSET_OF, {values})}));
    }
    return element(twcASNTypePKCS10TaggedAttributes, {attributes});
}

// The caller owns the allocated result and frees it with binstr_free.
twcStatus_t copy(const Encoding& encoding, binstr_t* out) {
    if (const auto status = binstr_alloc(out, encoding.size())) return status;
    std::ranges::copy(encoding, out->data);
    return TWC_STATUS_OK;
}

// The signed part.
twcStatus_t createBody(const twcPKCS10_t* request, binstr_t* out) {
    // The INTEGER content 0 stands for version 1 of the format, and readBody accepts nothing else.
    constexpr uint8_t version[] = {0};
    Encoding subject;
    if (const auto status = twcpX509NameEncode(&request->subject, subject)) return status;
    return copy(element(twcASNTypePKCS10CertificationRequestInfo,
                        {element(twcASNTypeINTEGER, {version}), subject,
                         twcpX509SubjectPKInfoEncode(request->keyInfo), encodeAttributes(request)}),
                out);
}

// Puts the stored body in byte for byte instead of encoding it again, so the bytes sent are the
// bytes signed.
twcStatus_t createWhole(const twcPKCS10_t* request, binstr_t* out) {
    return copy(
        element(twcASNTypePKCS10CertificationRequest,
                {part(request->body),
                 element(twcASNTypeX509AlgorithmIdentifier, {part(*request->signatureAlgorithm)}),
                 element(twcASNTypeBIT_STRING, {part(request->signature)})}),
        out);
}

// ---- reading

twcStatus_t readBody(Members field, twcPKCS10_t* request) {
    // The fields are taken in their encoded order: version, subject, key. Each take moves on to
    // the next one.
    const binstr_t& version = field.take()->content;
    if (version.length != 1 || version.data[0] != 0) return TWC_STATUS_SHORT_INPUT;
    if (const auto status = get_rdname(field.take(), &request->subject)) return status;
    return twcpPKIXGost3410ParseSubjectPublicKeyInfo(field, &request->keyInfo);
}

twcStatus_t readRequest(twcPKCS10_t* request) {
    Members field = Members(request->asn).inside();
    // Taken before the field is stepped over, and with its header, because the signature covers
    // the complete encoding of the body.
    request->body = field.encoding();
    if (const auto status = readBody(field.take().inside(), request)) return status;
    request->signatureAlgorithm = field.take().inside().oid();
    request->signature = field->content;
    return TWC_STATUS_OK;
}

}  // namespace

// Clears the whole record first, so that twcPKCS10ParseBinary can call twcPKCS10Free even when a
// later step here fails. A request already in use must be freed before, or its memory is lost.
twcStatus_t twcPKCS10Init(twcPKCS10_t* request) {
    *request = {};
    twcStatus_t status = twcASNObjectInit(&request->asn);
    if (!status) status = twcX509NameInit(&request->subject);
    if (!status) status = twcpVectorInit(&request->attributes, 32, sizeof(twcPKCS10Attribute_t));
    return status;
}

twcStatus_t twcPKCS10SetSubjectName(twcPKCS10_t* request, const twcX509Name_t* name) {
    twcX509Name_t copy;
    // Copying before freeing keeps the old subject if memory runs out, and also allows `name` to
    // be the request's own subject.
    if (const auto status = twcX509NameCopy(&copy, name)) return status;
    twcX509NameFree(&request->subject);
    // Hands over the copy's array as it is. The links between its values point into that array,
    // not into the local variable, so they remain valid.
    request->subject = copy;
    return TWC_STATUS_OK;
}

twcStatus_t twcPKCS10AttributeAdd(twcPKCS10_t* request, const twcASNOid_t* oid,
                                  const binstr_t* value) {
    // An attribute that is already present gains another value in its set instead of appearing
    // twice.
    for (auto& attribute : attributesOf(request))
        if (attribute.oid == oid) return addValue(attribute, value);

    // Assembled outside the request and moved in only when the values and the room for it are both
    // there. A failure then frees the local one and leaves the list as it was.
    twcPKCS10Attribute_t added{oid, {}};
    twcStatus_t status = twcpVectorInit(&added.values, 4, sizeof(binstr_t));
    if (!status) status = addValue(added, value);
    if (!status) status = twcpVectorExpand(&request->attributes);
    if (status)
        freeAttribute(added);
    else
        static_cast<twcPKCS10Attribute_t*>(request->attributes.data)[request->attributes.count++] =
            added;
    return status;
}

// Encodings report trouble by exceptions, which the handlers at the end turn into status codes.
// Body and signature may be left allocated, on success as well as on failure, and the caller has
// to free them.
twcStatus_t twcpPKCS10CreateRequestReal(twcPKCS10_t* request, const genkey_pair_t* keys,
                                        binstr_t* out) try {
    *out = request->body = request->signature = {};
    // Borrowed from `keys`, not copied, so the key pair must stay alive as long as the request's
    // key record is used.
    request->keyInfo.publicKey = keys->public_key;
    twcStatus_t status = twcpPKIXGost3410SubjectPublicKeyInfoValidate(&request->keyInfo);
    if (status) return status;
    request->signatureAlgorithm = signatureAlgorithm(request->keyInfo.algorithm);
    if (request->keyInfo.algorithm == &twcASNOidid_GostR3410_94)
        return TWC_STATUS_BAD_FORMAT;  // known by name only

    status = createBody(request, &request->body);
    // The signature was emptied above, which makes the signing function allocate it.
    if (!status)
        status = twcpPKIXGost3410CreateSignature(&request->keyInfo, &keys->secret, &request->body,
                                                 &request->signature);
    return status ? status : createWhole(request, out);
} catch (const std::bad_alloc&) {
    return TWC_STATUS_NO_MEMORY;
} catch (const std::length_error&) {
    return TWC_STATUS_OVERFLOW;
}

// Frees the intermediate buffers whatever the outcome; only `out` is left for the caller.
twcStatus_t twcPKCS10CreateRequest(twcPKCS10_t* request, const genkey_pair_t* keys, binstr_t* out) {
    const twcStatus_t status = twcpPKCS10CreateRequestReal(request, keys, out);
    binstr_free(&request->body);
    binstr_free(&request->signature);
    return status;
}

twcStatus_t twcPKCS10ParseBinary(twcPKCS10_t* request, const binstr_t* der) {
    twcStatus_t status = twcPKCS10Init(request);
    if (!status)
        status =
            twcASNObjectDecodeBinary(&request->asn, &twcASNTypePKCS10CertificationRequest, der);
    if (!status) status = readRequest(request);
    // After a failure the request is already freed and cleared, so the caller has nothing to
    // release.
    if (status) twcPKCS10Free(request);
    return status;
}

// Leaves `body` and `signature` alone: in a parsed request they point into `asn`, and
// twcPKCS10CreateRequest has already freed its own.
void twcPKCS10Free(twcPKCS10_t* request) {
    twcX509NameFree(&request->subject);
    for (auto& attribute : attributesOf(request)) freeAttribute(attribute);
    twcpVectorFree(&request->attributes);
    twcASNObjectFree(&request->asn);
    *request = {};
}
