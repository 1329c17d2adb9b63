#include "core/log/log.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <spdlog/logger.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <condition_variable>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <thread>
#include <tuple>
#include <vector>

#include "common/tests/fulldisk.h"
#include "core/log/server.h"
#include "core/log/sink.h"
#include "core/log/targets.h"

namespace fs = std::filesystem;
using namespace kvr;
using namespace std::chrono_literals;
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

TEST_F(Log, TakesInWhatLibrariesLogThroughSpdlog) {
    spdlog::logger library("library", std::make_shared<log::Sink>());
    log::options().threshold = 7;
    library.set_level(spdlog::level::trace);
    library.warn("100% {}", 5);
    for (const auto level : {spdlog::level::trace, spdlog::level::debug, spdlog::level::info,
                             spdlog::level::err, spdlog::level::critical})
        library.log(level, "x");
    EXPECT_THAT(records, ElementsAre(record(164, "100% 5"), record(167, "x"), record(167, "x"),
                                     record(166, "x"), record(163, "x"), record(162, "x")));
}

TEST(LogPriorities, HaveNames) {
    for (int priority = 0; priority < 8; ++priority)
        EXPECT_EQ(log::get_priority_code(log::get_priority_name(priority)), priority);
    EXPECT_STREQ(log::get_priority_name(-1), "DEBUG");
    EXPECT_STREQ(log::get_priority_name(9), "ALERT");
    EXPECT_EQ(log::get_priority_code("debug"), -1);
}

class LogTargets : public testing::Test {
protected:
    LogTargets() : folder(fs::path(testing::TempDir()) / ("log-" + std::to_string(getpid()))) {
        fs::create_directories(folder);
    }
    ~LogTargets() override { fs::remove_all(folder); }

    std::string at(const char* name) const { return folder / name; }
    static std::string content(const std::string& path) {
        std::ostringstream text;
        text << std::ifstream(path).rdbuf();
        return text.str();
    }

    fs::path folder;
};

TEST_F(LogTargets, FilesGetOneLineForEachRecord) {
    log::targets::File file(at("log"));
    file.write(134, "one", "header | ");
    file.write(134, "", "");
    fs::rename(at("log"), at("log.1"));
    file.write(134, "two", "");
    EXPECT_EQ(content(at("log.1")), "header | one\n\n");
    EXPECT_EQ(content(at("log")), "two\n");
    EXPECT_EQ(fs::status(at("log")).permissions(), fs::perms(0644));

    fs::permissions(at("log"), fs::perms(0600));
    EXPECT_EQ(log::targets::File(at("log")).id(), "file:" + at("log"));
    EXPECT_EQ(fs::status(at("log")).permissions(), fs::perms(0644));
    log::targets::File(at("missing/log")).write(134, "dropped", "");
    EXPECT_FALSE(fs::exists(at("missing")));
}

TEST_F(LogTargets, WhoeverKeepsTheFileLockedHoldsNobodyUp) {
    log::targets::File file(at("log"));
    file.write(134, "one", "");
    const int reader = open(at("log").c_str(), O_RDONLY);
    ASSERT_EQ(flock(reader, LOCK_EX), 0);
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < 10; ++i) file.write(134, "more", "");
    EXPECT_LT(std::chrono::steady_clock::now() - start, 1s);
    EXPECT_EQ(std::ranges::count(content(at("log")), '\n'), 11);
    // Nor does the file grow for ever.
    fs::resize_file(at("log"), (128 << 20) + 1);
    file.write(134, "last", "");
    close(reader);
    EXPECT_EQ(fs::file_size(at("log")), 0u);
}

