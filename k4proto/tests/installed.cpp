#include <openssl/ssl.h>

using Context = osslwrap::Owned<SSL_CTX, SSL_CTX_free>;

// Loading the library is all it takes: once its generator has a seed, OpenSSL draws from it.
int main() {
    const Context early(SSL_CTX_new(TLS_client_method()));
    K4SecContainer seed, next;
    seed.init(40);
    const bool seeded = crypto::getConnectionRandom()->setCustomSeed(seed, next);
    const Context context(SSL_CTX_new(TLS_client_method()));

    crypto::pcks10Info info;
    info.commonName = "user";
    info.setNextSeed(next);
    std::vector<char> request, container, text;
    const bool requested =
        crypto::generatePKCS10(info, request, container, text, true) == crypto::generated;
    return !(early && seeded && context && requested &&
             crypto::getCurrenContainerFactory()->create(container));
}
