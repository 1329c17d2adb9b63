#include "k3crypto/log.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include "common/require.h"

using testing::ElementsAre;
using testing::SizeIs;

namespace {

std::vector<std::string> lines;

TEST(Log, LivesFromTheFirstCreateToTheLastDestroy) {
    const auto note = [](const char* line) { lines.emplace_back(line); };
    Log::destroy();
    Log::create();
    Log::create();
    Log::setCallback(note);
    Log::destroy();
    Log::err("%s", std::string(5000, 'x').c_str());
    EXPECT_THAT(lines, ElementsAre(SizeIs(1023)));
    Log::destroy();
    Log::create();
    Log::err("to nobody");
    EXPECT_THAT(lines, SizeIs(1));
    Log::destroy();
    // The complaint stands on the standard output, which death tests don't read.
    EXPECT_EXIT((dup2(STDERR_FILENO, STDOUT_FILENO), Log::inf("x")),
                testing::KilledBySignal(SIGABRT),
                "void Log::inf.*'m_instance' failed: instance not created");
}

TEST(Require, HoldsInEveryBuild) {
    KVR_REQUIRE(lines.size() < 10);
    EXPECT_DEATH(KVR_REQUIRE(lines.size() > 10, "too few"),
                 "ASSERT at .*log_test.cpp:[0-9]+: lines.size\\(\\) > 10: too few\n");
}

}  // namespace
