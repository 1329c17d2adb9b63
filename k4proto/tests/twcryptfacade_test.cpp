#include "k4proto/import/twcryptfacade.h"

#include <twcrypt.h>

#include "common/keyfile.h"
#include "k4proto/tests/logged.h"
#include "testbed/keys/profiles.h"

using k4proto::profile::twcrypt::TWCryptFacade;
using testbed::Bytes;
using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

class ProfileCipherTest : public Logged {
protected:
    ProfileCipherTest() { EXPECT_EQ(twcAcquire(), TWC_STATUS_OK); }
    ~ProfileCipherTest() override { twcRelease(); }

    static Bytes text(std::size_t length) {
        Bytes bytes(length);
        for (std::size_t i = 0; i < length; ++i) bytes[i] = static_cast<std::uint8_t>(i * 7);
        return bytes;
    }

    const TWCryptFacade cipher{K4SecContainer(std::string_view("password"))};
};

TEST_F(ProfileCipherTest, AgreesWithOtherWriters) {
    const std::string salt(kvr::keyfile::text("profile_salt", 23));
    const auto mac_key = kvr::keyfile::bytes<32>("profile_mac_key");
    for (const std::size_t length : {1, 7, 8, 9, 3000}) {
        const Bytes plain = text(length);
        const Bytes file = testbed::profileV4({salt, mac_key}, "password",
                                              std::string(plain.begin(), plain.end()));
        Bytes sealed, opened;
        EXPECT_EQ(cipher.getEncryption(plain, sealed), 0);
        EXPECT_EQ(sealed, Bytes(file.begin() + 8, file.end())) << length;
        EXPECT_EQ(cipher.getDecryption(sealed, opened), 0);
        EXPECT_EQ(opened, plain);
    }
}

TEST_F(ProfileCipherTest, RefusesAWrongPasswordAndEveryChange) {
    Bytes sealed, out = {1, 2, 3};
    ASSERT_EQ(cipher.getEncryption(text(20), sealed), 0);
    const TWCryptFacade other{K4SecContainer(std::string_view("Password"))};
    EXPECT_EQ(other.getDecryption(sealed, out), 6);
    EXPECT_THAT(lines, Contains("TWCryptFacade::getDecryption, validate mac failed"));
    for (std::size_t at = 0; at < sealed.size(); ++at) {
        Bytes damaged = sealed;
        damaged[at] ^= 0x10;
        EXPECT_EQ(cipher.getDecryption(damaged, out), 6) << at;
    }
    for (std::size_t length = 0; length < sealed.size(); ++length)
        EXPECT_EQ(cipher.getDecryption(Bytes(sealed.begin(), sealed.begin() + length), out),
                  length < 5 ? 1 : 6);
    EXPECT_THAT(lines, Contains("TWCryptFacade::getDecryption, illegal data size"));
    EXPECT_EQ(out, Bytes({1, 2, 3}));
}

TEST_F(ProfileCipherTest, SplitsOffTheMac) {
    EXPECT_THAT(cipher.getMac(text(10), 0), IsEmpty());
    EXPECT_THAT(cipher.getMac(text(10), 3), SizeIs(3));
    EXPECT_EQ(cipher.getMac(text(10), 10), cipher.getMac(text(10), 4));
    const struct {
        std::size_t length, n;
        bool none;
    } cases[] = {{10, 4, false}, {5, 4, false}, {4, 4, true}, {3, 4, true}, {4, 0, true}};
    for (const auto& [length, n, none] : cases) {
        const Bytes data = text(length), mac = cipher.getMacPart(data, n),
                    rest = cipher.getDataPart(data, n);
        EXPECT_EQ(cipher.checkDataPart(data, n), none);
        EXPECT_THAT(mac, SizeIs(none ? 0 : n));
        EXPECT_THAT(rest, SizeIs(none ? 0 : length - n));
        Bytes whole = rest;
        testbed::append(whole, mac);
        EXPECT_EQ(whole, none ? Bytes() : data);
    }
}

TEST_F(ProfileCipherTest, WithoutTheSharedKeysNothingIsEncryptedOrOpened) {
    // The key file is read once for each process: this needs one that starts anew.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(
        {
            setenv("KVR_KEYS_FILE", "/dev/null", 1);
            Bytes out;
            EXPECT_EQ(cipher.getEncryption(text(20), out), 5);
            EXPECT_EQ(cipher.getDecryption(text(20), out), 6);
            EXPECT_THAT(out, IsEmpty());
            EXPECT_THAT(lines, Contains(HasSubstr("/dev/null: no key profile_")).Times(2));
            std::exit(HasFailure());
        },
        testing::ExitedWithCode(0), "");
}

}  // namespace
