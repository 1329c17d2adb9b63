// Our ciphers against those of the GOST engine, with a client and a server in this process.
#include "k4proto/tls/ciphers/ciphers.h"

#include <gtest/gtest.h>
#include <openssl/engine.h>
#include <openssl/ssl.h>

#include <optional>
#include <random>
#include <thread>

#include "k4proto/keys/osslwrap.h"
#include "k4proto/tls/ciphers/comparison.h"
#include "testbed/certificates/openssl.h"

namespace {

using osslwrap::Owned;
using Context = Owned<SSL_CTX, SSL_CTX_free>;

enum class Ciphers { engines, own };

Context makeContext(const SSL_METHOD* method, Ciphers ciphers) {
    std::optional<tls::OwnCiphers> scope;
    if (ciphers == Ciphers::own) scope.emplace();
    Context context(SSL_CTX_new(method));
    SSL_CTX_set_max_proto_version(context.get(), TLS1_2_VERSION);
    SSL_CTX_set_security_level(context.get(), 1);
    return context;
}

std::vector<std::string> suitesOf(const Context& context) {
    std::vector<std::string> names;
    const auto* const all = SSL_CTX_get_ciphers(context.get());
    for (int i = 0; i < sk_SSL_CIPHER_num(all); ++i)
        names.emplace_back(SSL_CIPHER_get_name(sk_SSL_CIPHER_value(all, i)));
    return names;
}

class TlsCiphers : public testing::Test {
protected:
    static void SetUpTestSuite() { osslwrap::initOpenssl(); }
};

TEST_F(TlsCiphers, ServeWhenTheyDoWhatTheEnginesDo) {
    EXPECT_TRUE(tls::OwnCiphers::work());
    for (const auto& suite : tls::suites)
        for (const auto& ours : tls::methods())
            EXPECT_EQ(tls::agreesWithEngine(suite, ours),
                      &ours - tls::methods().data() == &suite - tls::suites.data());
}

TEST_F(TlsCiphers, AreVisibleToWhoeverMakesAContext) {
    const auto name = [] {
        const Owned<ENGINE, ENGINE_finish> engine(ENGINE_get_cipher_engine(NID_magma_ctr_acpkm));
        return std::string(
            OBJ_nid2sn(EVP_CIPHER_get_nid(ENGINE_get_cipher(engine.get(), NID_magma_ctr_acpkm))));
    };
    const std::string engines = SN_magma_ctr_acpkm;
    EXPECT_EQ(name(), engines);
    {
        const tls::OwnCiphers ciphers;
        EXPECT_NE(name(), engines);
        std::thread([&] { EXPECT_EQ(name(), engines); }).join();
    }
    EXPECT_EQ(name(), engines);
}

TEST_F(TlsCiphers, LeaveTheSuitesInTheirOrder) {
    EXPECT_EQ(suitesOf(makeContext(TLS_client_method(), Ciphers::own)),
              suitesOf(makeContext(TLS_client_method(), Ciphers::engines)));
}

TEST_F(TlsCiphers, RefuseTheEnginesMacs) {
    const std::array<unsigned char, 32> secret{};
    const Owned<EVP_PKEY, EVP_PKEY_free> key(
        EVP_PKEY_new_mac_key(tls::macKeyType(), nullptr, secret.data(), secret.size()));
    const Owned<EVP_MD_CTX, EVP_MD_CTX_free> mac(EVP_MD_CTX_new());
    EXPECT_LE(EVP_DigestSignInit(mac.get(), nullptr, EVP_get_digestbynid(NID_magma_mac), nullptr,
                                 key.get()),
              0);
    ERR_clear_error();
}

/// A connection.
class Link {
public:
    Link(const std::string& suite, Ciphers ofClient, Ciphers ofServer)
        : near_(makeContext(TLS_client_method(), ofClient)),
          far_(makeContext(TLS_server_method(), ofServer)) {
        const auto files = testbed::certificates("2012-256");
        SSL_CTX_set_cipher_list(near_.get(), suite.c_str());
        SSL_CTX_use_certificate_chain_file(far_.get(), (files / "server.pem").c_str());
        SSL_CTX_use_PrivateKey_file(far_.get(), (files / "server.key").c_str(), SSL_FILETYPE_PEM);
        client.reset(SSL_new(near_.get()));
        server.reset(SSL_new(far_.get()));
        BIO *up = BIO_new(BIO_s_mem()), *down = BIO_new(BIO_s_mem());
        for (BIO* const direction : {up, down}) {
            BIO_set_mem_eof_return(direction, -1);
            BIO_up_ref(direction);
        }
        SSL_set_bio(client.get(), down, up);
        SSL_set_bio(server.get(), up, down);
        SSL_set_connect_state(client.get());
        SSL_set_accept_state(server.get());
        for (int i = 0; i < 5; ++i)
            for (SSL* const end : {client.get(), server.get()}) SSL_do_handshake(end);
    }

    Owned<SSL, SSL_free> client, server;

private:
    const Context near_, far_;
};

/// Sends a record of so many bytes. Answers whether they arrive as they are.
bool passes(SSL* from, SSL* to, std::size_t length) {
    static std::mt19937 random(1);
    std::string sent(length, '\0'), got = sent;
    for (char& byte : sent) byte = static_cast<char>(random());
    return SSL_write(from, sent.data(), static_cast<int>(length)) == static_cast<int>(length) &&
           SSL_read(to, got.data(), static_cast<int>(length)) == static_cast<int>(length) &&
           got == sent;
}

TEST_F(TlsCiphers, UnderstandTheEnginesInBothDirections) {
    for (const std::string suite :
         {"LEGACY-GOST2012-GOST8912-GOST8912", "IANA-GOST2012-GOST8912-GOST8912",
          "GOST2012-MAGMA-MAGMAOMAC", "GOST2012-KUZNYECHIK-KUZNYECHIKOMAC"})
        for (const auto& [ofClient, ofServer] : {std::pair{Ciphers::own, Ciphers::engines},
                                                 {Ciphers::engines, Ciphers::own},
                                                 {Ciphers::own, Ciphers::own}}) {
            SCOPED_TRACE(suite + (ofClient == ofServer ? " alone" : ""));
            const Link link(suite, ofClient, ofServer);
            SSL *const client = link.client.get(), *const server = link.server.get();
            ASSERT_TRUE(SSL_is_init_finished(client)) << osslwrap::lastError();
            ASSERT_EQ(SSL_get_cipher_name(client), suite);
            bool passed = true;
            // Up to the largest record, and to where numbers lead to other keys.
            for (std::size_t length = 1; length <= 16384; length += 1 + length / 8)
                passed &= passes(client, server, length) && passes(server, client, length);
            for (int i = 0; i < 4100; ++i) passed &= passes(server, client, 1 + i % 40);
            EXPECT_TRUE(passed);

            // A changed byte is refused.
            char text[100] = "hello", *record;
            SSL_write(server, text, sizeof text);
            BIO_get_mem_data(SSL_get_rbio(client), &record);
            record[20] ^= 1;
            EXPECT_LT(SSL_read(client, text, sizeof text), 0);
            EXPECT_EQ(ERR_GET_REASON(ERR_peek_last_error()),
                      SSL_R_DECRYPTION_FAILED_OR_BAD_RECORD_MAC);
            ERR_clear_error();
        }
}

}  // namespace
