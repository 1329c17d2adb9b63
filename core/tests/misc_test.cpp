/*
 * Checks small helpers for text, time, directories and passwords by the results they return. The
 * text cases tell characters from bytes, since two different UTF-8 letters can share a byte. The
 * directory test works in a folder named after its process, so parallel runs keep apart, and
 * removes it at the end. The password test ties two functions together: the complexity number of
 * one goes with the result code of the other.
 */
#include "core/misc.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <utf8.h>

#include <filesystem>
#include <fstream>

#include "core/messages/codes.h"

namespace fs = std::filesystem;

namespace {

TEST(Misc, Texts) {
    EXPECT_EQ(trim("  a b\t", " \t"), "a b");
    EXPECT_EQ(trim(" \t ", " \t"), "");
    EXPECT_EQ(trim(" a ", ""), " a ");

    EXPECT_TRUE(utf8StringContainsOneOf("Иван", "xв"));
    EXPECT_FALSE(utf8StringContainsOneOf("Иван", "xП"));  // though both have the byte D0
    // Both strings hold a zero byte, kept by the explicit length 2, and still it must not count as
    // a shared character.
    EXPECT_FALSE(utf8StringContainsOneOf(std::string("a\0", 2), std::string("b\0", 2)));
    EXPECT_FALSE(utf8StringContainsOneOf("", "a"));
    EXPECT_THROW(utf8StringContainsOneOf("a\xD0", "a"), utf8::exception);
    EXPECT_THROW(utf8StringContainsOneOf("a", "\xFF"), utf8::exception);

    EXPECT_EQ(indexToString(0), "0000");
    EXPECT_EQ(indexToString(255), "00ff");
    EXPECT_EQ(indexToString(65535), "ffff");
    EXPECT_EQ(indexToString(-17), "");

    EXPECT_EQ(widestring("az", std::locale::classic()), L"az");
}

TEST(Misc, Times) {
    // The date takes 10 characters, the underscore 1 and the time 8, which makes 19.
    EXPECT_EQ(getCurTimeStr("%F_%T").size(), 19u);
    // A result of 64 characters is already too long and comes back empty, not cut short.
    EXPECT_EQ(getCurTimeStr(std::string(64, 'x')), "");
    EXPECT_EQ(getHiResTimeStr().find('.'), 19u);
    EXPECT_EQ(portableUSleep(0, 1), 0);
}

TEST(Misc, DirectoriesAreMadeWithThoseAbove) {
    const fs::path folder = fs::path(testing::TempDir()) / ("misc-" + std::to_string(getpid()));
    const fs::path before = fs::current_path();
    EXPECT_EQ(mkdir_p(folder / "a/b/", 0700), 0);
    EXPECT_EQ(fs::status(folder / "a").permissions(), fs::perms(0700));
    // Directories that exist count as success and keep their mode: 0700 stays although 0755 is
    // asked for.
    EXPECT_EQ(mkdir_p(folder / "a/b", 0755), 0);
    EXPECT_EQ(fs::status(folder / "a/b").permissions(), fs::perms(0700));

    fs::current_path(folder);
    EXPECT_EQ(mkdir_p("relative/c", 0755), 0);
    EXPECT_TRUE(fs::is_directory(folder / "relative/c"));
    // Leave the folder before it is removed below, or later tests would run in a directory that is
    // gone.
    fs::current_path(before);

    std::ofstream(folder / "file");
    EXPECT_EQ(mkdir_p(folder / "file", 0755), -1);
    EXPECT_EQ(mkdir_p(folder / "file/under", 0755), -1);
    EXPECT_EQ(mkdir_p("", 0755), -1);
    EXPECT_EQ(mkdir_p("/", 0755), 0);
    // The path means just /tmp, which exists, but its 5 + 251 = 256 characters are too many.
    EXPECT_EQ(mkdir_p("/tmp/" + std::string(251, '/'), 0755), -1);
    fs::remove_all(folder);
}

TEST(Misc, PasswordsNeedFourKindsOfCharacters) {
    // Complexity 0 goes with a forbidden character, 1 with a missing kind and 2 with an accepted
    // password. The lowercase letter, uppercase letter and digit of "aB1" need a fourth character
    // of another kind.
    const struct {
        std::string password;
        int complexity, code;
    } cases[] = {
        {"", 1, -kvr::result::passwordTooWeak},
        {"abc", 1, -kvr::result::passwordTooWeak},
        {"abcABC123", 1, -kvr::result::passwordTooWeak},
        {"aB1!", 2, 0},
        {"aB1№", 2, 0},
        {"aB1\\", 2, 0},
        {std::string("aB1\0", 4), 2, 0},
        {"aB1! ", 0, -kvr::result::forbiddenInPassword},
        {"aB1!`", 0, -kvr::result::forbiddenInPassword},
        {"aB1!ж", 0, -kvr::result::forbiddenInPassword},
        {"aB1▄", 0, -kvr::result::forbiddenInPassword},  // made of the same bytes as №
    };
    for (const auto& [password, complexity, code] : cases) {
        EXPECT_EQ(getPasswordComplexity(password), complexity) << password;
        EXPECT_EQ(checkPasswordComplexity(password), code) << password;
    }
    for (char c : std::string(":;\"',.<>?/\\{}[]~!@#$%^&*-_+=|()"))
        EXPECT_EQ(getPasswordComplexity(std::string("aB1") + c), 2) << c;
}

}  // namespace
