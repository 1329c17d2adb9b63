/*
 * Runs the operations that handle secrets and counts the copies of those secrets that each leaves
 * in memory. All inputs are prepared first, along with every form in which a secret might turn up:
 * raw, as hexadecimal text, as wide characters and as the agreed key. Each operation then goes as
 * a lambda through copiesLeftBy, which must return 0. One careless copy is made on purpose to show
 * that the count works.
 */
#include "testbed/secrets.h"

#include "k3crypto/core/signature.h"
#include "k3crypto/interfaces.h"
#include "k3crypto/keyfactory.h"
#include "k3crypto/tests/started.h"
#include "k3crypto/tests/user.h"

namespace {

using namespace KeyFactory;

// Keeps only a number, so the observer itself never holds on to what it is given.
struct Silent : K3Proto::KeyContainer::Observer, K3Proto::CertRequest::Observer {
    void onKeyContainerConvertSuccess(const std::string&) override { ++successes; }
    void onKeyContainerConvertError(K3Proto::KeyContainer::Observer::Error) override {}
    void onCertReqGenSuccess(const std::string&, const std::string&,
                             const K3Proto::CertRequest::PrintableFormInfo&) override {
        ++successes;
    }
    void onCertReqGenError(K3Proto::CertRequest::Observer::Error) override {}
    int successes = 0;
};

TEST_F(Started, SecretsLeaveNoCopiesInMemory) {
    User user;
    // The space at the end of the seed is needed: it brings the text to the 40 bytes a seed must
    // have.
    const std::string key = userKey(), password = "a password of the user's",
                      seed = "the seed of the random generator has 40 ";
    // Only looks at the string's own memory, so it makes no further copy of the key.
    const auto view = [](const std::string& text) {
        return testbed::View(reinterpret_cast<const std::uint8_t*>(text.data()), text.size());
    };
    const auto& shared = K3Proto::System::sharedKeys();
    const auto written = testbed::keyFile({shared.magic, shared.internal_key, shared.new_key},
                                          password, counting<8>(0), view(key), u"");
    const K3Proto::KeyContainer::Info file{{written.begin(), written.end()}, password, seed};
    K3Proto::CertRequest::Info request;
    request.password = password;
    request.privateKey = key;
    request.seed = seed;
    auto& factory = *K3Proto::CryptoFactory::instance();
    const std::unique_ptr<K3Proto::Utils> utils(factory.createUtils());
    const std::unique_ptr<K3Proto::CertRequest::Generator> generator(
        factory.createCertRequestGenerator());
    const std::string keyText = K3CRYPTO::bytesToHexString(view(key).data(), key.size());
    Silent observer;

    const auto context = Crypto::create_sig_context();
    std::array<unsigned char, 64> publicKey;
    EXPECT_TRUE(context->generate_key_pair(publicKey.data(), view(key).data()));
    // The public key belongs to the same private key, so the user agrees with themselves. That is
    // enough here, where only the traces matter.
    const auto agree = [&] {
        return context->make_key(publicKey.data(), view(key).data(), counting<8>(0).data());
    };
    // Derived once before the measuring, because the search has to know the agreed bytes.
    std::string agreed(Crypto::keysize, '\0');
    agree()->dump_unmasked(agreed.data());

    std::string widePassword;  // as NTLM hashes it
    // A zero after each letter gives UTF-16 with the low byte first, which is right because the
    // password is plain ASCII.
    for (const char c : password) widePassword += {c, '\0'};
    const std::string_view all[] = {key, keyText, agreed, password, widePassword, seed};
    const auto copiesLeftBy = [&](const auto& operation) {
        return testbed::copiesLeft(all, operation);
    };

    // The string is destroyed, but its bytes are not wiped, so one copy must be found.
    EXPECT_EQ(copiesLeftBy([&] { const std::string careless = key; }), 1);
    EXPECT_EQ(copiesLeftBy([&] {
                  // The containers are created inside the lambda so that their destructors run
                  // before the count; outside, they would still be holding the secrets.
                  const SecContainer secret(password);
                  PrivateKey masked;
                  Seed masked_seed;
                  StoredPrivateKey record;
                  masked.assign(SecContainer(key));
                  masked_seed.assign(SecContainer(seed));
                  EXPECT_TRUE(encryptKey(masked, masked_seed, &record, secret));
                  EXPECT_TRUE(updateSeed(record, secret, masked_seed));
                  EXPECT_TRUE(decryptKey(record, &masked, &masked_seed, secret));
              }),
              0);
    EXPECT_EQ(copiesLeftBy([&] { utils->convertKeyConteiner(observer, file); }), 0);
    EXPECT_EQ(copiesLeftBy([&] { generator->generate(observer, request); }), 0);
    // One conversion and one request. An operation that failed early would also leave no copies,
    // so the zeros above count only if both succeeded.
    EXPECT_EQ(observer.successes, 2);
    std::string out, more;
    EXPECT_EQ(copiesLeftBy([&] {
                  utils->getNTLM2SessionResponse(password, counting<8>(0).data(), 8, out, more);
              }),
              0);
    EXPECT_EQ(copiesLeftBy([&] { utils->decryptTessilKey("", keyText, out); }), 0);
    EXPECT_EQ(copiesLeftBy(agree), 0);

    const auto authorities = certificateFile("root.p7b");
    EXPECT_EQ(copiesLeftBy([&] {
                  // Owned by the lambda, so whatever the session keeps has to be gone once it is
                  // destroyed.
                  const std::unique_ptr<K3Proto::Auth> auth(factory.createAuth());
                  EXPECT_EQ(auth->init("client", user, user.cert, authorities, "",
                                       K3Proto::ProtoVersion::Gost2001),
                            K3Proto::Auth::Ready);
                  EXPECT_TRUE(auth->createDH(out, more));
              }),
              0);
}

}  // namespace
