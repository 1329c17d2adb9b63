/*
 * Checks how credentials are validated, unlocked and kept up to date, from single certificates to
 * whole TLS connections. The first tests call the validation functions on prepared files, the next
 * ones let a provider extract its credentials and watch the callbacks that store a new seed or
 * container. The last tests build an OpenSSL client from the provider's fields and connect it to
 * an openssl process or to a server in the same process. A provider's extract has to succeed
 * before its fields are used for a connection.
 */
#include "k4proto/tls/cred_provider.h"

#include <gmock/gmock.h>
#include <openssl/rand.h>
#include <openssl/ssl.h>

#include <atomic>
#include <thread>

#include "k4proto/keys/pkey_container.h"
#include "k4proto/keys/rand_adapter.h"
#include "k4proto/tests/gostkeys.h"

namespace {

using namespace crypto;
using enum cryptoError;
using gostkeys::read;
using Bytes = std::vector<char>;
using Context = osslwrap::Owned<SSL_CTX, SSL_CTX_free>;
using Stream = osslwrap::Owned<SSL, SSL_free>;

// Forty characters, which is exactly what the masked container for a seed holds in seal().
const K4SecContainer seed(std::string_view("0123456789012345678901234567890123456789"));
// Not ASCII, so the password has more bytes than letters.
const K4SecContainer password(std::string_view("пароль"));
const std::filesystem::path& folder() {
    // A local static puts the call off until a test first needs the folder, instead of running it
    // while globals are still being initialised.
    static const auto path = testbed::certificates("2012-256");
    return path;
}

// Packs the bare number of a key and the common seed into an encrypted container, which is the
// form that createTwoSide and checkPkeyPasswordNoMac take. The password is the common one, so
// bundle() can open what this returns.
Bytes seal(const osslwrap::Key& key) {
    K4MaskedSecContainer<32> number;
    number.assign(gostkeys::number(key));
    K4MaskedSecContainer<40> masked;
    masked.assign(seed);
    const auto container = createPcks15Container();
    K4SecContainer salt;
    salt.init(24);
    EXPECT_TRUE(container->generate(number, masked, password, salt, 0));
    return container->getBinary();
}

// Packs DER certificates into a bundle in the given order. An empty list still gives a bundle that
// can be parsed, which sets the "empty" rows apart from the rows where the bytes are no bundle at
// all.
Bytes bundleOf(const std::vector<Bytes>& certificates) {
    std::list<std::shared_ptr<x509Cert>> list;
    for (const auto& certificate : certificates) {
        list.push_back(std::make_shared<x509Cert>());
        EXPECT_TRUE(list.back()->load(certificate));
    }
    p7b bundle;
    EXPECT_TRUE(bundle.load(list));
    return bundle.getBinary();
}

Bytes notYetActive() {
    // Tag 0x17 is UTCTime with a two-digit year. Years below 50 belong to this century, so 48
    // means 2048 and the certificate counts as not yet active until then.
    const auto der =
        der::certificate({.notBefore = der::element(0x17, std::string("480101000000Z"))});
    return {der.begin(), der.end()};
}

// Each call makes a new object, because tests overwrite its seed or password and must not affect
// one another.
std::shared_ptr<k4proto::CryptoBundle_t> bundle() {
    return std::make_shared<k4proto::CryptoBundle_t>(password, Bytes{}, seed);
}

TEST(Validation, TellsWhatIsWrongWithABundle) {
    const Bytes root = read(folder() / "root.cer"),
                intermediate = read(folder() / "intermediate.cer");
    const Bytes none, revocations = read(folder() / "intermediate.crl");
    // Where a row is about unreadable input, it hands over a file of the wrong kind: a plain
    // certificate in place of the bundle or of the CRL. Both give InvalidData, while a readable
    // bundle without certificates gives NoRootCert.
    const struct {
        const char* name;
        Bytes bundle, crl;
        cryptoError expected;
    } cases[] = {
        {"root alone", read(folder() / "root.p7b"), none, NoError},
        {"no bundle", root, none, InvalidData},
        {"empty", bundleOf({}), none, NoRootCert},
        {"nothing self-signed, nor active", bundleOf({notYetActive()}), none, InvalidData},
        {"not active", bundleOf({root, notYetActive()}), none, CaCertificateNotActive},
        {"expired", read(folder() / "expired.p7b"), none, CaCertificateTimeExpired},
        {"revoked", read(folder() / "revoked.p7b"), revocations, RootCertificateRevoke},
        {"not revoked", read(folder() / "server.p7b"), revocations, NoError},
        {"no CRL", read(folder() / "root.p7b"), root, InvalidData},
    };
    // The last argument demands a CRL. It follows from the row: a row with revocations turns the
    // check on, a row with none leaves it off.
    for (const auto& [name, bundle, crl, expected] : cases)
        EXPECT_EQ(validateCustomP7B(bundle, crl, !crl.empty()), expected) << name;
}

TEST(Validation, TellsWhatIsWrongWithACertificate) {
    const Bytes root = read(folder() / "root.p7b"), issuer = read(folder() / "intermediate.p7b");
    const Bytes none, revocations = read(folder() / "intermediate.crl");
    // The two rows with revoked.cer differ in the CRL alone: with it the answer is
    // UserCertificateRevoke, without it NoError. Likewise user.cer passes with root.p7b but finds
    // no issuer in intermediate.p7b, whose first certificate is not the one that signed it.
    const struct {
        const char* name;
        Bytes certificate, bundle, crl;
        cryptoError expected;
    } cases[] = {
        {"good", read(folder() / "user.cer"), root, none, NoError},
        {"no certificate", root, root, none, InvalidData},
        {"no bundle", read(folder() / "user.cer"), none, none, NoRootCert},
        {"no CRL", read(folder() / "user.cer"), root, root, InvalidData},
        {"not active", notYetActive(), root, none, UserCertificateNotActive},
        {"expired", read(folder() / "expired.cer"), issuer, none, UserCertificateTimeExpired},
        {"empty bundle", read(folder() / "user.cer"), bundleOf({}), none, NoRootCert},
        {"issuer comes second", read(folder() / "user.cer"), issuer, none, NoRootCert},
        {"revoked", read(folder() / "revoked.cer"), issuer, revocations, UserCertificateRevoke},
        {"revocation ignored", read(folder() / "revoked.cer"), issuer, none, NoError},
    };
    for (const auto& [name, certificate, bundle, crl, expected] : cases)
        EXPECT_EQ(validateCustomX509(certificate, bundle, crl, !crl.empty()), expected) << name;
}

TEST(Validation, ProvesAPasswordByTheCertificatesKey) {
    const auto container = seal(gostkeys::openKey(folder() / "user.key"));
    const Bytes user = read(folder() / "user.cer"), other = read(folder() / "root.cer");
    const Bytes right(password.begin(), password.end()), wrong{'x'};
    EXPECT_EQ(checkPkeyPasswordNoMac(user, container, right), NoError);
    EXPECT_EQ(checkPkeyPasswordNoMac(user, container, wrong), WrongPassword);
    // The password is right here, yet the key does not belong to root.cer. The function judges a
    // password by whether the key fits the certificate, so it cannot tell this case from a wrong
    // password.
    EXPECT_EQ(checkPkeyPasswordNoMac(other, container, right), WrongPassword);
    // InvalidData is kept for input that cannot be parsed, first in the place of the certificate
    // and then in that of the container.
    EXPECT_EQ(checkPkeyPasswordNoMac(container, container, right), InvalidData);
    EXPECT_EQ(checkPkeyPasswordNoMac(user, user, right), InvalidData);
}

TEST(ServerOnlyCredentials, HandOverTheNextSeedBeforeAnythingElse) {
    const Bytes root = read(folder() / "root.p7b"), expired = read(folder() / "expired.p7b");
    const K4SecContainer shortSeed(std::string_view("short"));
    // The rows pin down the order of the steps. With the expired bundle a refused seed gives
    // UpdateSeedFail, and CaCertificateTimeExpired appears only once the seed was stored, so
    // storing comes before the look at the bundle. The short seed fails earlier still, before the
    // callback is reached.
    const struct {
        const char* name;
        Bytes caBundle;
        K4SecContainer seed;
        bool stores, needCrl;
        cryptoError expected;
    } cases[] = {
        {"good", root, seed, true, false, NoError},
        {"no seed", root, shortSeed, true, false, GenerateFail},
        {"not stored", expired, seed, false, false, UpdateSeedFail},
        {"no bundle", {}, seed, true, false, InvalidData},
        {"no CRL", root, seed, true, true, InvalidData},
        {"expired", expired, seed, true, false, CaCertificateTimeExpired},
    };
    for (const auto& [name, caBundle, given, stores, needCrl, expected] : cases) {
        const auto provider = credProvider::createOneSide(caBundle, {}, needCrl);
        std::vector<K4SecContainer> stored;
        // The flag is copied under a new name because it is a structured binding, which some
        // compilers do not let a lambda capture directly.
        provider->onUpdateSeed = [&, result = stores](const K4SecContainer& next) {
            stored.push_back(next);
            return result;
        };
        const auto credentials = bundle();
        credentials->seed = given;
        EXPECT_EQ(provider->extract(credentials), expected) << name;
        // One seed is handed over even when extract fails later on; GenerateFail is the one
        // outcome here without any.
        ASSERT_EQ(stored.size(), expected == GenerateFail ? 0u : 1u) << name;
        // The seed that is stored must be a new one, not the one that the credentials came with.
        // With nothing stored this holds trivially.
        EXPECT_THAT(stored, testing::Each(testing::Ne(seed))) << name;
    }
    // A provider without a callback counts as one that could not store its seed.
    EXPECT_EQ(credProvider::createOneSide(root, {}, false)->extract(bundle()), UpdateSeedFail);
}

// One thread keeps announcing seeds while this one creates and destroys providers, so that
// announcements can meet a provider on its way out. A provider that stays for the whole test
// counts what it is told, to show that none of it gets lost.
TEST(ServerOnlyCredentials, MayGoWhileAnotherThreadTellsThemOfSeeds) {
    const auto root = read(folder() / "root.p7b");
    const auto open = [&](std::shared_ptr<int> stored) {
        const auto provider = credProvider::createOneSide(root, {}, false);
        // The callback owns a share of the counter, so the counter lives as long as the callback
        // may run. The result is true for each count from 1 on.
        provider->onUpdateSeed = [stored](const K4SecContainer&) { return ++*stored > 0; };
        EXPECT_EQ(provider->extract(bundle()), NoError);
        return provider;
    };
    const auto stored = std::make_shared<int>();
    const auto staying = open(stored);
    // Starts at 1 because extract() has already stored one seed in the staying provider. After
    // that, each announcement adds one on both sides.
    int told = 1;
    std::atomic<bool> done = false;
    std::thread other([&] {
        // The loop tests its condition last, so at least one seed is announced even if the hundred
        // providers are gone before the thread gets to run.
        do {
            RANDAdapter::getInstance()->notifyRandomSeedUpdate(
                std::make_shared<K4SecContainer>(seed));
            ++told;
        } while (!done);
    });
    // The returned provider is dropped at once, so each round destroys one while the other thread
    // may be announcing. Each has its own counter and leaves that of the staying provider alone.
    for (int i = 0; i < 100; ++i) open(std::make_shared<int>());
    done = true;
    other.join();
    // Both numbers are plain integers that the other thread was writing, so they may be read only
    // after the join.
    EXPECT_EQ(*stored, told);
}

/// A user whose session stores each new container.
struct User {
    // Takes the key, the certificate and the bundle from the files of one set; ca names the
    // bundle, so "root" stands for root.p7b.
    User(const std::string& set, const std::string& name, const std::string& ca)
        : User(gostkeys::openKey(testbed::certificates(set) / (name + ".key")),
               read(testbed::certificates(set) / (name + ".cer")),
               read(testbed::certificates(set) / (ca + ".p7b"))) {}
    User(const osslwrap::Key& key, const Bytes& certificate, const Bytes& ca)
        : certificate(certificate),
          container(seal(key)),
          provider(credProvider::createTwoSide(container, certificate, ca, {}, false)) {
        // The callback keeps a pointer to this object, so a User must stay where it was built,
        // neither copied nor moved. It reads stores when it is called, which lets a test change
        // the answer later. The container is replaced even when the answer is a refusal.
        provider->onUpdateCryptoContainer = [this](const Bytes& fresh) {
            container = fresh;
            ++updates;
            return stores;
        };
    }
    cryptoError extract() { return provider->extract(bundle()); }

