/*
 * Checks that private keys and seeds survive being stored under a password, in the current record
 * format and in the legacy one. Records come either from the testbed, which stands for other
 * clients, or from encryptKey itself, and are opened with the decrypt functions. The fixture holds
 * the known bytes next to the containers filled from them, so results are compared with plain
 * arrays. Other tests check that failed calls leave their outputs and records as they were, and
 * how generatePBKDF2 treats odd lengths and counts.
 */
#include "k3crypto/keyfactory.h"

#include <cstring>

#include "k3crypto/tests/started.h"
#include "testbed/keys/keys.h"

using namespace KeyFactory;
using testbed::Bytes;
using testing::ElementsAreArray;
using testing::EndsWith;
using testing::IsEmpty;

namespace {

// Copies the bytes into a real object, which avoids reading them through a pointer of another
// type. The size check is an EXPECT because ASSERT can't be used in a function that returns a
// value.
template <class Record>
Record record(const Bytes& bytes) {
    Record record;
    EXPECT_EQ(bytes.size(), sizeof record);
    std::memcpy(&record, bytes.data(), sizeof record);
    return record;
}

class KeyFactoryTest : public Started {
protected:
    KeyFactoryTest() {
        key.assign(key_bytes.data(), key_bytes.size());
        seed.assign(seed_bytes.data(), seed_bytes.size());
    }

