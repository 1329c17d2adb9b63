// Our ciphers against those of the GOST engine, with a client and a server in this process.
#include "k4proto/tls/ciphers/ciphers.h"

#include <gtest/gtest.h>
#include <openssl/engine.h>
#include <openssl/ssl.h>

#include <ctime>
#include <optional>
#include <random>
#include <thread>

#include "k4proto/keys/osslwrap.h"
#include "k4proto/tls/ciphers/comparison.h"
#include "k4proto/tls/incoming.h"
#include "testbed/certificates/openssl.h"
#include "testbed/secrets.h"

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

using Records = std::vector<std::string>;

tls::Bytes bytesOf(const std::string& text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

/// What becomes of these contents when they are sent together: one record each.
Records protect(SSL* from, const Records& contents) {
    std::vector<tls::Bytes> all;
    std::ranges::transform(contents, std::back_inserter(all), bytesOf);
    const tls::Ahead ahead(tls::Ahead::plain, all);
    Records records;
    for (const auto& content : contents) {
        EXPECT_GT(SSL_write(from, content.data(), static_cast<int>(content.size())), 0);
        std::string& record = records.emplace_back(BIO_ctrl_pending(SSL_get_wbio(from)), '\0');
        BIO_read(SSL_get_wbio(from), record.data(), static_cast<int>(record.size()));
    }
    return records;
}

/// What TLS hands on of bytes that arrive in pieces of this length.
Records open(SSL* to, const std::string& bytes, std::size_t piece) {
    tls::Incoming incoming;
    Records contents;
    for (std::string_view rest = bytes; !rest.empty();) {
        const auto room = incoming.room();
        const std::size_t length = std::min({piece, rest.size(), room.size()});
        EXPECT_GT(length, 0) << "a socket would wait for nothing";
        std::copy_n(rest.begin(), length, room.begin());
        rest.remove_prefix(length);
        incoming.give(length, SSL_get_rbio(to), [&] {
            std::string content(16384, '\0');
            for (int got; (got = SSL_read(to, content.data(), 16384)) > 0;)
                contents.push_back(content.substr(0, got));
        });
    }
    return contents;
}

const std::string together[] = {"GOST2012-MAGMA-MAGMAOMAC", "GOST2012-KUZNYECHIK-KUZNYECHIKOMAC"};

TEST_F(TlsCiphers, MakeMacsOfSeveralRecordsTogether) {
    std::mt19937 random(1);
    for (const auto& suite : together)
        for (const auto& [ofClient, ofServer] :
             {std::pair{Ciphers::own, Ciphers::engines}, {Ciphers::engines, Ciphers::own}}) {
            SCOPED_TRACE(suite);
            const Link link(suite, ofClient, ofServer);
            // Keys change on the way, also in the middle of a group.
            for (std::size_t sent = 0; sent < 4200;) {
                Records contents(1 + random() % 20);
                const std::size_t longest = sent < 4000 ? 30 : 16384;
                for (auto& content : contents)
                    content.assign(1 + random() % longest, static_cast<char>(random()));
                sent += contents.size();
                std::string bytes;
                for (const auto& record : protect(link.client.get(), contents)) bytes += record;
                ASSERT_EQ(open(link.server.get(), bytes, 1 + random() % 300'000), contents) << sent;
            }
        }
}

TEST_F(TlsCiphers, HandOnNothingWithAWrongMac) {
    const struct {
        const char* name;
        void (*change)(Records& records);
        std::size_t arrive;
    } cases[] = {
        {"nothing", [](Records&) {}, 6},
        {"a byte", [](Records& records) { records[3][10] ^= 1; }, 3},
        {"the last byte of a MAC", [](Records& records) { records[5].back() ^= 1; }, 5},
        {"another type", [](Records& records) { records[2][0] = 22; }, 2},
        {"repeated", [](Records& records) { records[3] = records[2]; }, 3},
        {"exchanged", [](Records& records) { swap(records[1], records[2]); }, 1},
        {"left out", [](Records& records) { records.erase(records.begin()); }, 0},
        {"no room for a MAC", [](Records& records) { records[4] = {23, 3, 3, 0, 2, 1, 1}; }, 4},
    };
    for (const auto& suite : together)
        for (const auto& [name, change, arrive] : cases) {
            SCOPED_TRACE(suite + ": " + name);
            const Link link(suite, Ciphers::own, Ciphers::own);
            const Records contents{"one", "two", "three", "four", "five", "six"};
            Records records = protect(link.server.get(), contents);
            change(records);
            std::string bytes;
            for (const auto& record : records) bytes += record;
            EXPECT_EQ(open(link.client.get(), bytes, bytes.size()),
                      Records(contents.begin(), contents.begin() + arrive));
            ERR_clear_error();
        }
}

/// The server's last words under the old keys, its first ones under the new, and data.
TEST_F(TlsCiphers, OpenWhatComesTogetherWithNewKeys) {
    for (const auto& suite : together) {
        SCOPED_TRACE(suite);
        const Link link(suite, Ciphers::own, Ciphers::own);
        SSL *const client = link.client.get(), *const server = link.server.get();
        SSL_set_options(server, SSL_OP_NO_SESSION_RESUMPTION_ON_RENEGOTIATION);
        SSL_renegotiate(server);
        SSL_do_handshake(server);
        char nothing;
        for (int i = 0; i < 2; ++i)
            for (SSL* const end : {client, server}) EXPECT_LT(SSL_read(end, &nothing, 1), 0);
        ASSERT_EQ(SSL_total_renegotiations(server), 1);

        std::string bytes(BIO_ctrl_pending(SSL_get_wbio(server)), '\0');
        ASSERT_GT(BIO_read(SSL_get_wbio(server), bytes.data(), static_cast<int>(bytes.size())), 0);
        const Records contents{"one", "two", "three"};
        for (const auto& record : protect(server, contents)) bytes += record;
        EXPECT_EQ(open(client, bytes, bytes.size()), contents) << osslwrap::lastError();
    }
}

TEST_F(TlsCiphers, LeaveNothingOfWhatTheyOpenInMemory) {
    const std::string_view secret = "what somebody reads";
    for (const auto& suite : together) {
        SCOPED_TRACE(suite);
        const Link link(suite, Ciphers::own, Ciphers::own);
        std::string bytes;
        for (const auto& record : protect(link.server.get(), Records(3, std::string(secret))))
            bytes += record;
        const auto receive = [&] {
            tls::Incoming incoming;
            std::ranges::copy(bytes, incoming.room().begin());
            incoming.give(bytes.size(), SSL_get_rbio(link.client.get()), [&] {
                char content[100];
                EXPECT_EQ(SSL_read(link.client.get(), content, sizeof content), secret.size());
                // Here the connection ends.
            });
        };
        EXPECT_EQ(testbed::copiesLeft({&secret, 1}, receive), 0);
    }
}

tls::Key keyOf(std::uint8_t first) {
    return tls::Key(std::array<std::uint8_t, 32>{first});
}

TEST_F(TlsCiphers, UseWhatTheyOpenedForNothingButTheSameRecord) {
    int decrypted = 0;
    const auto decrypt = [&](std::uint64_t, tls::Bytes record, std::uint8_t* to) {
        ++decrypted;
        std::ranges::copy(record, to);
        return true;
    };
    // Whether the second record is known, once the first has been asked for.
    const auto isKnown = [&](std::uint8_t key, std::uint64_t number, char letter) {
        const std::string first = "record", second = letter + first.substr(1);
        tls::Ahead ahead(tls::Ahead::sealed, {bytesOf(first), bytesOf(first)});
        EXPECT_FALSE(ahead.open({2, keyOf(1), decrypt}, 7, bytesOf(first)).empty());
        return !ahead.open({2, keyOf(key), decrypt}, number, bytesOf(second)).empty();
    };
    EXPECT_TRUE(isKnown(1, 8, 'r'));
    EXPECT_EQ(decrypted, 2);
    EXPECT_FALSE(isKnown(2, 8, 'r'));
    EXPECT_FALSE(isKnown(1, 9, 'r'));
    EXPECT_FALSE(isKnown(1, 8, 'x'));
}

TEST_F(TlsCiphers, UseAMacForNothingButWhatItWasMadeFrom) {
    const auto header = [](std::uint8_t number) {
        return tls::Ahead::Header{0, 0, 0, 0, 0, 0, 0, number, 23, 3, 3, 0, 6};
    };
    // Whether the MAC of the second record is known, once that of the first has been asked for.
    const auto isKnown = [&](std::uint8_t key, std::uint8_t number, char letter) {
        std::string first = "record", second = first;
        tls::Ahead ahead(tls::Ahead::plain, {bytesOf(first), bytesOf(second)});
        EXPECT_TRUE(ahead.macOf({8, keyOf(1), 9}, header(7), bytesOf(first)));
        second[0] = letter;
        return ahead.macOf({8, keyOf(key), 9}, header(number), bytesOf(second)).has_value();
    };
    EXPECT_TRUE(isKnown(1, 8, 'r'));
    EXPECT_FALSE(isKnown(2, 8, 'r'));
    EXPECT_FALSE(isKnown(1, 9, 'r'));
    EXPECT_FALSE(isKnown(1, 8, 'x'));
}

TEST_F(TlsCiphers, WasteLittleTimeWhenNoRecordIsLikeTheOneBefore) {
    const std::string content = "a";
    tls::Ahead ahead(tls::Ahead::plain, std::vector(20'000, bytesOf(content)));
    const std::clock_t start = std::clock();
    for (int i = 0; i < 20'000; ++i) {
        const auto low = static_cast<std::uint8_t>(i), high = static_cast<std::uint8_t>(i >> 8),
                   type = static_cast<std::uint8_t>(22 + i % 2);
        ahead.macOf({8, {}, 4096}, {0, 0, 0, 0, 0, 0, high, low, type, 3, 3, 0, 1},
                    bytesOf(content));
    }
    EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC / 2);
}

}  // namespace
