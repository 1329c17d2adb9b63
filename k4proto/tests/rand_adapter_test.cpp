#include "k4proto/keys/rand_adapter.h"

#include <gmock/gmock.h>
#include <openssl/rand.h>
#include <openssl/ssl.h>

#include "k4proto/keys/osslwrap.h"

namespace {

using k4proto::Errors;

class RandomMethod : public testing::Test {
protected:
    RandomMethod() {
        osslwrap::initOpenssl();
        random->revokeAllEntropy();
        subscriptions[0] = adapter->subscribeOnRandomFail([&](Errors e) { errors.push_back(e); });
        subscriptions[1] =
            adapter->subscribeOnRandomSeedUpdate([&](auto s) { seeds.push_back(s); });
    }
    ~RandomMethod() override { RANDAdapter::setRandomTarget(RANDAdapter::connection); }

    void start(const crypto::randomInterface& generator) {
        K4SecContainer seed, next;
        seed.init(40);
        ASSERT_TRUE(generator.setCustomSeed(seed, next));
    }
    static bool makesTlsContext() {
        return osslwrap::Owned<SSL_CTX, SSL_CTX_free>(SSL_CTX_new(TLS_client_method())) != nullptr;
    }

    const std::shared_ptr<crypto::randomInterface> random = crypto::getConnectionRandom();
    const std::shared_ptr<RANDAdapter> adapter = RANDAdapter::getInstance();
    std::vector<Errors> errors;
    std::vector<std::shared_ptr<K4SecContainer>> seeds;
    boost::signals2::scoped_connection subscriptions[2];
    unsigned char buffer[32]{};
};

TEST_F(RandomMethod, OpensslHasItsOwnNumbersUntilTheFirstSeedAndNeverAgain) {
    EXPECT_EQ(RAND_status(), 1);
    EXPECT_TRUE(makesTlsContext());
    EXPECT_TRUE(errors.empty());

    start(*random);
    EXPECT_EQ(RAND_status(), 1);
    EXPECT_TRUE(makesTlsContext());
    RAND_seed("ignored", 7);
    RAND_add("ignored", 7, 7);
    EXPECT_TRUE(makesTlsContext());
    EXPECT_TRUE(errors.empty());

    random->revokeAllEntropy();
    EXPECT_EQ(RAND_status(), 0);
    EXPECT_FALSE(makesTlsContext());
    EXPECT_THAT(errors, testing::Each(Errors::InternalFatalError));
    EXPECT_FALSE(errors.empty());
}

TEST_F(RandomMethod, DrawsFromTheGeneratorThatWasChosen) {
    start(*random);
    crypto::getGostRandom(true);
    RANDAdapter::setRandomTarget(RANDAdapter::gost);
    EXPECT_EQ(RAND_bytes(buffer, sizeof buffer), 0);
    start(*crypto::getGostRandom(false));
    // A new generator in the process leaves OpenSSL the one that works.
    crypto::getGostRandom(true);
    EXPECT_EQ(RAND_bytes(buffer, sizeof buffer), 1);
}

TEST_F(RandomMethod, TellsEverySubscriberOfANewSeedWhateverTheOthersThrow) {
    start(*random);
    adapter->unsubscribeAll();
    const boost::signals2::scoped_connection first =
        adapter->subscribeOnRandomSeedUpdate([](auto) { throw std::runtime_error("not stored"); });
    const boost::signals2::scoped_connection second =
        adapter->subscribeOnRandomSeedUpdate([&](auto seed) { seeds.push_back(seed); });
    // A new seed comes after 10 MiB, or sooner when a block looks odd to the generator's own tests.
    std::vector<unsigned char> much(1 << 20);
    for (int drawn = 0; drawn < 12 && seeds.empty(); ++drawn)
        ASSERT_EQ(RAND_bytes(much.data(), static_cast<int>(much.size())), 1);
    ASSERT_EQ(seeds.size(), 1u);
    EXPECT_EQ(seeds[0]->size(), 40u);
}

}  // namespace
