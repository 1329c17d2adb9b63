#include <cstring>

#include "k3crypto/core/signature.h"
#include "k3crypto/interfaces.h"
#include "k3crypto/keyfactory.h"
#include "k3crypto/tests/started.h"
#include "testbed/certificates/openssl.h"

using namespace K3Proto::CertRequest;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

struct Made {
    std::string request;
    StoredPrivateKey container;
    PrintableFormInfo form;
};

struct Told : Observer {
    void onCertReqGenError(Error error) override { errors.push_back(error); }
    void onCertReqGenSuccess(const std::string& request, const std::string& keyContainer,
                             const PrintableFormInfo& form) override {
        made.push_back({request, {}, form});
        ASSERT_EQ(keyContainer.size(), sizeof(StoredPrivateKey));
        std::memcpy(&made.back().container, keyContainer.data(), keyContainer.size());
    }
    std::vector<Error> errors;
    std::vector<Made> made;
};

class CertRequestGeneratorTest : public Started {
protected:
    Told generate() const {
        Told told;
        const std::unique_ptr<Generator> generator(
            K3Proto::CryptoFactory::instance()->createCertRequestGenerator());
        generator->generate(told, info);
        return told;
    }
    /// Of a request that must have been made.
    Made make() const {
        auto told = generate();
        EXPECT_THAT(told.errors, IsEmpty());
        return told.made.empty() ? Made{} : told.made.front();
    }
    /// The key and the seed in the container, opened with the password.
    std::pair<std::vector<unsigned char>, std::string> open(const Made& made) const {
        KeyFactory::PrivateKey key;
        KeyFactory::Seed seed;
        EXPECT_TRUE(
            KeyFactory::decryptKey(made.container, &key, &seed, SecContainer(info.password)));
        const auto bytes = bytesOf(seed);
        return {bytesOf(key), {bytes.begin(), bytes.end()}};
    }

    Info info{.commonName = "Имя",
              .organization = "O",
              .organizationalUnit = "OU",
              .stateOrProvince = "ST",
              .locality = "L",
              .country = "RU",
              .email = "user@gateway.test",
              .description = "D",
              .password = "password",
              .privateKey = "",
              .seed = std::string(40, 's')};
};

TEST_F(CertRequestGeneratorTest, RequestAndContainerBelongTogether) {
    const Made made = make();
    const auto [key, seed] = open(made);
    EXPECT_EQ(seed, info.seed);
    std::array<unsigned char, 64> public_key;
    ASSERT_THAT(key, SizeIs(32));
    Crypto::create_sig_context()->generate_key_pair(public_key.data(), key.data());
    EXPECT_THAT(made.form.publicKey, ElementsAreArray(public_key));

    const testbed::TemporaryFolder folder;
    const std::string file = folder.path() / "request";
    std::ofstream(file) << made.request;
    const auto said = testbed::run(
        "openssl req -noout -verify -subject -inform DER"
        " -nameopt RFC2253,-esc_msb -in " +
        file);
    EXPECT_THAT(said, HasSubstr("verify OK"));
    EXPECT_THAT(said, HasSubstr("description=D,OU=OU,O=O,ST=ST,L=L,C=RU,CN=Имя,"
                                "emailAddress=user@gateway.test"));

    EXPECT_NE(open(make()).first, key);
    // The generator renews its seed while it draws the key, and the old one is never used again.
    random_set_seed_custom_expiration(nullptr, 32, 1000);
    EXPECT_NE(open(make()).second, info.seed);
}

TEST_F(CertRequestGeneratorTest, AGivenKeyIsKept) {
    const auto given = counting<32>(1);
    info.privateKey.assign(given.begin(), given.end());
    const Made first = make();
    EXPECT_THAT(open(first).first, ElementsAreArray(given));
    EXPECT_EQ(make().form.publicKey, first.form.publicKey);
    for (const auto& [algorithm, name] :
         {std::pair(0, "id-GostR3410-2001"), std::pair(1, "id-twcsp-gost3410-2012-key"),
          std::pair(2, "id-twcsp-gost3410-2001-key")}) {
        info.algorithm = algorithm;
        EXPECT_THAT(make().form.keyAlgorithm, ElementsAreArray(std::string_view(name)));
    }
}

TEST_F(CertRequestGeneratorTest, EveryFailureHasItsCode) {
    using enum Observer::Error;
    const Info good = info;
    const auto refuse = [&](Observer::Error error) {
        const Told told = generate();
        EXPECT_THAT(told.errors, ElementsAre(error));
        EXPECT_THAT(told.made, IsEmpty());
        info = good;
    };
    info.privateKey = std::string(31, 'k');
    refuse(BadInput);
    info.privateKey = std::string(32, '\0');
    refuse(PublicKeyFailed);
    random_revoke_all_entropy(nullptr);
    info.privateKey = std::string(32, 'k');
    refuse(NotReady);
    info.seed += 's';
    refuse(BadInput);
}

}  // namespace