    /// What a session does with the provider's fields.
    Context clientContext() const {
        Context context(SSL_CTX_new(TLS_client_method()));
        // The certificate decides the version: one with the older identifiers needs TLS 1.0,
        // others get TLS 1.2. Setting the minimum and the maximum to the same value leaves nothing
        // to negotiate.
        const int version = osslwrap::useTlsV_1_0(certificate) ? TLS1_VERSION : TLS1_2_VERSION;
        SSL_CTX_set_min_proto_version(context.get(), version);
        SSL_CTX_set_max_proto_version(context.get(), version);
        SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER, nullptr);
        // The store takes its own reference to each certificate, so the temporary wrapper may
        // release its one right away.
        for (const auto& authority : provider->caBundle->getCerts())
            X509_STORE_add_cert(
                SSL_CTX_get_cert_store(context.get()),
                osslwrap::Certificate(osslwrap::getX509(authority->getDer())).get());
        const auto& der = provider->userCert->getDer();
        const osslwrap::Certificate own(osslwrap::getX509(der));
        // The provider keeps the bare number of the key, so the certificate is passed along to
        // build a complete OpenSSL key.
        const osslwrap::Key key(osslwrap::makeOpenSSLKey(provider->privKey, der));
        // The certificate goes in first, so that OpenSSL compares the key with it and the next
        // call fails if they do not belong together. The context holds references of its own, and
        // both wrappers may end with this method.
        EXPECT_EQ(SSL_CTX_use_certificate(context.get(), own.get()), 1);
        EXPECT_EQ(SSL_CTX_use_PrivateKey(context.get(), key.get()), 1) << osslwrap::lastError();
        return context;
    }

