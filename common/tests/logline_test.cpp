#include "common/logline.h"

#include <gmock/gmock.h>
#include <unistd.h>

namespace {

TEST(LogLine, SaysWhenWhoAndWhat) {
    char process[16];
    std::snprintf(process, sizeof process, "%5d", getpid());
    EXPECT_EQ(kvr::logLine('!', "no way", false), process + std::string(" ! no way"));
    EXPECT_THAT(kvr::logLine(' ', "x"),
                testing::MatchesRegex(" *[0-9]+ \\[ [0-9]+:[0-9]+:[0-9]+\\.[0-9]+ \\]   x"));
}

}  // namespace
