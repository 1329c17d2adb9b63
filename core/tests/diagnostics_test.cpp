#include "core/diagnostics.h"

#include <gmock/gmock.h>
#include <zip.h>

#include <map>
#include <stdexcept>

#include "common/tests/ownroot.h"

namespace fs = std::filesystem;
using kvr::diagnostics::Archive;
using testing::ElementsAre, testing::Key;

namespace {

using Entries = std::map<std::string, std::string>;

class DiagnosticsTest : public OwnRoot {
protected:
    static Entries entries(const char* path) {
        Entries out;
        zip_t* archive = zip_open(path, ZIP_RDONLY | ZIP_CHECKCONS, nullptr);
        EXPECT_TRUE(archive) << path;
        for (zip_int64_t i = 0; archive && i < zip_get_num_entries(archive, 0); ++i) {
            zip_stat_t status;
            EXPECT_EQ(zip_stat_index(archive, i, 0, &status), 0);
            std::string text(status.size, '\0');
            zip_file_t* file = zip_fopen_index(archive, i, 0);
            EXPECT_EQ(zip_fread(file, text.data(), text.size()), std::ssize(text)) << status.name;
            zip_fclose(file);
            out[status.name] = text;
        }
        if (archive) zip_discard(archive);
        return out;
    }
    static std::size_t files(const char* folder) {
        return std::distance(fs::directory_iterator(folder), {});
    }
};

TEST_F(DiagnosticsTest, FilesAndDirectoriesAreStoredUnderTheirNames) {
    write("/in/a", "A");
    write("/in/deep/er/b", "B");
    fs::create_symlink("a", "/in/link");
    write("/out/x.zip", "an older file");
    fs::permissions("/out/x.zip", fs::perms(0666));
    Archive archive("/out/x.zip");
    EXPECT_TRUE(archive.addDir("/in", "all"));
    EXPECT_TRUE(archive.addFile("/in/a", "same"));
    EXPECT_TRUE(archive.addFile("/in/deep/er/b", "same"));
    EXPECT_FALSE(archive.hasErrors());
    EXPECT_EQ(read("/out/x.zip"), "an older file");
    EXPECT_TRUE(archive.save());
    EXPECT_EQ(entries("/out/x.zip"), (Entries{{"all/", ""},
                                              {"all/a", "A"},
                                              {"all/deep/", ""},
                                              {"all/deep/er/", ""},
                                              {"all/deep/er/b", "B"},
                                              {"same", "B"}}));
    EXPECT_EQ(status("/out/x.zip").st_mode, S_IFREG | 0600u);
    EXPECT_EQ(files("/out"), 1u);
}

TEST_F(DiagnosticsTest, FilesMayGoGrowOrShrinkBeforeSaving) {
    const std::string longText(3 << 20, 'x');
    for (const char* name : {"/short", "/gone", "/grown", "/shrunk"})
        write(name, name == std::string("/short") ? "short" : longText);
    fs::create_directory("/out");
    {
        Archive archive("/out/x.zip");
        for (const char* name : {"short", "gone", "grown", "shrunk"})
            EXPECT_TRUE(archive.addFile(std::string("/") + name, name));
        fs::remove("/short");
        fs::remove("/gone");
        write("/grown", longText + "more");
        write("/shrunk", "rest");
    }  // saves
    EXPECT_EQ(
        entries("/out/x.zip"),
        (Entries{{"short", "short"}, {"gone", longText}, {"grown", longText}, {"shrunk", "rest"}}));
}

TEST_F(DiagnosticsTest, FailuresAreCollected) {
    Archive archive;
    EXPECT_EQ(archive.getLastError(), "");
    EXPECT_FALSE(archive.addFile("/missing", "m"));
    EXPECT_FALSE(archive.hasErrors());
    EXPECT_FALSE(archive.open("/nowhere/x.zip"));
    EXPECT_EQ(archive.getLastError(),
              "Can't open file: No such file or directory (/nowhere/x.zip)");
    fs::create_directory("/nowhere");
    EXPECT_TRUE(archive.open());
    EXPECT_FALSE(archive.hasErrors());
    EXPECT_FALSE(archive.addFile("/missing", "m"));
    EXPECT_EQ(archive.getLastError(), "No such file or directory (/missing)");
    EXPECT_FALSE(archive.addFile("/nowhere", "m"));
    EXPECT_EQ(archive.getLastError(), "Is a directory (/nowhere)");
    EXPECT_FALSE(archive.addDir("/missing", "m"));
    EXPECT_FALSE(archive.save());  // there is nothing in it
    EXPECT_EQ(files("/nowhere"), 0u);
}

TEST_F(DiagnosticsTest, ACallbackThatThrowsEndsSaving) {
    write("/out/x.zip", "an older file");
    write("/a", std::string(1 << 20, 'a'));
    Archive archive("/out/x.zip");
    archive.addFile("/a", "a");
    EXPECT_FALSE(
        archive.withProgressCallback([](double) { throw std::runtime_error("Canceled"); }).save());
    EXPECT_EQ(archive.getLastError(), "Canceled");
    static double done;
    EXPECT_TRUE(archive.withProgressCallback([](double now) { done = now; }).save());
    EXPECT_EQ(done, 1);
    EXPECT_THAT(entries("/out/x.zip"), ElementsAre(Key("a")));

    archive.open();
    archive.addFile("/a", "b");
    archive.discard();
    EXPECT_THAT(entries("/out/x.zip"), ElementsAre(Key("a")));
    EXPECT_EQ(files("/out"), 1u);
}

TEST_F(DiagnosticsTest, WhatIsGatheredHoldsNoPasswords) {
    const std::string settings = R"({"auth_login": "ann", "auth_password": "\"QQ\\)" +
                                 std::string(100000, 'Q') + R"(", "port": 1})";
    write("/etc/passwd", "root:x:0:0::/root:/bin/sh\n");
    write("/root/.kvr/cfg",
          "<C>\n\t<USER>ann</USER>\n\t<PROXY_PASSWORD>Q\nQ</PROXY_PASSWORD>\n\t<KEY>one</KEY>\n"
          "\t<KEY_PASSWORD>QQ</KEY_PASSWORD>\n\t<USER_PASSWORD>QQ</USER_PASSWORD>\n\t<KEY_PIN>QQ");
    write("/root/.kvr/settings.conf", "{}");
    write("/root/.kvr/cert/user/0000/cert", "C");
    write("/etc/kvr/settings-proxy-velt.json", settings);
    write("/etc/kvr/tls-servers.json", "<KEY_PIN>untouched</KEY_PIN>");
    write("/var/log/kvr.log", "log");
    write("/var/log/kvr.log.1", "older log");
    Archive archive("/x.zip");
    EXPECT_FALSE(kvr::diagnostics::gather(archive, false));
    EXPECT_TRUE(archive.save());
    const Entries found = entries("/x.zip");
    EXPECT_EQ(found.at("configuration"),
              "<C>\n\t<USER>ann</USER>\n\t<PROXY_PASSWORD></PROXY_PASSWORD>\n\t<KEY>one</KEY>\n"
              "\t<KEY_PASSWORD></KEY_PASSWORD>\n\t<USER_PASSWORD></USER_PASSWORD>\n\t<KEY_PIN>");
    EXPECT_EQ(found.at("etc-data/proxy-settings"),
              R"({"auth_login": "ann", "auth_password": "", "port": 1})");
    EXPECT_EQ(found.at("etc-data/tls-servers"), "<KEY_PIN>untouched</KEY_PIN>");
    EXPECT_EQ(found.at("certificates/user/0000/cert"), "C");
    EXPECT_EQ(found.at("kvr.log"), "log");
    EXPECT_EQ(found.at("kvr.log.1"), "older log");
}