    // Order matters: members are initialised as declared, and the provider is created from the
    // container. It also goes first on destruction, while the fields that its callback writes to
    // still exist.
    Bytes certificate, container;
    bool stores = true;
    int updates = 0;
    std::shared_ptr<credProvider> provider;
};

TEST(MutualCredentials, AreRefusedWithTheReason) {
    const struct {
        const char *name, *certificate, *ca;
        cryptoError expected;
    } cases[] = {
        {"user", "user", "root", NoError},
        {"user", "root", "root", WrongPassword},  // another key
        {"expired", "expired", "intermediate", UserCertificateTimeExpired},
        {"user", "user", "intermediate", NoRootCert},
    };
    for (const auto& [name, certificate, ca, expected] : cases) {
        User user(gostkeys::openKey(folder() / (std::string(name) + ".key")),
                  read(folder() / (std::string(certificate) + ".cer")),
                  read(folder() / (std::string(ca) + ".p7b")));
        EXPECT_EQ(user.extract(), expected) << name << ' ' << certificate << ' ' << ca;
        // The container is written once on success and not at all when the credentials are
        // refused.
        EXPECT_EQ(user.updates, expected == NoError);
    }
    User user("2012-256", "user", "root");
    const auto wrong = bundle();
    wrong->password = K4SecContainer(std::string_view("x"));
    EXPECT_EQ(user.provider->extract(wrong), WrongPassword);
    // The same provider is used again after each failure, so the results also show that a failed
    // extract does not block the next one.
    user.stores = false;
    EXPECT_EQ(user.extract(), UpdateSeedFail);
    user.provider->onUpdateCryptoContainer = nullptr;
    EXPECT_EQ(user.extract(), UpdateSeedFail);
    EXPECT_EQ(credProvider::createTwoSide({}, {}, {}, {}, false)->extract(bundle()), InvalidData);
}

