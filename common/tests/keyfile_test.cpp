#include "common/keyfile.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

using namespace kvr;
using testing::HasSubstr;

namespace {

class KeyFileTest : public testing::Test {
protected:
    /// The file is read once for each process, so every case takes a process of its own.
    static void inChild(auto body) {
        EXPECT_EXIT((body(), std::exit(HasFailure())), testing::ExitedWithCode(0), "");
    }

    void useFile(std::string_view content) {
        path = std::filesystem::path(testing::TempDir()) / "keys-test.conf";
        std::ofstream(path) << content;
        setenv("KVR_KEYS_FILE", path.c_str(), 1);
    }
    ~KeyFileTest() override { std::filesystem::remove(path); }

    std::filesystem::path path;
};

std::string complaint(auto action) {
    try {
        action();
        return "none";
    } catch (const keyfile::Error& error) {
        return error.what();
    }
}

TEST_F(KeyFileTest, DefaultFileHoldsEveryKeyWithItsLength) {
    inChild([] {
        EXPECT_EQ(keyfile::text("profile_salt", 23), "qomerutivbyxnwpcegjzhor");
        EXPECT_EQ(keyfile::text("provider_container_text", 32), "KOPAVR317.904853162.BZYQMXTLA.JG");
        for (const char* name : {"proxy_mask", "stored_key", "mix_key", "profile_mac_key",
                                 "new_key", "internal_key", "legacy_record_key"})
            EXPECT_NO_THROW(keyfile::bytes<32>(name)) << name;
        EXPECT_NO_THROW(keyfile::bytes<16>("stored_iv"));
        for (const char* name : {"channel_key", "magic", "updater_public_key"})
            EXPECT_NO_THROW(keyfile::bytes<64>(name)) << name;
        EXPECT_NO_THROW(keyfile::text("password_mask", 172));
        EXPECT_NO_THROW(keyfile::text("seed_container_key", 32));
        EXPECT_NO_THROW(keyfile::text("seed_container_password", 44));
    });
}

TEST_F(KeyFileTest, ErrorsNameTheFileAndTheKey) {
    useFile("# comment\r\n\n  short = 0102 \r\nodd = 01020\nbad=0g\ntext = a = b\n");
    inChild([&] {
        EXPECT_EQ(keyfile::bytes<2>("short"), (std::array<std::uint8_t, 2>{1, 2}));
        EXPECT_EQ(keyfile::text("text", 5), "a = b");
        for (const char* name : {"missing", "short", "odd", "bad"})
            EXPECT_THAT(complaint([&] { keyfile::bytes<3>(name); }),
                        testing::AllOf(HasSubstr(path.native()), HasSubstr(name)));
        EXPECT_THAT(complaint([] { keyfile::text("text", 4); }), HasSubstr("4 characters"));
    });
}

TEST_F(KeyFileTest, ANamedFileThatIsMissingIsNotReplacedByAnother) {
    setenv("KVR_KEYS_FILE", "/nowhere/keys.conf", 1);
    inChild([] {
        EXPECT_THAT(complaint([] { keyfile::text("profile_salt", 23); }),
                    HasSubstr("/nowhere/keys.conf"));
    });
}

}  // namespace
