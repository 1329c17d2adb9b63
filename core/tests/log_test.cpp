#include "core/log/log.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <stdexcept>
#include <thread>
#include <vector>

using namespace kvr;
using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::Field;
using testing::IsEmpty;
using testing::MatchesRegex;
using testing::SizeIs;
using testing::StartsWith;

namespace {

struct Record {
    int code;
    std::string text, header;
    friend std::ostream& operator<<(std::ostream& out, const Record& record) {
        return out << record.code << ' ' << record.text;
    }
};

auto record(int code, testing::Matcher<std::string> text) {
    return AllOf(Field(&Record::code, code), Field(&Record::text, text));
}

struct Memory final : log::Target {
    std::string id() const override { return name; }
    void write(int code, const std::string& text, const std::string& header) override {
        records.push_back({code, text, header});
        if (then) then();
    }
    std::string name = "memory";
    std::vector<Record> records;
    std::function<void()> then;
};

/// Static objects may log after everything else of the process has gone; the end of this program
/// proves it.
struct LastWords {
    ~LastWords() { log::error("%s") % "static objects have the last word"; }
} lastWords;

class Log : public testing::Test {
protected:
    Log() { log::add_target(memory); }
    ~Log() override {
        log::drop_targets();
        log::options().threshold = 6;
        log::options().withHeader = true;
    }
    std::shared_ptr<Memory> memory = std::make_shared<Memory>();
    std::vector<Record>& records = memory->records;
};

TEST_F(Log, RecordsReachTheTargetAsOneLineWithAHeader) {
    log::info("a\nb\r\n%s %d %s") % "c" % 1234567 % std::string("d");
    log::error("%s").facility(136) % true;
    log::notice("moved").priority(4);
    EXPECT_THAT(records, ElementsAre(record(134, "a; b; c 1234567 d"), record(139, "1"),
                                     record(132, "moved")));

    const std::string header = records.at(0).header;
    EXPECT_THAT(header, MatchesRegex("[0-9]{4}-[0-9]{2}-[0-9]{2} [0-9:]{8}\\.[0-9]{1,6} +\\| " +
                                     std::to_string(getpid()) + " +\\| INFO +\\| "));
    EXPECT_EQ(header.find('|'), 27u);
    EXPECT_EQ(header.rfind('|'), 48u);

    log::options().withHeader = false;
    log::info("bare");
    EXPECT_EQ(records.back().header, "");
}

TEST_F(Log, TheThresholdCountsWhenTheRecordIsMade) {
    {
        log::Message late = log::debug("%s");
        log::options().threshold = 7;
        late.priority(0) % "too late";
        late % "an error of a dropped record";
    }
    EXPECT_THAT(records, IsEmpty());
    log::debug("in time");
    EXPECT_THAT(records, ElementsAre(record(135, "in time")));
}

TEST_F(Log, FormatErrorsBecomeAlerts) {
    log::info("%s") % "kept" % "surplus";
    log::info("%s and %s") % "lonely";
    EXPECT_THAT(records,
                ElementsAre(record(129, StartsWith("Log exception: ")), record(134, "kept"),
                            record(129, StartsWith("Log exception: "))));
    EXPECT_ANY_THROW(log::info("%"));
}

TEST_F(Log, ATargetMayThrowOrLog) {
    memory->then = [] { throw std::runtime_error("full"); };
    log::info("x");
    EXPECT_THAT(records, ElementsAre(record(134, "x"), record(129, "Log exception: full")));
    memory->then = [] { throw 1; };
    log::info("y");
    memory->then = [] { log::error("from inside"); };
    log::info("z");
    EXPECT_THAT(records, SizeIs(4));
}

TEST_F(Log, TargetsOfTheSameNameCountOnce) {
    const auto same = std::make_shared<Memory>(), other = std::make_shared<Memory>();
    other->name = "other";
    log::add_target(same);
    log::add_target(other);
    log::info("x");
    EXPECT_THAT(records, SizeIs(1));
    EXPECT_THAT(same->records, IsEmpty());
    EXPECT_THAT(other->records, SizeIs(1));
    log::drop_targets();
    log::add_target(same);
    log::info("y");
    EXPECT_THAT(records, SizeIs(1));
    EXPECT_THAT(same->records, SizeIs(1));
}

TEST_F(Log, ThreadsWriteOneAfterTheOther) {
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([] {
            for (int n = 0; n < 500; ++n) log::info("%d") % n;
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_THAT(records, SizeIs(2000));
}

TEST(LogPriorities, HaveNames) {
    for (int priority = 0; priority < 8; ++priority)
        EXPECT_EQ(log::get_priority_code(log::get_priority_name(priority)), priority);
    EXPECT_STREQ(log::get_priority_name(-1), "DEBUG");
    EXPECT_STREQ(log::get_priority_name(9), "ALERT");
    EXPECT_EQ(log::get_priority_code("debug"), -1);
}

}  // namespace