TEST_F(LogTargets, ALongFileMakesRoomOnceForANewOneWithItsRights) {
    constexpr std::uintmax_t longest = 64 << 20;
    log::targets::File file(at("log"));
    std::ofstream(at("log")).close();
    fs::resize_file(at("log"), longest + 1);
    ASSERT_EQ(chmod(at("log").c_str(), 0640), 0);
    ASSERT_TRUE(geteuid() != 0 || chown(at("log").c_str(), 1001, 1002) == 0);
    const auto rights = [&] {
        struct stat status {};
        stat(at("log").c_str(), &status);
        return std::tuple(status.st_mode, status.st_uid, status.st_gid);
    };
    const auto old = rights();
    {
        std::vector<std::jthread> writers;
        const int reader = open(at("log").c_str(), O_RDONLY);
        ASSERT_EQ(flock(reader, LOCK_EX), 0);
        for (int i = 0; i < 8; ++i)
            writers.emplace_back([file]() mutable { file.write(134, "new", ""); });
        std::this_thread::sleep_for(50ms);  // until all wait for the same file
        close(reader);
    }
    EXPECT_EQ(rights(), old);
    EXPECT_GT(fs::file_size(at("log.1")), longest);
    EXPECT_EQ(fs::file_size(at("log")) + fs::file_size(at("log.1")), longest + 1 + 8 * 4);
}

TEST_F(LogTargets, AFullDiskLeavesNoHalfLines) {
    log::targets::File file(at("log"));
    file.write(134, "old", "");
    {
        const FullDisk disk(100);
        file.write(134, std::string(200, 'x'), "header");
        file.write(134, "new", "");
    }
    EXPECT_EQ(content(at("log")), "old\nnew\n");
}

TEST_F(LogTargets, RootDoesNotLogThroughTheLinksOfAUser) {
    if (geteuid() != 0) GTEST_SKIP() << "only root acts for others";
    const safefile::Owner user{65534};
    std::ofstream(at("secret")) << "root's\n";
    fs::permissions(at("secret"), fs::perms(0600));
    fs::create_symlink(at("secret"), at("log"));
    log::targets::File(at("log"), user).write(134, "x", "");
    EXPECT_EQ(content(at("secret")), "root's\n");
    EXPECT_EQ(fs::status(at("secret")).permissions(), fs::perms(0600));
    log::targets::File(at("honest"), user).write(134, "x", "");
    EXPECT_EQ(content(at("honest")), "x\n");
}

TEST_F(LogTargets, AServiceThatDoesNotReadHoldsNobodyUp) {
    const UnixSocket service(at("socket"));
    log::targets::Daemon daemon(service.path());
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < 100; ++i) daemon.write(134, std::string(1000, 'x'), "header");
    EXPECT_LT(std::chrono::steady_clock::now() - start, 2s);

    log::targets::Daemon orphan(at("nobody"));
    orphan.write(134, "dropped", "header");
}

TEST_F(LogTargets, WithoutTheChannelKeyTheOthersGoOn) {
    // The key file is read once for each process: this needs one that starts anew.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(
        {
            setenv("KVR_KEYS_FILE", "/dev/null", 1);
            log::add_target(std::make_shared<log::targets::Daemon>());
            log::add_target(std::make_shared<log::targets::File>("/dev/stderr"));
            log::info("still here");
            std::exit(0);
        },
        testing::ExitedWithCode(0), "INFO +\\| still here");
}

TEST_F(LogTargets, ABrokenOffRecordDoesNotSpoilTheNext) {
    UnixSocket service(at("socket"));
    service.setTimeout(10000);
    log::targets::Daemon daemon(service.path(), 0ms);
    daemon.write(134, std::string(1000000, 'x'), "header");  // more than the queue holds
    Container datagram;
    std::string before, after;
    while (service.waitForData(0, 0) == 1) service.receiveDatagram(datagram, before);
    daemon.write(134, "text", "header");
    EXPECT_EQ(service.receiveDatagram(datagram, after), 4);
    EXPECT_NE(before, after);
}

TEST_F(LogTargets, TheSocketOfAProcessGoesWithIt) {
    UnixSocket service(at("socket"));
    service.setTimeout(10000);
    EXPECT_EXIT(
        {
            log::add_target(std::make_shared<log::targets::Daemon>(service.path()));
            log::info("bye");
            std::exit(0);
        },
        testing::ExitedWithCode(0), "");
    Container datagram;
    std::string sender;
    EXPECT_EQ(service.receiveDatagram(datagram, sender), 4);
    EXPECT_THAT(sender, StartsWith("/tmp/kvr_"));
    EXPECT_FALSE(fs::exists(sender));
}

