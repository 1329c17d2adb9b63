/*
 * Checks that private keys are stored in a record that both this library and the older KeyFactory
 * can read. A record written here is compared byte by byte with the testbed's own and decrypted by
 * KeyFactory, then a record from KeyFactory is decrypted here. A further test covers the limits of
 * the key derivation.
 */
#include "k4proto/keys/crypto_context.h"

#include "k3crypto/keyfactory.h"
#include "k3crypto/tests/started.h"
#include "testbed/keys/keys.h"

using namespace legacyK3proto;
using testing::ElementsAreArray;

namespace {

class StoredPrivateKeyTest : public Started {
protected:
    using Record = legacyK3proto::StoredPrivateKey;
    using Key = K4MaskedSecContainer<32>;
    using Seed = K4MaskedSecContainer<40>;

    template <class To, class From>
    static To as(const From& record) {
        static_assert(sizeof(To) == sizeof(From));
        To out;
        std::memcpy(&out, &record, sizeof out);
        return out;
    }

    const std::array<unsigned char, 32> key_bytes = counting<32>(1), salt = counting<32>(7);
    const std::array<unsigned char, 40> seed_bytes = counting<40>(100);
    const Key key{key_bytes};
    const Seed seed{seed_bytes};
    const K4SecContainer password{std::string_view("password")};
    Record record;
};

TEST_F(StoredPrivateKeyTest, IsTheSameFromEveryWriter) {
    // The salt is given rather than drawn, which makes the record reproducible down to the byte.
    ASSERT_TRUE(encryptRas3Key(key, seed, &record, password, K4SecContainer(salt)));
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(&record);
    EXPECT_THAT(std::span(bytes, sizeof record),
                ElementsAreArray(testbed::storedKey("password", salt, key_bytes, seed_bytes)));

    KeyFactory::PrivateKey k3_key;
    KeyFactory::Seed k3_seed;
    const SecContainer k3_password(std::string_view("password"));
    EXPECT_TRUE(
        KeyFactory::decryptKey(as<::StoredPrivateKey>(record), &k3_key, &k3_seed, k3_password));
    EXPECT_THAT(bytesOf(k3_key), ElementsAreArray(key_bytes));
    EXPECT_THAT(bytesOf(k3_seed), ElementsAreArray(seed_bytes));

    ::StoredPrivateKey k3_record;
    // No salt is passed here, so the result is checked by decrypting it instead of by its bytes.
    ASSERT_TRUE(KeyFactory::encryptKey(k3_key, k3_seed, &k3_record, k3_password));
    Key found_key;
    Seed found_seed;
    EXPECT_TRUE(decryptRas3Key(as<Record>(k3_record), &found_key, &found_seed, password));
    EXPECT_TRUE(found_key.body() == K4SecContainer(key_bytes));
    EXPECT_TRUE(found_seed.body() == K4SecContainer(seed_bytes));
}

TEST_F(StoredPrivateKeyTest, DerivesKeysOfOneBlock) {
    const auto derive = [&](int iterations, int length) {
        // The old content shows what a refusal does: its three bytes stay, while a success leaves
        // exactly the length asked for.
        K4SecContainer out(std::string_view("old"));
        const bool done =
            generatePBKDF2(password, salt.data(), salt.size(), iterations, length, out);
        EXPECT_EQ(out.size(), done ? static_cast<std::size_t>(length) : 3);
        return out;
    };
    // Zero iterations count as one, and a shorter key is the beginning of a longer one: the 32
    // bytes of part must equal the first 32 of whole.
    const auto whole = derive(0, 64), part = derive(1, 32);
    EXPECT_TRUE(std::equal(part.begin(), part.end(), whole.begin()));
    // Lengths below 1 and above 64 are refused, 64 being the length that whole has just used.
    for (const int length : {-1, 0, 65}) EXPECT_EQ(derive(1, length).size(), 3u);
}

}  // namespace
