#include <gmock/gmock.h>

#include <cstdlib>
#include <ctime>
#include <set>

#include "core/keys/keystorage.h"
#include "core/log/log.h"
#include "k4proto/keys/pkey_container.h"
#include "k4proto/keys/platform.h"

namespace {

constexpr long day = 86400;
constexpr std::string_view password = "password";

/// A container whose password was set at that time.
std::vector<char> container(long set) {
    const auto made = crypto::createPcks15Container();
    EXPECT_TRUE(made->generate({}, {}, K4SecContainer(password),
                               K4SecContainer(std::string_view("a salt of 24 characters.")), set));
    return made->getBinary();
}

TEST(KeyPassword, ExpiresAfterSixMonths) {
    const long now = platform::time();
    int days = 0, before = 1000;
    std::set<int> seen;
    for (long age = 160; age < 190; ++age) {
        const auto key = container(now - age * day);
        const auto status = KeyStorage::getPasswdExpStatus(key, password, days);
        EXPECT_EQ(status, days >= 15  ? KeyStorage::KEY_PASS_OK
                          : days >= 8 ? KeyStorage::KEY_PASS_WARNING
                          : days >= 1 ? KeyStorage::KEY_PASS_CRITICAL
                                      : KeyStorage::KEY_PASS_EXPIRED)
            << days;
        EXPECT_LE(days, before);
        before = days;
        seen.insert(status);
    }
    EXPECT_THAT(seen, testing::SizeIs(4));

    days = 42;
    const auto key = container(now);
    EXPECT_EQ(KeyStorage::getPasswordSetTime(key, password), now);
    EXPECT_EQ(KeyStorage::getPasswordSetTime(std::string(904, 'k'), password), -1);
    EXPECT_EQ(KeyStorage::getPasswordSetTime(std::string(905, 'k'), password), -2);
    EXPECT_EQ(KeyStorage::getPasswordSetTime(key, std::string("wrong")), -3);
    EXPECT_EQ(KeyStorage::getPasswdExpStatus(key, std::string("wrong"), days),
              KeyStorage::KEY_PASS_UNDEFINED);
    EXPECT_EQ(days, 42);
}

TEST(KeyPassword, LastsAsLongInEveryPlace) {
    std::vector<int> days;
    for (const char* zone : {"UTC", "Asia/Kamchatka", "America/Adak"}) {
        setenv("TZ", zone, 1);
        tzset();
        // Some hours later no change of the clocks makes another number of days.
        days.push_back(KeyStorage::passwdRemainingDays(platform::time() + day / 2));
    }
    EXPECT_THAT(days, testing::Each(days.front()));
}

}  // namespace
