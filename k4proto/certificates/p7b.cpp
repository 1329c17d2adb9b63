/*
 * Turns a PKCS #7 bundle into a list of certificates, and a list of certificates into a bundle.
 * Each way works on local objects and writes the members only when everything has succeeded, so a
 * failed load leaves the object as it was. Afterwards certs_ and der_ describe the same bundle,
 * and valid_ says that they are filled.
 */
#include "k4proto/certificates/p7b.h"

#include "k4proto/keys/osslwrap.h"
#include "k4proto/log.h"

namespace crypto {
namespace {

/// False for a bundle that should hold something and does not.
bool findCertificates(const PKCS7& bundle, const STACK_OF(X509) * &certificates) {
    // Null stands for no certificates: sk_X509_num gives -1 for it, so a bundle of another type,
    // such as plain data, loads with an empty list.
    certificates = nullptr;
    switch (OBJ_obj2nid(bundle.type)) {
        case NID_pkcs7_signed:
            if (!bundle.d.sign) return false;
            certificates = bundle.d.sign->cert;
            return true;
        case NID_pkcs7_signedAndEnveloped:
            if (!bundle.d.signed_and_enveloped) return false;
            certificates = bundle.d.signed_and_enveloped->cert;
            return true;
        default:
            return true;
    }
}

}  // namespace

bool p7b::load(const std::vector<char>& bytes) {
    return load(reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
}

bool p7b::load(const unsigned char* bytes, std::size_t length) {
    osslwrap::ensureOpenssl();
    // d2i_PKCS7 moves the pointer it is given past what it has read, and `bytes` is needed again
    // below for the copy.
    const unsigned char* at = bytes;
    const osslwrap::Pkcs7 bundle(d2i_PKCS7(nullptr, &at, static_cast<long>(length)));
    if (!bundle) {
        k4proto::log::error("p7b load {}", osslwrap::lastError());
        return false;
    }
    const STACK_OF(X509) * stack;
    if (!findCertificates(*bundle, stack)) {
        k4proto::log::error("p7b load {}", "no content");
        return false;
    }

    Certificates certificates;
    for (int i = 0; i < sk_X509_num(stack); ++i) {
        X509* const shared = sk_X509_value(stack, i);
        // The bundle keeps its own reference and drops it when it goes; x509Cert takes over this
        // second one. Without it the certificate would be freed twice.
        X509_up_ref(shared);
        const auto certificate = std::make_shared<x509Cert>(shared);
        Description subject, issuer;
        if (!certificate->isValid()) {
            k4proto::log::error("p7b !loadDer");
            return false;
        }
        certificate->info(subject, issuer);
        k4proto::log::info("p7b::load\tIssuer {} Subj {} ", issuer.toString(), subject.toString());
        certificates.push_back(certificate);
    }
    certs_ = std::move(certificates);
    der_.assign(bytes, bytes + length);
    valid_ = true;
    return true;
}

bool p7b::load(const Certificates& certificates) {
    osslwrap::ensureOpenssl();
    const osslwrap::Pkcs7 bundle(PKCS7_new());
    // The order matters: PKCS7_set_type creates d.sign, which the next two conditions fill. The
    // bundle owns both stacks from then on and frees them on every return.
    if (!bundle || !PKCS7_set_type(bundle.get(), NID_pkcs7_signed) ||
        !(bundle->d.sign->cert = sk_X509_new_null()) ||
        !(bundle->d.sign->crl = sk_X509_CRL_new_null())) {
        k4proto::log::error("p7b::load {}", osslwrap::lastError());
        return false;
    }
    // Data, but none: the certificates are all there is.
    bundle->d.sign->contents->type = OBJ_nid2obj(NID_pkcs7_data);

    for (const auto& certificate : certificates) {
        osslwrap::Certificate copy(osslwrap::getX509(certificate->getDer()));
        // The stack takes the pointer without a reference of its own, so `copy` lets go only after
        // a successful push and still frees the certificate on failure. If the third one fails,
        // the stack holds two and the log says [3].
        if (!copy || !sk_X509_push(bundle->d.sign->cert, copy.get())) {
            // It has no serial number to be named by, so its place in the list must do.
            k4proto::log::error("p7b::load failed to load a cert [{}]",
                                sk_X509_num(bundle->d.sign->cert) + 1);
            return false;
        }
        copy.release();
    }

    unsigned char* encoded = nullptr;
    // Given a null pointer, i2d_PKCS7 allocates the buffer itself and leaves `encoded` at its
    // start, hence the OPENSSL_free after the copy.
    const int length = i2d_PKCS7(bundle.get(), &encoded);
    if (length < 0) {
        k4proto::log::error("p7b::load failed to get binary chain data");
        return false;
    }
    der_.assign(encoded, encoded + length);
    OPENSSL_free(encoded);
    certs_ = certificates;
    valid_ = true;
    return true;
}

}  // namespace crypto
