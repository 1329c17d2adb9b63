#include "k3crypto/log.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include "common/require.h"

using testing::MatchesRegex;
using testing::SizeIs;

namespace {

std::vector<std::string> lines;

[[gnu::format(printf, 3, 4)]] std::string form(Log::LogKind kind, Log::Params params,
                                               const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::string line = Log::formMessage(kind, params, format, arguments);
    va_end(arguments);
    return line;
}

TEST(Log, LinesSayWhenWhoAndWhat) {
    char process[16];
    std::snprintf(process, sizeof process, "%5d", getpid());
    EXPECT_EQ(form(Log::Error, {.time = false}, "no %s", "way"),
              process + std::string(" ! no way"));
    EXPECT_EQ(form(Log::Debug, {false, false}, "x"), "D x");
    EXPECT_THAT(form(Log::Information, {}, "x"),
                MatchesRegex(" *[0-9]+ \\[ [0-9]+:[0-9]+:[0-9]+\\.[0-9]+ \\]   x"));
    EXPECT_THAT(form(Log::Error, {}, "%s", std::string(5000, 'x').c_str()), SizeIs(1023));
}

TEST(Log, LivesFromTheFirstCreateToTheLastDestroy) {
    const auto note = [](const char* line) { lines.emplace_back(line); };
    Log::destroy();
    Log::create();
    Log::create();
    Log::setCallback(note);
    Log::destroy();
    Log::err("still there");
    EXPECT_THAT(lines, SizeIs(1));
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