TEST_F(DiagnosticsTest, EverythingMissingIsNamed) {
    write("/etc/passwd", "root:x:0:0::/root:/bin/sh\n");
    for (const char* file :
         {"/var/log/kvr.log", "/var/log/kvrtls.log", "/root/.kvr/cfg", "/root/.kvr/settings.conf",
          "/root/.kvr/protected-resources.json", "/root/.kvr/cert/a", "/etc/kvr/cert/a",
          "/etc/kvr/key/a", "/etc/kvr/settings-general.json", "/etc/kvr/settings-proxy-velt.json",
          "/etc/kvr/settings-tlsGlobal.json", "/etc/kvr/tls-servers.json"})
        write(file, "");
    Archive archive("/x.zip");
    EXPECT_TRUE(kvr::diagnostics::gather(archive, false)) << archive.getLastError();
    fs::remove("/etc/kvr/tls-servers.json");
    EXPECT_FALSE(kvr::diagnostics::gather(archive, false));
    EXPECT_EQ(archive.getLastError(), "No such file or directory (/etc/kvr/tls-servers.json)");
    EXPECT_FALSE(kvr::diagnostics::gather(archive, true));
    EXPECT_EQ(archive.getLastError(), "No such file or directory (coredumpctl)");
    archive.discard();
}

}  // namespace
