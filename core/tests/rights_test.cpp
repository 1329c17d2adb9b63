#include "core/users/rights.h"

#include "common/tests/ownroot.h"
#include "core/log/targets.h"
#include "core/users/safefile.h"

namespace {

constexpr uid_t ann = 1001;

class RightsTest : public OwnRoot {
protected:
    void SetUp() override {
        OwnRoot::SetUp();
        if (IsSkipped()) return;
        write("/etc/passwd", "root:x:0:0::/root:/bin/sh\nann:x:1001:1001::/home/ann:/bin/sh\n");
        write("/etc/group", "ann:x:1001:\noffice:x:2000:ann\n");
    }
    static void make(const char* path, uid_t user, gid_t group, mode_t mode) {
        write(path, "text");
        ASSERT_EQ(chown(path, user, group), 0);
        ASSERT_EQ(chmod(path, mode), 0);
    }
};

TEST_F(RightsTest, TheSystemRefusesWhatItWouldRefuseTheUser) {
    make("/own", ann, ann, 0600);
    make("/groups", 0, 2000, 0640);
    make("/roots", 0, 0, 0640);
    make("/others", 1002, ann - 1, 0600);
    const auto read = [](const char* path) { return safefile::readFile(path); };
    for (const char* path : {"/own", "/groups"})
        EXPECT_EQ(kvr::asUser("ann", [&] { return read(path); }), "text") << path;
    for (const char* path : {"/roots", "/others"}) {
        EXPECT_THROW(kvr::asUser("ann", [&] { return read(path); }), safefile::OpenError) << path;
        EXPECT_EQ(kvr::asUser("root", [&] { return read(path); }), "text") << path;
        EXPECT_EQ(read(path), "text") << "this thread keeps its rights";
    }
    EXPECT_THROW(kvr::asUser("nobody", [&] { return read("/own"); }), std::runtime_error);
}

TEST_F(RightsTest, WhatIsMadeBelongsToTheUser) {
    ASSERT_EQ(chmod("/", 0777), 0);
    kvr::asUser("ann", [] { safefile::replaceFile("/new", "text"); });
    EXPECT_EQ(status("/new").st_uid, ann);
    EXPECT_EQ(status("/new").st_gid, ann);
}

TEST_F(RightsTest, TheLogIsWrittenWithTheProcesssOwn) {
    make("/log", 0, 0, 0600);
    EXPECT_THROW(kvr::asUser("ann",
                             [] {
                                 kvr::log::targets::File("/log").write(0, " and a line", "");
                                 return safefile::readFile("/log");
                             }),
                 safefile::OpenError);
    EXPECT_EQ(read("/log"), "text and a line\n");
}

}  // namespace
