/*
 * Checks that an entropy seed and its timestamp, kept as encrypted JSON, come back from the file
 * as they were saved. The fixture provides a user and a home directory, and the settings find
 * their file by the user's name alone. One test goes through save and load, and another lets a
 * save fail. The last bypasses save and encrypts texts of its own to see what load accepts.
 */
#include "core/request/entropyseed.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "common/tests/fulldisk.h"
#include "common/tests/ownroot.h"
#include "core/crypto/twcrypt_wrapper/twcryptwrapper.h"

namespace {

constexpr const char* path = "/home/anna/.kvr/seed.dat";

class EntropySeed : public OwnRoot {
protected:
    void SetUp() override {
        OwnRoot::SetUp();
        // A skip in the base returns from the base's function only, so the rest has to be left out
        // here.
        if (IsSkipped()) return;
        write("/etc/passwd", "anna:x:1001:1002::/home/anna:/bin/sh\n");
        write("/home/anna/.profile", "");
        ASSERT_EQ(chown("/home/anna", 1001, 1002), 0);
    }

    /// A file whose content decrypts to the text.
    static void writeEncrypted(const std::string& text) {
        KvrSecContainer encrypted;
        ASSERT_EQ(TWCryptWrapper::gost15_encrypt_cfb_simple(KvrSecContainer(text), encrypted), 0);
        write(path, {reinterpret_cast<const char*>(encrypted.data()), encrypted.size()});
    }
};

// The length is given because the text starts with a zero byte, at which a plain C string would
// end.
const std::string seed("\0\xff 40 bytes, of which some are no text \x80", 40);

TEST_F(EntropySeed, ComesBackFromAFileThatOnlyItsUserReads) {
    EntropySeedSettings saved("anna");
    saved.seed = seed;
    saved.timestamp = 1'700'000'000;
    ASSERT_TRUE(saved.save());

    const struct stat file = status(path);
    EXPECT_EQ(file.st_mode & 07777, 0600u);
    EXPECT_EQ(file.st_uid, 1001u);
    EXPECT_EQ(file.st_gid, 1002u);
    // Encryption adds nothing to the length, and 40 bytes become 56 in Base64: 14 groups of four
    // characters, the last one padded.
    EXPECT_EQ(static_cast<std::size_t>(file.st_size),
              std::string(R"({"seed":"","timestamp":1700000000})").size() + 56);

    EntropySeedSettings loaded("anna");
    ASSERT_TRUE(loaded.load());
    EXPECT_EQ(loaded.seed, seed);
    EXPECT_EQ(loaded.timestamp, 1'700'000'000);
}

TEST_F(EntropySeed, SurvivesAFullDisk) {
    EntropySeedSettings settings("anna");
    settings.seed = seed;
    ASSERT_TRUE(settings.save());
    // Differs from what was saved, so the load below has to bring the old seed back from the file.
    settings.seed.assign(40, 'x');
    {
        const FullDisk disk(10);
        EXPECT_FALSE(settings.save());
    }
    ASSERT_TRUE(settings.load());
    EXPECT_EQ(settings.seed, seed);
}

TEST_F(EntropySeed, TakesWhatTheFormatAllowsAndNothingElse) {
    EntropySeedSettings settings("anna");
    EXPECT_FALSE(settings.load()) << "there is no file";

    const struct {
        const char* text;
        bool valid;
        const char* seed = "";
        std::int64_t timestamp = 0;
    } files[] = {
        {R"({"seed":"","timestamp":0})", true},
        {R"({"seed":"QUJD","timestamp":1.9})", true, "ABC", 1},
        {R"({"seed":"QUJD REVG","timestamp":-5})", true, "ABC", -5},
        {R"({"seed":"QUJD","timestamp":true,"more":[]})", true, "ABC", 1},
        {R"({"seed":"QUJD","timestamp":"123"})", false},
        {R"({"seed":"QUJD","timestamp":null})", false},
        {R"({"seed":"QUJD"})", false},
        {R"({"seed":1,"timestamp":1})", false},
        {R"(["seed","timestamp"])", false},
        {"no JSON, as under another key", false},
    };
    // Base64 ends at the first foreign character, so "QUJD REVG" gives ABC without DEF. Numbers
    // lose their fraction and true counts as 1, but a string or null is no timestamp.
    for (const auto& file : files) {
        SCOPED_TRACE(file.text);
        writeEncrypted(file.text);
        ASSERT_EQ(settings.load(), file.valid);
        if (!file.valid) continue;
        EXPECT_EQ(settings.seed, file.seed);
        EXPECT_EQ(settings.timestamp, file.timestamp);
    }
}

}  // namespace
