// Keys of the testbed's certificates, and certificates as the older gateways have them.
#pragma once

#include <openssl/ec.h>
#include <openssl/pem.h>

#include <stdexcept>

#include "k4proto/keys/osslwrap.h"
#include "testbed/certificates/openssl.h"
#include "testbed/der.h"

namespace gostkeys {

// Converts the testbed's bytes to the vector of char that the certificate functions take.
inline std::vector<char> read(const std::filesystem::path& file) {
    const auto bytes = testbed::read(file);
    return {bytes.begin(), bytes.end()};
}

/// A key file in OpenSSL's form.
inline osslwrap::Key openKey(const std::filesystem::path& file) {
    osslwrap::ensureOpenssl();
    const osslwrap::Bio in(BIO_new_file(file.c_str(), "r"));
    // With neither callback nor password given, OpenSSL would ask the terminal about an encrypted
    // file, so key files must be unencrypted.
    osslwrap::Key key(PEM_read_bio_PrivateKey(in.get(), nullptr, nullptr, nullptr));
    if (!key) throw std::runtime_error("no key in " + file.string());
    return key;
}

/// The number alone, as this library keeps it.
inline K4SecContainer number(const osslwrap::Key& key, int length = 32) {
    K4SecContainer out;
    out.init(static_cast<std::size_t>(length));
    // Nothing checks the type behind this pointer, so the key must be one that OpenSSL holds as an
    // EC_KEY.
    const auto point = static_cast<const EC_KEY*>(EVP_PKEY_get0(key.get()));
    // Writes the lowest byte first and fills up with zeros: the number 1 becomes a byte 1 and then
    // 31 zeros. The length must be large enough for the number.
    BN_bn2lebinpad(EC_KEY_get0_private_key(point), out.data(), length);
    return out;
}

/// A certificate of version 1 with the old identifiers for a key of the set 2012-256.
inline std::vector<char> oldCertificate(const osslwrap::Key& subjectKey, const std::string& subject,
                                        const osslwrap::Key& issuerKey, const std::string& issuer) {
    using namespace der;
    unsigned char* known = nullptr;
    const int length = i2d_PUBKEY(subjectKey.get(), &known);
    // The encoded key ends in an octet string of two header bytes and the 64 bytes of the point,
    // hence 66. The bytes are copied before OpenSSL's buffer is freed.
    const Bytes point(known + length - 66, known + length);
    OPENSSL_free(known);

    const Bytes signature = sequence(vectors::bytes("06092a8503020103010201"));
    const Bytes key = sequence(sequence(vectors::bytes("06082a85030201030102"),
                                        sequence(vectors::bytes("06072a850302022301"))),
                               element(3, Bytes{0}, point));
    const auto date = [](const char* text) { return element(0x17, std::string(text)); };
    // The optional version field is left out, which makes this version 1. The dates run from 2020
    // to 2049, the last year that a two-digit date can express.
    const Bytes body =
        sequence(Bytes{2, 1, 7}, signature, name(issuer),
                 sequence(date("200101000000Z"), date("491231000000Z")), name(subject), key);

    const osslwrap::Owned<EVP_MD_CTX, EVP_MD_CTX_free> context(EVP_MD_CTX_new());
    Bytes signed_(64);
    // Tells OpenSSL how much room there is; the call then replaces it by the length written.
    std::size_t size = signed_.size();
    if (EVP_DigestSignInit(context.get(), nullptr, EVP_get_digestbyname("md_gost12_256"), nullptr,
                           issuerKey.get()) != 1 ||
        EVP_DigestSign(context.get(), signed_.data(), &size, body.data(), body.size()) != 1)
        throw std::runtime_error(osslwrap::lastError());
    // The signature covers exactly the bytes of body, so body has to go in unchanged, followed by
    // the same algorithm identifier that it contains.
    const Bytes whole = sequence(body, signature, element(3, Bytes{0}, signed_));
    return {whole.begin(), whole.end()};
}

}  // namespace gostkeys