/// Lets a test wait for what the server's thread writes.
struct Inbox final : log::Target {
    std::string id() const override { return "inbox"; }
    void write(int code, const std::string& text, const std::string& header) override {
        const std::lock_guard lock(mutex);
        records.push_back({code, text, header});
        arrived.notify_one();
        if (text == "throw") throw std::runtime_error("full");
    }
    std::vector<Record> wait(std::size_t count) {
        std::unique_lock lock(mutex);
        arrived.wait_for(lock, 10s, [&] { return records.size() >= count; });
        return records;
    }
    std::mutex mutex;
    std::condition_variable arrived;
    std::vector<Record> records;
};

class LogServer : public LogTargets {
protected:
    void send(const UnixSocket& sender, std::uint32_t number) const {
        Container data;
        data.Init(reinterpret_cast<const unsigned char*>(&number), sizeof number);
        sender.sendTo(data, at("socket"));
    }
    const std::shared_ptr<Inbox> inbox = std::make_shared<Inbox>();
};

TEST_F(LogServer, WritesWhatOtherProcessesLogIntoAFile) {
    const std::string text(300000, 'x');
    log::Server server(at("socket"), std::make_shared<log::targets::File>(at("log")));
    log::targets::Daemon(at("socket")).write(134, text, "header | ");
    for (int i = 0; i < 1000 && content(at("log")).size() < text.size(); ++i)
        std::this_thread::sleep_for(10ms);
    EXPECT_TRUE(content(at("log")) == "header | " + text + "\n");
}

TEST_F(LogServer, KeepsTheRecordsOfSeveralSendersApart) {
    log::Server server(at("socket"), inbox);
    const UnixSocket a(""), b("");
    const std::string longText(100000, 'b');
    send(a, 131);
    send(b, 134);
    a.sendStringTo("from a", at("socket"));
    b.sendStringTo(longText, at("socket"));
    b.sendStringTo("header b", at("socket"));
    a.sendStringTo("header a", at("socket"));
    const std::vector<Record> records = inbox->wait(2);
    ASSERT_THAT(records, ElementsAre(record(134, longText), record(131, "from a")));
    EXPECT_EQ(records[0].header, "header b");
    EXPECT_EQ(records[1].header, "header a");
}

TEST_F(LogServer, ARecordIsOneLine) {
    log::Server server(at("socket"), inbox);
    log::targets::Daemon(at("socket")).write(134, "mine\nsomebody else's", "header");
    EXPECT_THAT(inbox->wait(1), ElementsAre(record(134, "mine somebody else's")));
}

TEST_F(LogServer, EndsWithoutAComplaint) {
    const auto memory = std::make_shared<Memory>();
    log::add_target(memory);
    log::options().threshold = 7;
    {
        log::Server server(at("socket"), inbox);
        std::this_thread::sleep_for(20ms);  // until it waits
    }
    log::options().threshold = 6;
    log::drop_targets();
    EXPECT_THAT(memory->records, IsEmpty());
}

TEST_F(LogServer, SurvivesBadRecordsAndAFailingTarget) {
    log::Server server(at("socket"), inbox);
    const UnixSocket bad("");
    for (const std::uint32_t length : {0u, 0xffffffffu}) {
        send(bad, 134);
        send(bad, length);
    }
    bad.sendStringTo("a length, then more than a length", at("socket"));
    std::vector<std::unique_ptr<UnixSocket>> abandoned;
    for (int i = 0; i < 100; ++i)
        send(*abandoned.emplace_back(std::make_unique<UnixSocket>("")), 134);

    log::targets::Daemon good(at("socket"));
    good.write(134, "throw", "header");
    good.write(134, "good", "header");
    send(bad, 131);
    bad.sendStringTo("no header", at("socket"));
    send(bad, 0);
    EXPECT_THAT(inbox->wait(3),
                ElementsAre(record(134, "throw"), record(134, "good"), record(131, "no header")));
}

}  // namespace
