/*
 * Checks key containers through the pkeyContainer interface: what opens them, what changes them
 * and what must leave them alone. Containers are sealed with known secrets by Kind::seal, loaded
 * again from their bytes by open, and judged by Opened. Where an operation has to fail, the bytes
 * from before are compared with getBinary afterwards. EveryKeyContainer asks the same of both
 * kinds, while Pkcs15Container covers password times, password changes and the takeover of bare
 * containers. The last case repeats the record's MAC with the openssl program.
 */
#include <xcont/pkcs15.h>

#include <algorithm>

#include "common/hex.h"
#include "k4proto/keys/platform.h"
#include "k4proto/tests/keycontainers.h"
#include "testbed/certificates/openssl.h"

using namespace keycontainers;

namespace {

class EveryKeyContainer : public Test, public testing::WithParamInterface<Kind> {};

TEST_P(EveryKeyContainer, IsOpenedByItsPasswordOnceItIsStored) {
    const Bytes stored = GetParam().seal();
    EXPECT_EQ(stored.size(), GetParam().size);
    const auto container = open(stored);
    ASSERT_TRUE(container);
    EXPECT_TRUE(Opened(*container).isRight());
    EXPECT_TRUE(Opened(*container, wrong).failed(cryptoError::WrongPassword));
    // An empty password does not open a container that has one, yet it is a valid password for
    // sealing, as the next line shows.
    EXPECT_TRUE(Opened(*container, {}).failed(cryptoError::WrongPassword));
    EXPECT_TRUE(Opened(*open(GetParam().seal({})), {}).isRight());
}

TEST_P(EveryKeyContainer, KeepsItsKeyWithANewSeed) {
    const auto container = open(GetParam().seal());
    // Replaces the seed alone; the key must still be the one that seal put in.
    EXPECT_EQ(container->updateSeed(Counting<Seed>(7), password), cryptoError::NoError);
    EXPECT_TRUE(Opened(*container).isRight(7));
    // Opening the bytes again shows that the new seed reached the stored form and not just the
    // object.
    EXPECT_TRUE(Opened(*open(container->getBinary())).isRight(7));
}

TEST_P(EveryKeyContainer, OutlivesWhatFails) {
    const Bytes stored = GetParam().seal();
    const auto container = open(stored);
    // These differ from the sealed secrets, so a failed call that wrote something would show up in
    // the last check.
    const Counting<Key> key(9);
    const Counting<Seed> seed(9);
    EXPECT_EQ(container->updateSeed(seed, wrong), cryptoError::WrongPassword);
    // The salt length has to be exact: 23 and 25 bytes are refused for Pkcs15, 31 and 33 for
    // Pbkdf2.
    for (const std::size_t size : {GetParam().salt - 1, GetParam().salt + 1})
        EXPECT_FALSE(container->generate(key, seed, password, counting(size, 0), 0));
    EXPECT_FALSE(container->load(Bytes(GetParam().size - 1)));
    EXPECT_FALSE(container->load(Bytes(GetParam().size + 1)));
    EXPECT_EQ(container->getBinary(), stored);
    EXPECT_TRUE(Opened(*container).isRight());
}

INSTANTIATE_TEST_SUITE_P(, EveryKeyContainer, testing::Values(pkcs15, pbkdf2),
                         [](const auto& info) { return info.param.name; });

using KeyContainer = Test;

TEST_F(KeyContainer, OfAnotherKindIsRefused) {
    Bytes stored = pkcs15.seal();
    // The length of a Pkcs15 container with nothing but zeros: a matching size alone is not
    // enough.
    EXPECT_FALSE(open(Bytes(905)));
    // A bare container is refused here; it gets in through upgrage, as TakesOverBareOnes shows.
    EXPECT_FALSE(open(Bytes(stored.begin(), stored.begin() + 866)));
    EXPECT_FALSE(open({}));

    const TSecretKey key{};
    // Overwrites the first 786 bytes with a container from libxcont's other create function. The
    // total stays at 905 bytes, so it has to be refused for its content.
    EXPECT_EQ(pkcs15_create_conteiner(reinterpret_cast<std::uint8_t*>(stored.data()),
                                      reinterpret_cast<const type_u256*>(&key), key.bytes, "", 0),
              786u);
    EXPECT_FALSE(open(stored));
}

TEST_F(KeyContainer, EmptyOnesOpenNothing) {
    const auto empty = crypto::createPcks15Container();
    EXPECT_TRUE(Opened(*empty).failed(cryptoError::WrongPassword));
    EXPECT_EQ(empty->changePassword(password, wrong), cryptoError::WrongPassword);

    // A Pbkdf2 container that was just generated does not give its secrets back. Its bytes have to
    // be loaded into a container first, as open does.
    const auto generated = crypto::createPBKDF2Container();
    EXPECT_TRUE(
        generated->generate(Counting<Key>(1), Counting<Seed>(1), password, counting(32, 0), 0));
    EXPECT_TRUE(Opened(*generated).failed(cryptoError::InvalidData));
}

class Pkcs15Container : public Test {
protected:
    // Gives -1 and a test failure if the time cannot be read.
    static long passwordTime(const crypto::pkeyContainer& container) {
        long time = -1;
        EXPECT_EQ(container.passwordSetTime(password, time), cryptoError::NoError);
        return time;
    }
    /// A bare container, as libxcont makes it.
    static Bytes bare(std::string_view secret, unsigned char key_type = SEC_KEY_256) {
        // The first 32 bytes are the key that Opened::isRight expects, and the 40 bytes from 100
        // below are its seed. All 64 are filled because SEC_KEY_512 asks for a longer key.
        TSecretKey key;
        std::ranges::copy(counting(64, 1), key.bytes);
        const auto create = [&](std::uint8_t* out) {
            return pkcs15_create_conteiner_2012(
                out, &key, counting(40, 100).data(), 0x10, secret.data(),
                static_cast<unsigned char>(secret.size()), key_type);
        };
        // Without a buffer the call returns the size it needs; the second call fills the buffer
        // and must report the same size.
        Bytes out(create(nullptr));
        EXPECT_EQ(create(reinterpret_cast<std::uint8_t*>(out.data())), out.size());
        return out;
    }