/// `openssl s_server` for one connection from a client of the set's root.
class Server {
public:
    explicit Server(const std::string& set) {
        // Errors join the output so that one pipe carries everything. The final exec replaces the
        // shell by timeout, which ends a server that nobody connects to after 30 seconds. Port 0
        // lets the system choose a free one, -Verify insists on a client certificate, and -www
        // answers a request with a page about the connection.
        const std::string command =
            "exec 2>&1; cd " + testbed::certificates(set).string() +
            "; OPENSSL_CONF='" TESTBED
            "/certificates/openssl.cnf' exec timeout 30 openssl s_server -accept 127.0.0.1:0 "
            "-naccept 1 -www -tls1_2 -cert server.pem -key server.key -cert_chain server.pem "
            "-CAfile root.pem -Verify 2 -verify_return_error";
        output_.reset(popen(command.c_str(), "r"));
        char line[256];
        // Reading up to the ACCEPT line also waits until the server listens, so a client may
        // connect as soon as the constructor returns.
        while (std::fgets(line, sizeof line, output_.get()))
            if (std::string_view(line).starts_with("ACCEPT ")) {
                // Skips the seven characters of "ACCEPT " and drops the line break: "ACCEPT
                // host:port\n" becomes "host:port".
                address = line + 7;
                address.pop_back();
                return;
            }
        // Reached when the output ends without that line, for example because openssl could not
        // start. The pipe is a finished member by now and is still closed.
        throw std::runtime_error("no server");
    }
    std::string address;

private:
    // pclose waits for the process to end. That wait is bounded by -naccept 1 after a connection
    // and by the timeout without one.
    std::unique_ptr<std::FILE, osslwrap::Free<pclose>> output_;
};

