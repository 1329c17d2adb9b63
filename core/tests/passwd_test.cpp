/*
 * Checks the container that keeps a password masked in memory, and the repeating mask used when a
 * password is handed out. Values go in through assign and are read back through the text helpers,
 * so a case compares plain strings. The raw bytes of the object are examined as well, to show that
 * the value does not stand there openly.
 */
#include "core/secrets/kvr_passwd.h"

#include <gtest/gtest.h>

#include "common/keyfile.h"

namespace {

std::string text(const KvrSecContainer& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

std::string text(const KvrPasswd& password) {
    // The container starts with other content, so a getter that appended or left it alone would be
    // noticed.
    KvrSecContainer out("old content");
    password.getPasswdContainer(out);
    return text(out);
}

TEST(KvrPasswd, HoldsUpTo65BytesAndRefusesMore) {
    KvrPasswd password;
    EXPECT_TRUE(password.isEmpty());
    EXPECT_EQ(text(password), "");
    // The lengths fall from 65 to 3 to 1, so a remainder of a longer value would show up in the
    // next one.
    for (const std::string& value : {std::string(65, 'x'), std::string("abc"), std::string("x")}) {
        EXPECT_TRUE(password.assign(KvrSecContainer(value)));
        EXPECT_EQ(text(password), value);
    }
    // A refused value must leave the earlier "x" in place.
    EXPECT_FALSE(password.assign(KvrSecContainer(std::string(66, 'y'))));
    EXPECT_EQ(text(password), "x");
    password.wipe();
    EXPECT_TRUE(password.isEmpty());
}

TEST(KvrPasswd, IsNeverPlainInMemoryNorMaskedTwiceTheSame) {
    const std::string value = "a password of 28 characters.";
    KvrPasswd password;
    password.assign(KvrSecContainer(value));
    KvrPasswd copy = password;
    EXPECT_EQ(text(copy), value);
    const auto memory = [](const KvrPasswd& object) {
        return std::string(reinterpret_cast<const char*>(&object), sizeof object);
    };
    EXPECT_EQ(memory(password).find(value), std::string::npos);
    // Both objects hold the same password, so different bytes mean that the copy was masked anew.
    EXPECT_NE(memory(password), memory(copy));
    copy.assign(KvrSecContainer("other"));
    EXPECT_EQ(text(password), value);
}

TEST(KvrPasswd, LeavesTheProcessCombinedWithTheSharedMask) {
    const std::string mask(kvr::keyfile::text("password_mask", 172));
    KvrPasswd password;
    password.assign(KvrSecContainer("abc"));
    KvrSecContainer masked;
    password.getConstMaskedPasswdContainer(masked);
    EXPECT_EQ(text(masked), applyMask(std::string("abc"), mask));
    // Applying the same mask a second time gives the plain text back.
    EXPECT_EQ(text(applyMask(masked, mask)), "abc");
}

TEST(ApplyMask, RepeatsTheMaskFromItsStart) {
    const std::string mask = "AQIE";  // 1, 2, 4
    // The character @ is 0x40: with 1, 2 and 4 it becomes A, B and D, and the fourth one starts
    // again with 1 and becomes A.
    EXPECT_EQ(applyMask(std::string("@@@@"), mask), "ABDA");
    EXPECT_EQ(applyMask(std::string("ABDA"), mask), "@@@@");
    EXPECT_THROW(applyMask(std::string("@"), "="), std::invalid_argument);
}

}  // namespace