    const std::shared_ptr<crypto::pkeyContainer> container = open(pkcs15.seal());
};

TEST_F(Pkcs15Container, KnowsWhenThePasswordWasSet) {
    const auto sealedAt = [&](unsigned long long time) {
        EXPECT_TRUE(container->generate(Counting<Key>(1), Counting<Seed>(1), password,
                                        counting(24, 0), time));
        return passwordTime(*container);
    };
    const long before = platform::time();
    EXPECT_EQ(sealedAt(1'000'000'000), 1'000'000'000);
    // A new seed leaves the password's time alone, while changePassword sets it to the present,
    // even if the new password equals the old one.
    EXPECT_EQ(container->updateSeed(Counting<Seed>(2), password), cryptoError::NoError);
    EXPECT_EQ(passwordTime(*container), 1'000'000'000);
    EXPECT_EQ(container->changePassword(password, password), cryptoError::NoError);
    EXPECT_GE(passwordTime(*container), before);
    // A time of 0 stands for the present.
    EXPECT_GE(sealedAt(0), before);
    // Times in the future are brought back to the present, whether they are 1'000'000 ahead or the
    // largest number there is.
    EXPECT_LE(sealedAt(before + 1'000'000), platform::time());
    EXPECT_LE(sealedAt(~0ull), platform::time());

    long time = -1;
    // With a wrong password the output keeps the value it had.
    EXPECT_EQ(container->passwordSetTime(wrong, time), cryptoError::WrongPassword);
    EXPECT_EQ(time, -1);
}

TEST_F(Pkcs15Container, ChangesItsPassword) {
    const K4SecContainer fresh(std::string_view("battery staple"));
    const Bytes stored = container->getBinary();
    EXPECT_EQ(container->changePassword(wrong, fresh), cryptoError::WrongPassword);
    EXPECT_EQ(container->getBinary(), stored);
    EXPECT_EQ(container->changePassword(password, fresh), cryptoError::NoError);
    // The key and the seed survive the change; only the password that opens them is another.
    EXPECT_TRUE(Opened(*container, fresh).isRight());
    EXPECT_TRUE(Opened(*container).failed(cryptoError::WrongPassword));
}

// libxcont takes the length as one byte, and 256 bytes for none.
TEST_F(Pkcs15Container, TakesNoPasswordThatIsTooLong) {
    // The longer password is the longest one plus a zero byte, so the two differ only at the
    // limit.
    const K4SecContainer longest = counting(255, 1), longer = counting(256, 1);
    EXPECT_EQ(container->changePassword(password, longest), cryptoError::NoError);
    const Bytes stored = container->getBinary();
    EXPECT_EQ(container->changePassword(longest, longer), cryptoError::GenerateFail);
    EXPECT_FALSE(
        container->generate(Counting<Key>(1), Counting<Seed>(1), longer, counting(24, 0), 0));
    // Both refusals leave the container as it was under the password of 255 bytes.
    EXPECT_EQ(container->getBinary(), stored);
    EXPECT_TRUE(Opened(*container, longest).isRight());
}

TEST_F(Pkcs15Container, TakesOverBareOnes) {
    const K4SecContainer salt = counting(24, 0);
    const Bytes stored = container->getBinary(), old = bare("older secret");
    Bytes altered = old;
    altered[660] ^= 1;  // the key
    // Each row is an upgrade that must fail with the given error. Pkcs15 wants a salt of 24 bytes,
    // so 32 gives InvalidData, and the last row shows that this is reported even when the password
    // is wrong as well.
    const struct {
        const char* what;
        Bytes bytes;
        std::string_view secret;
        std::size_t salt;
        cryptoError error;
    } cases[] = {
        {"wrong password", old, "wrong", 24, cryptoError::WrongPassword},
        {"no container", Bytes(866), "older secret", 24, cryptoError::InvalidData},
        {"nothing", {}, "older secret", 24, cryptoError::InvalidData},
        {"cut", {old.begin(), old.end() - 1}, "older secret", 24, cryptoError::InvalidData},
        {"altered", altered, "older secret", 24, cryptoError::InvalidData},
        {"long key", bare("older secret", SEC_KEY_512), "older secret", 24,
         cryptoError::InvalidData},
        {"wrong salt", old, "older secret", 32, cryptoError::InvalidData},
        {"wrong salt and password", old, "wrong", 32, cryptoError::InvalidData},
    };
    for (const auto& [what, bytes, secret, salt_size, error] : cases) {
        EXPECT_EQ(container->upgrage(bytes, K4SecContainer(secret), counting(salt_size, 0)), error)
            << what;
        // The container already holds secrets, and a failed takeover must not cost it any of them.
        EXPECT_EQ(container->getBinary(), stored) << what;
    }
    const auto fresh = crypto::createPcks15Container();
    const K4SecContainer secret(std::string_view("older secret"));
    EXPECT_EQ(fresh->upgrage(old, secret, salt), cryptoError::NoError);
    // The result is a full container that open accepts, under the password the bare one had.
    EXPECT_TRUE(Opened(*open(fresh->getBinary()), secret).isRight());
}

// What libxcont seals, its own tests open with OpenSSL.
TEST_F(Pkcs15Container, OpenSslMakesTheSameMacOfItsRecord) {
    const Bytes stored = container->getBinary();
    const auto hex = [](const auto& bytes) {
        std::string out;
        // Taking each byte as unsigned keeps the index below from 0 to 15; a negative char would
        // give a negative index.
        for (const unsigned char byte : bytes) {
            out += "0123456789abcdef"[byte >> 4];
            out += "0123456789abcdef"[byte & 15];
        }
        return out;
    };
    // A Pkcs15 container is 866 bare bytes, this record of 35 bytes and 4 bytes of MAC: 866 + 35 +
    // 4 = 905. The record ends with the 24 bytes of salt, from its byte 11.
    const std::span record(&stored[866], 35);
    EXPECT_EQ(record[0], 2);
    // The number of rounds with its low byte first: d0 07 is 0x07D0, 2000, the same as iter below.
    EXPECT_EQ(hex(record.subspan(9, 2)), "d007");
    EXPECT_EQ(hex(record.subspan(11)), hex(counting(24, 50)));

    const testbed::TemporaryFolder folder;
    const std::string file = folder.path() / "record";
    // The temporary stream is closed at the end of this statement, so the file is complete before
    // openssl reads it.
    std::ofstream(file, std::ios::binary).write(record.data(), record.size());
    // Derives the MAC key from the password and the record's salt. The password is written out
    // here and has to match the one in keycontainers.h.
    const std::string key = testbed::run(
        "openssl kdf -binary -keylen 32 -kdfopt iter:2000 -kdfopt digest:md_gost12_512 "
        "-kdfopt pass:'correct horse' -kdfopt hexsalt:" +
        hex(record.subspan(11)) + " PBKDF2");
    const std::string mac =
        testbed::run("openssl dgst -binary -mac magma-mac -macopt hexkey:" + hex(key) + " " + file);
    // The container keeps just the first four bytes of the MAC.
    EXPECT_EQ(hex(std::span(&stored[901], 4)), hex(mac.substr(0, 4)));
}

}  // namespace
