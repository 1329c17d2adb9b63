#include "k4proto/import/pu_keyconv.h"

#include <twcrypt.h>

#include "common/keyfile.h"
#include "k4proto/tests/logged.h"
#include "testbed/keys/keys.h"

using namespace k4proto::profile;
using testbed::Bytes;
using testing::Contains;
using testing::EndsWith;

namespace {

const K4SecContainer password(std::string_view("password")), wrong(std::string_view("Password"));

class OldKeysTest : public Logged {
protected:
    OldKeysTest() { EXPECT_EQ(twcAcquire(), TWC_STATUS_OK); }
    ~OldKeysTest() override { twcRelease(); }

    static Bytes counting(std::size_t length, int first) {
        Bytes bytes(length);
        for (auto& byte : bytes) byte = static_cast<std::uint8_t>(first++);
        return bytes;
    }
    std::string record(std::u16string_view name) const {
        const auto bytes =
            testbed::profileKey(mixer, "password", counting(8, 200), plain, name, time);
        return {bytes.begin(), bytes.end()};
    }

    const std::array<std::uint8_t, 32> mixer = kvr::keyfile::bytes<32>("new_key"),
                                       body = kvr::keyfile::bytes<32>("internal_key");
    const std::array<std::uint8_t, 64> tag = kvr::keyfile::bytes<64>("magic");
    const Bytes plain = counting(32, 1);
    const std::uint64_t time = 133'000'000'001'234'567;  // 2022-06-18
    K4MaskedSecContainer<32> key;
};

TEST_F(OldKeysTest, OpensTheRecordOfAProfile) {
    unsigned long long set_time = 0;
    EXPECT_EQ(CSPDecryptPrivateKeyImpl(record(u"Office"), password, key, set_time), 0);
    EXPECT_EQ(key.body(), K4SecContainer(plain));
    EXPECT_EQ(set_time, 1'655'526'400);

    std::wstring name = L"The ";
    EXPECT_EQ(CSPGetPrivateKeyName(record(u"Office"), name), 0);
    EXPECT_EQ(name, L"The Office");
    const std::u16string longest(64, u'x');
    EXPECT_EQ(CSPGetPrivateKeyName(record(longest), name), 0);
    EXPECT_EQ(name, L"The Office" + std::wstring(64, L'x'));
}

TEST_F(OldKeysTest, OpensAKeyFile) {
    const Bytes file =
        testbed::keyFile({tag, body, mixer}, "password", counting(8, 200), plain, u"Office", time);
    topsecretkey_struct opened{};
    EXPECT_TRUE(validateTopSecretKeyImpl(file, nullptr));
    EXPECT_TRUE(validateTopSecretKeyImpl(file, &opened));
    EXPECT_EQ(opened.passwordSetTime, time);
    EXPECT_EQ(decryptPrivateKey(&opened.key, password, key), 0);
    EXPECT_EQ(key.body(), K4SecContainer(plain));

    Bytes damaged = file;
    damaged[63] ^= 1;
    for (const Bytes& other : {damaged, Bytes(file.begin(), file.end() - 1), Bytes()}) {
        lines.clear();
        EXPECT_FALSE(validateTopSecretKeyImpl(other, nullptr));
        EXPECT_THAT(lines, Contains("validateTopSecretKeyImpl wrong input data"));
    }
}

TEST_F(OldKeysTest, RefusalsLeaveTheKeyAlone) {
    const std::string good = record(u"Office");
    const K4SecContainer before = key.body();
    unsigned long long set_time = 5;
    std::wstring name = L"old";
    for (const std::string& other : {good.substr(1), good + '\0', std::string()}) {
        EXPECT_EQ(CSPDecryptPrivateKeyImpl(other, password, key, set_time), 1);
        EXPECT_EQ(CSPGetPrivateKeyName(other, name), 1);
        EXPECT_THAT(lines.back(), EndsWith(" 445 != " + std::to_string(other.size())));
    }
    EXPECT_EQ(set_time, 5);
    EXPECT_EQ(name, L"old");

    EXPECT_EQ(CSPDecryptPrivateKeyImpl(good, wrong, key, set_time), 4);
    for (const std::size_t at : {389, 396, 397, 428, 429, 436}) {
        std::string damaged = good;
        damaged[at] ^= 1;
        EXPECT_EQ(CSPDecryptPrivateKeyImpl(damaged, password, key, set_time), 4) << at;
        EXPECT_EQ(lines.back(), "decryptPrivateKey, mac check fail");
    }
    EXPECT_EQ(key.body(), before);
}

TEST_F(OldKeysTest, TimesCountFrom1970) {
    EXPECT_EQ(windowsTickToUnixSeconds(116'444'736'000'000'000), 0);
    EXPECT_EQ(windowsTickToUnixSeconds(116'444'736'009'999'999), 0);
    EXPECT_EQ(windowsTickToUnixSeconds(0), -11'644'473'600);
}

TEST_F(Logged, WithoutTheSharedKeysNoKeyOpens) {
    // The key file is read once for each process: this needs one that starts anew.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(
        {
            setenv("KVR_KEYS_FILE", "/dev/null", 1);
            const pu_key_container record{};
            K4MaskedSecContainer<32> key;
            EXPECT_EQ(decryptPrivateKey(&record, password, key), 3);
            EXPECT_EQ(lines.back(), "decryptPrivateKey, /dev/null: no key new_key");
            EXPECT_FALSE(validateTopSecretKeyImpl(Bytes(312), nullptr));
            EXPECT_EQ(lines.back(), "validateTopSecretKeyImpl /dev/null: no key magic");
            std::exit(HasFailure());
        },
        testing::ExitedWithCode(0), "");
}

}  // namespace
