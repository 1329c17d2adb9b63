#include "k4proto/connection/tls_context.h"

#include <stdexcept>
#include <string_view>
#include <vector>

#include "k4proto/connection/error_category.h"
#include "k4proto/keys/osslwrap.h"
#include "k4proto/log.h"
#include "k4proto/tls/ciphers/ciphers.h"

namespace k4proto::connection {
namespace {

namespace ssl = boost::asio::ssl;

void useClientKey(ssl::context& context, const crypto::credProvider& provider) {
    const auto& certificate = provider.userCert->getDer();
    const osslwrap::Key key(osslwrap::makeOpenSSLKey(provider.privKey, certificate));
    if (!key) {
        log::error("websocketConnectror, EVP_PKEY is  null");
        throw boost::system::system_error(category.code(Errors::InternalFatalError));
    }
    context.use_certificate(boost::asio::buffer(certificate), ssl::context::asn1);
    if (SSL_CTX_use_PrivateKey(context.native_handle(), key.get()) != 1)
        throw std::runtime_error(osslwrap::lastError());
}

/// Whether clients say hello with signatures of GOST.
bool offersGost(SSL_CTX* context) {
    const osslwrap::Owned<SSL, SSL_free> client(SSL_new(context));
    BIO* const sent = BIO_new(BIO_s_mem());
    SSL_set_bio(client.get(), BIO_new(BIO_s_mem()), sent);
    SSL_connect(client.get());
    char* hello;
    const auto length = static_cast<std::size_t>(BIO_get_mem_data(sent, &hello));
    return std::string_view(hello, length).find("\x08\x40\x08\x41") != std::string_view::npos;
}

/// The machine's configuration may leave them out, and strict gateways then refuse the client.
void offerGost(SSL_CTX* context) {
    // OpenSSL's own list also has the numbers that GOST had before, which no other list can.
    if (offersGost(context)) return;
    std::vector<int> signatures{NID_id_GostR3411_2012_256, NID_id_GostR3410_2012_256,
                                NID_id_GostR3411_2012_512, NID_id_GostR3410_2012_512,
                                NID_id_GostR3411_94,       NID_id_GostR3410_2001};
    for (const int key : {EVP_PKEY_EC, EVP_PKEY_RSA_PSS, EVP_PKEY_RSA})
        for (const int hash : {NID_sha256, NID_sha384, NID_sha512})
            signatures.insert(signatures.end(), {hash, key});
    if (!SSL_CTX_set1_sigalgs(context, signatures.data(), signatures.size()))
        throw std::runtime_error(osslwrap::lastError());
}

/// Lets users sign with the same hash that gateways may have.
void allowOldHash(SSL_CTX* context) {
    static const auto usual = SSL_CTX_get_security_callback(context);
    SSL_CTX_set_security_callback(context, [](const SSL* ssl, const SSL_CTX* of, int operation,
                                              int bits, int nid, void* other, void* more) {
        return operation == SSL_SECOP_CA_MD && nid == NID_id_GostR3411_94
                   ? 1
                   : usual(ssl, of, operation, bits, nid, other, more);
    });
}

}  // namespace

bool isOldHash(X509_STORE_CTX* context) {
    int hash;
    return X509_STORE_CTX_get_error(context) == X509_V_ERR_CA_MD_TOO_WEAK &&
           X509_get_signature_info(X509_STORE_CTX_get_current_cert(context), &hash, nullptr,
                                   nullptr, nullptr) &&
           hash == NID_id_GostR3411_94;
}

ssl::context makeTlsContext(const crypto::credProvider& provider) {
    osslwrap::ensureOpenssl();  // contexts made before know no GOST
    const bool old = provider.userCert && osslwrap::useTlsV_1_0(provider.userCert->getDer());
    if (!tls::OwnCiphers::work())
        log::warning("Our ciphers do not agree with those of the GOST engine, which serve instead");
    const tls::OwnCiphers ciphers;
    ssl::context context(old ? ssl::context::tlsv1_client : ssl::context::tlsv12_client);
    log::info("{}", old ? "websocketConnectror initTlsContext : tlsv1_client"
                        : "websocketConnectror initTlsContext : tlsv12_client");
    offerGost(context.native_handle());
    allowOldHash(context.native_handle());
    if (provider.userCert) useClientKey(context, provider);
    for (const auto& certificate : provider.caBundle->getCerts())
        context.add_certificate_authority(boost::asio::buffer(certificate->getPem()));
    return context;
}

}  // namespace k4proto::connection