TEST(MutualCredentials, OpenATunnelToAGateway) {
    for (const auto set : {"2012-256", "2012-256-b"}) {
        User user(set, "user", "root");
        ASSERT_EQ(user.extract(), NoError) << set;
        // Declared before the stream, so it is destroyed after it: the connection has to be closed
        // before the server's destructor waits for the process.
        const Server server(set);
        const auto context = user.clientContext();
        const osslwrap::Bio stream(BIO_new_ssl_connect(context.get()));
        BIO_set_conn_hostname(stream.get(), server.address.c_str());
        // This BIO contains the socket as well as TLS, so the call first connects and then shakes
        // hands.
        ASSERT_EQ(BIO_do_handshake(stream.get()), 1) << set << ' ' << osslwrap::lastError();
        BIO_puts(stream.get(), "GET / HTTP/1.0\r\n\r\n");
        std::string page;
        char part[1024];
        // Reads until the server closes the connection after its page; zero or a negative result
        // ends the loop.
        for (int n; (n = BIO_read(stream.get(), part, sizeof part)) > 0;) page.append(part, n);
        EXPECT_THAT(page, testing::HasSubstr("GOST2012-MAGMA-MAGMAOMAC")) << set;
        EXPECT_THAT(page, testing::HasSubstr("user@gateway.test")) << set;  // the client's name
    }
}

/// Both ends of a connection in this process.
class Loop {
public:
    // Joins two SSL objects by a pair of memory buffers, so a single thread can play both ends
    // without a socket. SSL_new takes a reference to its context, which lets callers pass
    // temporaries.
    Loop(const Context& client, const Context& server)
        : client(SSL_new(client.get())), server(SSL_new(server.get())) {
        BIO *near, *far;
        BIO_new_bio_pair(&near, 0, &far, 0);
        // SSL_set_bio takes over the BIO, and passing the same one for reading and writing uses up
        // one reference. Nothing is left to free here.
        SSL_set_bio(this->client.get(), near, near);
        SSL_set_bio(this->server.get(), far, far);
        SSL_set_connect_state(this->client.get());
        SSL_set_accept_state(this->server.get());
    }
    /// Empty, or what went wrong at the end that noticed it.
    std::string handshake() {
        // Each end goes as far as it can until it needs an answer from the other. Wanting more
        // data is therefore normal, and only SSL_ERROR_SSL stops the loop. The limit of 20 rounds
        // turns a handshake that makes no progress into "no end".
        for (int round = 0; round < 20; ++round)
            for (const auto end : {client.get(), server.get()}) {
                const int result = SSL_do_handshake(end);
                if (result != 1 && SSL_get_error(end, result) == SSL_ERROR_SSL)
                    return osslwrap::lastError();
            }
        return SSL_is_init_finished(client.get()) && SSL_is_init_finished(server.get()) ? ""
                                                                                        : "no end";
    }
    // Sends one record of 1000 bytes from client to server. It fits into the buffer of the pair,
    // so the write finishes before anybody reads.
    bool pass() {
        char record[1000]{};
        return SSL_write(client.get(), record, sizeof record) == sizeof record &&
               SSL_read(server.get(), record, sizeof record) == sizeof record;
    }
    Stream client, server;
};

/// The first certificate is the gateway's own, the last one the root that clients come from.
Context gatewayContext(const osslwrap::Key& key, const std::vector<Bytes>& chain) {
    Context context(SSL_CTX_new(TLS_server_method()));
    SSL_CTX_set_min_proto_version(context.get(), TLS1_VERSION);
    // Without the second flag the server would accept a client that sends no certificate at all.
    SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER | SSL_VERIFY_FAIL_IF_NO_PEER_CERT, nullptr);
    // The machine's configuration may have gateways refuse GOST signatures, and clients offer only
    // others.
    const int signatures[] = {NID_id_GostR3411_2012_256, NID_id_GostR3410_2012_256,  //
                              NID_sha256, EVP_PKEY_EC};
    // OpenSSL reads the list as pairs of digest and key type, so these four numbers are two
    // signature algorithms.
    SSL_CTX_set1_sigalgs(context.get(), signatures, std::size(signatures));

    K4MaskedSecContainer<32> number;
    number.assign(gostkeys::number(key));
    const osslwrap::Certificate own(osslwrap::getX509(chain.front()));
    SSL_CTX_use_certificate(context.get(), own.get());
    SSL_CTX_use_PrivateKey(context.get(),
                           osslwrap::Key(osslwrap::makeOpenSSLKey(number, chain.front())).get());
    // The store serves two purposes: the client's certificate is verified against the root in it,
    // and OpenSSL takes from it the issuers that it sends along with the server's own certificate.
    // A client that knows just the root depends on receiving the intermediate one.
    for (const auto& issuer : chain)
        X509_STORE_add_cert(SSL_CTX_get_cert_store(context.get()),
                            osslwrap::Certificate(osslwrap::getX509(issuer)).get());
    return context;
}

