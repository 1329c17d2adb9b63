/*
 * Checks where log lines go: to the receiver given to client::setOnLog, to a logger that a program
 * puts in place, or nowhere.
 */
#include "k4proto/log.h"

#include <gmock/gmock.h>
#include <spdlog/sinks/ostream_sink.h>

#include <sstream>
#include <thread>

#include "k4proto/client.h"

using namespace k4proto;
using testing::ElementsAre;
using testing::MatchesRegex;

namespace {

TEST(Log, LinesReachTheReceiverUntilItGoes) {
    std::vector<std::string> lines;
    log::info("lost");
    client::setOnLog([&](const char* line) { lines.push_back(line); });
    log::debug("k4proto_impl {}", 5);
    // Trace lies below the level that gets through, so the receiver sees the debug line alone.
    logger->trace("not wanted");
    // The receiver refers to a local variable, so it has to be removed before the test returns.
    client::setOnLog({});
    log::error("lost");
    EXPECT_THAT(lines, ElementsAre(MatchesRegex("\\[[0-9]{4}-[0-9]{2}-[0-9]{2} [0-9:]{8}\\.[0-9]{3}"
                                                "\\] \\[k4proto\\] \\[debug\\] k4proto_impl 5\n")));
}

TEST(Log, ThreadsLogAtTheSameTime) {
    // The receiver may be called from four threads at once, hence the atomic; 4 times 1000 lines
    // must arrive.
    std::atomic<int> lines = 0;
    client::setOnLog([&](const char*) { ++lines; });
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([] {
            for (int line = 0; line < 1000; ++line) log::info("line {}", line);
        });
    for (auto& thread : threads) thread.join();
    client::setOnLog({});
    EXPECT_EQ(lines, 4000);
}

TEST(Log, AProgramTakesTheLinesWithALoggerOfItsOwn) {
    std::ostringstream own;
    const auto before = logger;
    logger = std::make_shared<spdlog::logger>(
        "program", std::make_shared<spdlog::sinks::ostream_sink_mt>(own));
    // With another logger in place, nothing may reach this receiver.
    client::setOnLog([](const char* line) { ADD_FAILURE() << line; });
    log::warning("mine");
    EXPECT_THAT(own.str(), testing::HasSubstr("[program] [warning] mine"));

    // As at the end of the process, when static objects still log.
    log::close();
    // Logging after close() must do no harm, not even once a logger is back in place.
    log::warning("lost");
    logger = before;
    log::warning("lost too");
}

}  // namespace
