#include "platform/crashreports.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace {

TEST(CrashReports, TellNoCommandLines) {
    const fs::path folder = fs::path(testing::TempDir()) / ("crashes-" + std::to_string(getpid()));
    fs::create_directories(folder);
    setenv("PATH", folder.c_str(), 1);
    EXPECT_EQ(platform::crashReports(), std::nullopt);  // the program is missing

    std::ofstream(folder / "coredumpctl") << R"sh(#!/bin/sh
echo "           PID: 7 ($*)"
echo "  Command Line: kvr --password secret"
echo "    Executable: /usr/bin/kvr"
echo "No more" >&2
)sh";
    fs::permissions(folder / "coredumpctl", fs::perms(0755));
    EXPECT_EQ(platform::crashReports(),
              "           PID: 7 (info --no-pager COREDUMP_UID=" + std::to_string(getuid()) +
                  ")\n    Executable: /usr/bin/kvr\n");
    fs::remove_all(folder);
}

}  // namespace