    const std::array<unsigned char, 32> key_bytes = counting<32>(1);
    const std::array<unsigned char, 40> seed_bytes = counting<40>(100);
    const SecContainer password{std::string_view("password")};
    PrivateKey key, found_key;
    Seed seed, found_seed;
};

TEST_F(KeyFactoryTest, OpensWhatOtherClientsWrote) {
    for (const std::string_view text : {"password", ""}) {
        const SecContainer secret(text);
        // The record does not come from encryptKey, so a mistake made alike in encrypting and
        // decrypting would still show.
        const auto written = testbed::storedKey(text, counting<32>(7), key_bytes, seed_bytes);
        EXPECT_TRUE(decryptKey(record<StoredPrivateKey>(written), &found_key, &found_seed, secret));
        EXPECT_THAT(bytesOf(found_key), ElementsAreArray(key_bytes));
        EXPECT_THAT(bytesOf(found_seed), ElementsAreArray(seed_bytes));

        const auto older = testbed::olderStoredKey(text, counting<8>(7), key_bytes, seed_bytes,
                                                   K3Proto::System::sharedKeys().legacy_record_key);
        // Fresh containers, as found_key and found_seed already hold the expected bytes and would
        // hide a call that wrote nothing.
        PrivateKey older_key;
        Seed older_seed;
        EXPECT_TRUE(decryptKeyLegacy(record<StoredPrivateKeyLegacy>(older), &older_key, &older_seed,
                                     secret));
        EXPECT_THAT(bytesOf(older_key), ElementsAreArray(key_bytes));
        EXPECT_THAT(bytesOf(older_seed), ElementsAreArray(seed_bytes));
    }
}

TEST_F(KeyFactoryTest, EveryRecordIsNewAndOpens) {
    StoredPrivateKey first, second;
    EXPECT_TRUE(encryptKey(key, seed, &first, password));
    // The same key, seed and password again: all three parts must differ, or equal secrets could
    // be recognised by comparing records.
    EXPECT_TRUE(encryptKey(key, seed, &second, password));
    EXPECT_NE(first.salt, second.salt);
    EXPECT_NE(first.key, second.key);
    EXPECT_NE(first.seed, second.seed);
    EXPECT_TRUE(decryptKeyOnly(first, &found_key, password));
    EXPECT_THAT(bytesOf(found_key), ElementsAreArray(key_bytes));

    Seed next;
    // The temporary array lives until the end of this statement, long enough for assign to read
    // it.
    next.assign(counting<40>(3).data(), 40);
    EXPECT_TRUE(updateSeed(second, password, next));
    EXPECT_TRUE(decryptKey(second, &found_key, &found_seed, password));
    EXPECT_THAT(bytesOf(found_key), ElementsAreArray(key_bytes));
    EXPECT_THAT(bytesOf(found_seed), ElementsAreArray(counting<40>(3)));

    StoredPrivateKeyLegacy older;
    EXPECT_TRUE(encryptKeyLegacy(key, seed, &older, password));
    EXPECT_TRUE(decryptKeyLegacy(older, &found_key, &found_seed, password));
    EXPECT_THAT(bytesOf(found_seed), ElementsAreArray(seed_bytes));
}

TEST_F(KeyFactoryTest, AWrongPasswordOrADamagedRecordChangesNothing) {
    const auto written = testbed::storedKey("password", counting<32>(7), key_bytes, seed_bytes);
    // A pattern unlike the real key and seed, so that even a partial write by a failing call would
    // be seen.
    found_key.assign(counting<32>(50).data(), 32);
    found_seed.assign(counting<40>(50).data(), 40);
    const auto refuse = [&](const Bytes& bytes, std::string_view text, const char* part) {
        const auto opened = record<StoredPrivateKey>(bytes);
        EXPECT_FALSE(decryptKey(opened, &found_key, &found_seed, SecContainer(text)));
        // Looked at before the two calls below, which may log lines of their own.
        EXPECT_THAT(lines.back(), EndsWith(std::string("could not decrypt ") + part));
        // Both narrower functions must refuse as well, wherever the damage is: a changed seed part
        // also keeps decryptKeyOnly from giving out the key.
        EXPECT_FALSE(decryptKeyOnly(opened, &found_key, SecContainer(text)));
        EXPECT_FALSE(decryptSeedOnly(opened, &found_seed, SecContainer(text)));
        EXPECT_THAT(bytesOf(found_key), ElementsAreArray(counting<32>(50)));
        EXPECT_THAT(bytesOf(found_seed), ElementsAreArray(counting<40>(50)));
    };
    refuse(written, "Password", "key");
    // The offsets are the first and last bytes of five stretches of 32, 32, 8, 40 and 8 bytes. A
    // change at 71 is still blamed on the key, one at 72 on the seed.
    for (const std::size_t at : {0, 31, 32, 63, 64, 71, 72, 111, 112, 119}) {
        auto damaged = written;
        damaged[at] ^= 0x20;
        refuse(damaged, "password", at < 72 ? "key" : "seed");
    }
}

TEST_F(KeyFactoryTest, AGoodRecordOutlivesAFailedUpdate) {
    StoredPrivateKey good;
    EXPECT_TRUE(encryptKey(key, seed, &good, password));
    // updateSeed has to open the record before it can write a new one, so a wrong password fails
    // in the first half and missing entropy, below, in the second.
    EXPECT_FALSE(updateSeed(good, SecContainer(std::string_view("wrong")), seed));
    EXPECT_THAT(lines.back(), EndsWith("updateSeed: could not decrypt container"));
    random_revoke_all_entropy(nullptr);
    EXPECT_FALSE(updateSeed(good, password, seed));
    EXPECT_THAT(lines.back(), EndsWith("updateSeed: could not encrypt container"));
    // The record must not be touched until its replacement is complete. Opening it needs no random
    // bytes, so this works after the entropy was revoked.
    EXPECT_TRUE(decryptKeyOnly(good, &found_key, password));
}

TEST_F(KeyFactoryTest, DerivesKeysOfAnyLength) {
    const auto salt = counting<20>(5);
    const auto derive = [&](int iterations, int length) {
        // Starts with old content, so that a length of 0 has to empty the container and not just
        // leave it alone.
        SecContainer out(std::string_view("old"));
        generatePBKDF2(password, salt.data(), salt.size(), iterations, length, out);
        return Bytes(out.data(), out.data() + out.size());
    };
    EXPECT_THAT(derive(2, 0), IsEmpty());
    const auto two_blocks = derive(2, 100);
    // In PBKDF2 the length asked for does not enter the blocks, so 32 bytes are the start of the
    // 100 derived with the same input.
    EXPECT_EQ(derive(2, 32), Bytes(two_blocks.begin(), two_blocks.begin() + 32));
    // A count below one is treated as a single iteration.
    EXPECT_EQ(derive(-1, 32), derive(1, 32));
}

}  // namespace