TEST(MutualCredentials, ServeWithCertificatesOfTheOlderGateways) {
    const auto rootKey = gostkeys::openKey(folder() / "root.key");
    const auto userKey = gostkeys::openKey(folder() / "user.key");
    const auto serverKey = gostkeys::openKey(folder() / "server.key");
    const auto root = gostkeys::oldCertificate(rootKey, "Root", rootKey, "Root");
    User user(userKey, gostkeys::oldCertificate(userKey, "User", rootKey, "Root"),
              bundleOf({root}));
    ASSERT_EQ(user.extract(), NoError);
    const auto server = gostkeys::oldCertificate(serverKey, "Server", rootKey, "Root");
    // The client chooses TLS 1.0 because of its old certificate, and the gateway allows versions
    // from 1.0 on.
    Loop loop(user.clientContext(), gatewayContext(serverKey, {server, root}));
    ASSERT_EQ(loop.handshake(), "");
    EXPECT_TRUE(loop.pass());
    EXPECT_EQ(SSL_version(loop.server.get()), TLS1_VERSION);
    // This result is also X509_V_OK when the client sent no certificate, so the next check has to
    // prove that there was one.
    EXPECT_EQ(SSL_get_verify_result(loop.server.get()), X509_V_OK);
    EXPECT_TRUE(osslwrap::Certificate(SSL_get1_peer_certificate(loop.server.get())));
}

TEST(MutualCredentials, KeepTheContainersSeedFreshDuringTraffic) {
    User user("2012-256", "user", "root");
    ASSERT_EQ(user.extract(), NoError);
    auto other = std::make_unique<User>("2012-256", "user", "root");
    ASSERT_EQ(other->extract(), NoError);
    // A copy, since the callback overwrites the container during the traffic below.
    const auto first = user.container;
    Loop loop(user.clientContext(),
              gatewayContext(gostkeys::openKey(folder() / "server.key"),
                             {read(folder() / "server.cer"), read(folder() / "intermediate.cer"),
                              read(folder() / "root.cer")}));
    ASSERT_EQ(loop.handshake(), "");

    // Sends records until the container is written once more, for at most 200 rounds. Each round
    // also draws 64 KiB from OpenSSL's generator outside the connection. If no update comes, the
    // count after the loop is off by one and the test fails.
    const auto passUntilUpdate = [&] {
        const int before = user.updates;
        for (int i = 0; i < 200 && user.updates == before; ++i) {
            unsigned char drawnElsewhere[64 << 10];
            ASSERT_EQ(RAND_bytes(drawnElsewhere, sizeof drawnElsewhere), 1);
            ASSERT_TRUE(loop.pass());
        }
        EXPECT_EQ(user.updates, before + 1);
    };
    passUntilUpdate();
    // One update came from its own extract, the second from traffic that was not its own: a new
    // seed reaches each living provider.
    EXPECT_EQ(other->updates, 2);

    // Compares the container from before the traffic with the one stored last. Both must open with
    // the same password, the newer one must still hold the same private key, and the seeds must
    // differ.
    const auto stored = createPcks15Container(), before = createPcks15Container();
    ASSERT_TRUE(stored->load(user.container) && before->load(first));
    K4MaskedSecContainer<32> key;
    K4MaskedSecContainer<40> newSeed, oldSeed;
    EXPECT_EQ(stored->extractPkey(key, password), NoError);
    EXPECT_EQ(key.body(), user.provider->privKey.body());
    EXPECT_EQ(stored->extractSeed(newSeed, password), NoError);
    EXPECT_EQ(before->extractSeed(oldSeed, password), NoError);
    EXPECT_NE(newSeed.body(), oldSeed.body());

    // With the second user gone, the next update must still reach the first and must not call into
    // the destroyed object.
    other = nullptr;
    passUntilUpdate();
}

}  // namespace
