#include "core/certs/encoding.h"

#include <openssl/pem.h>

#include "k4proto/keys/openssl.h"

namespace kvr {
namespace {

Certificates readOne(const std::vector<char>& bytes) {
    const auto single = std::make_shared<crypto::x509Cert>();
    if (single->load(bytes)) return {single};
    crypto::p7b bundle;
    return bundle.load(bytes) ? bundle.getCerts() : Certificates();
}

}  // namespace

Certificates readCertificates(const std::vector<char>& bytes) {
    const std::string_view text(bytes.data(), bytes.size());
    // What begins as DER may hold any text, also one that looks like another certificate.
    const bool isDer = text.size() > 1 && text[0] == 0x30 && (text[1] & 0x80);
    const std::size_t begin = text.find("-----BEGIN ");
    if (isDer || begin == text.npos) return readOne(bytes);

    Certificates all;
    // With other text in that line, OpenSSL would pass over the first one, which others then read.
    const osslwrap::Bio source(
        BIO_new_mem_buf(text.data() + begin, static_cast<int>(text.size() - begin)));
    char *name, *header;
    unsigned char* data;
    long size;
    ERR_set_mark();
    while (PEM_read_bio(source.get(), &name, &header, &data, &size) == 1) {
        all.splice(all.end(), readOne({data, data + size}));
        OPENSSL_free(name);
        OPENSSL_free(header);
        OPENSSL_clear_free(data, static_cast<std::size_t>(size));  // may be a key
    }
    ERR_pop_to_mark();
    return all.empty() ? readOne(bytes) : all;
}

std::vector<char> authoritiesIn(const std::vector<char>& bytes) {
    Certificates authorities = readCertificates(bytes);
    std::erase_if(authorities, [](const auto& each) { return !each->isCA(); });
    if (authorities.empty()) return {};
    if (authorities.size() == 1) return authorities.front()->getDer();
    crypto::p7b bundle;
    bundle.load(authorities);
    return bundle.getBinary();
}

}  // namespace kvr
