/*
 * Builds the SSL_CTX of a TLS 1.2 server that works with GOST keys. makeContext first makes the
 * engine the default, then creates the context, loads certificate and key, and last of all swaps
 * in the forged pair when that is asked for. Steps that go through check() end in a tlsError that
 * carries OpenSSL's reason. The macro stands before the includes because OpenSSL's headers read
 * it.
 */
#define OPENSSL_SUPPRESS_DEPRECATED  // engines

#include "testbed/k4gateway/tls.h"

#include <openssl/engine.h>
#include <openssl/err.h>

#include <optional>

#include "k4proto/tls/ciphers/ciphers.h"

namespace k4gateway {
namespace {

void check(bool success, const std::string& what) {
    if (!success) throw tlsError(what);
}

/// GOST suites exist only in contexts that are made after the engine has become the default.
void loadGost() {
    // This has to precede other calls that initialize OpenSSL: initialization happens once, and a
    // configuration already loaded would stay.
    OPENSSL_init_ssl(OPENSSL_INIT_NO_LOAD_CONFIG, nullptr);
    const std::unique_ptr<ENGINE, Free<ENGINE_free>> gost(ENGINE_by_id("gost"));
    check(gost && ENGINE_set_default(gost.get(), ENGINE_METHOD_ALL), "GOST engine");
}

/// Puts a certificate in place of the true one that names the same issuer, but has a new key and is
/// signed by it.
void forge(SSL_CTX* context) {
    // The present key serves as the template, so the new one gets its algorithm and parameters.
    const std::unique_ptr<EVP_PKEY_CTX, Free<EVP_PKEY_CTX_free>> generator(
        EVP_PKEY_CTX_new(SSL_CTX_get0_privatekey(context), nullptr));
    EVP_PKEY* generated = nullptr;
    check(EVP_PKEY_keygen_init(generator.get()) > 0 &&
              EVP_PKEY_keygen(generator.get(), &generated) > 0,
          "key of the forged certificate");
    const std::unique_ptr<EVP_PKEY, Free<EVP_PKEY_free>> key(generated);
    const std::unique_ptr<X509, Free<X509_free>> copy(X509_dup(SSL_CTX_get0_certificate(context)));
    int digest = 0;
    // The certificate goes in before the key. OpenSSL then drops the old key, which no longer
    // fits, whereas a new key beside the old certificate would be refused.
    check(EVP_PKEY_get_default_digest_nid(key.get(), &digest) > 0 &&
              X509_set_pubkey(copy.get(), key.get()) &&
              X509_sign(copy.get(), key.get(), EVP_get_digestbynid(digest)) &&
              SSL_CTX_use_certificate(context, copy.get()) &&
              SSL_CTX_use_PrivateKey(context, key.get()),
          "forged certificate");
}

}  // namespace

std::runtime_error tlsError(const std::string& what) {
    // Takes the oldest error of this thread's queue, then empties the queue so that leftovers do
    // not turn up in a later message. If the queue is empty, `what` stands alone.
    const char* reason = ERR_reason_error_string(ERR_get_error());
    ERR_clear_error();
    return std::runtime_error(what + (reason ? std::string(": ") + reason : ""));
}

Context makeContext(const Options& options) {
    loadGost();
    std::optional<tls::OwnCiphers> ciphers;
    if (options.ownCiphers) {
        check(tls::OwnCiphers::work(), "own ciphers");
        ciphers.emplace();
    }
    Context context(SSL_CTX_new(TLS_server_method()));
    check(context != nullptr, "TLS");
    SSL_CTX* const c = context.get();
    SSL_CTX_set_min_proto_version(c, TLS1_2_VERSION);
    SSL_CTX_set_max_proto_version(c, TLS1_2_VERSION);
    SSL_CTX_set_security_level(c, 1);  // the usual one refuses GOST R 34.10-2001
    SSL_CTX_set_options(c, SSL_OP_NO_RENEGOTIATION | SSL_OP_NO_TICKET);
    SSL_CTX_set_session_cache_mode(c, SSL_SESS_CACHE_OFF);
    // SSL_write may report fewer bytes than it was given, and a repeated write may come from
    // another address as long as the content is the same.
    SSL_CTX_set_mode(c, SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
    check(SSL_CTX_use_certificate_chain_file(c, options.certificate.c_str()), options.certificate);
    check(SSL_CTX_use_PrivateKey_file(c, options.key.c_str(), SSL_FILETYPE_PEM), options.key);
    if (!options.suite.empty())
        check(SSL_CTX_set_cipher_list(c, options.suite.c_str()), options.suite);
    if (!options.clients.empty()) {
        check(SSL_CTX_load_verify_file(c, options.clients.c_str()), options.clients);
        // The file is read twice: above for the issuers to verify against, here for the names sent
        // to the client. The context takes over the list.
        SSL_CTX_set_client_CA_list(c, SSL_load_client_CA_file(options.clients.c_str()));
        SSL_CTX_set_verify(c, SSL_VERIFY_PEER, nullptr);
    }
    if (options.forged) forge(c);
    return context;
}

}  // namespace k4gateway
