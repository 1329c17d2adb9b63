#include "core/log/reader.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <limits>
#include <sstream>

using namespace kvr::log;
using testing::ElementsAre;

namespace {

constexpr std::time_t forever = std::numeric_limits<std::time_t>::max();

class LogReader : public testing::Test {
protected:
    // Daylight saving time, so that summer differs from winter.
    LogReader() { setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1); }
    ~LogReader() override { unsetenv("TZ"); }

    template <typename Reader = kvr::log::Reader>
    static std::string show(const std::string& lines, const Reader::Filters& filters = all) {
        std::istringstream in(lines);
        std::ostringstream out;
        EXPECT_EQ(Reader(in, filters).output(out), 0);
        return out.str();
    }
    static const Reader::Filters all;
};
const Reader::Filters LogReader::all{"", {}, 0, forever};

TEST_F(LogReader, ShowsTheLinesOfALogFile) {
    EXPECT_EQ(show("2024-07-01 12:30:00.52     | 812    | INFO      | <alice> a | b |c\n"
                   "2024-01-01 12:30:00.520000 | 1234567 | ERROR     | plain > text\n"
                   "2024-01-01 12:30:00.1 |8| odd | <open\n"
                   "2024-01-01 12:30:00.1 | 8 | INFO\n"
                   "\n"
                   "unreadable | 8 | INFO | text\n"
                   "2024-01-01 12:30:00.1 | 8 | NOTICE | <bob>"),
              "2024-07-01 12:30:00 | INFO | alice | a | b |c\n"
              "2024-01-01 12:30:00 | ERROR | system | plain > text\n"
              "2024-01-01 12:30:00 | DEBUG | system | <open\n"
              "2024-01-01 12:30:00 | NOTICE | bob | \n");
    EXPECT_EQ(show(""), "");
}

TEST_F(LogReader, ShowsWhatTheFiltersLetPass) {
    const std::string lines =
        "2024-07-01 12:00:00.1 | 8 | INFO | <alice> 1\n"
        "2024-07-01 12:00:01.1 | 8 | ERROR | 2\n"
        "2024-07-01 12:00:02.1 | 8 | odd | <bob> 3\n";
    const auto shown = [&](const Reader::Filters& filters) {
        std::string numbers;
        std::istringstream in(lines);
        for (const Reader::Record& record : Reader(in, filters).getLogs()) numbers += record.text;
        return numbers;
    };
    EXPECT_EQ(shown({"alice", {}, 0, forever}), "1");
    EXPECT_EQ(shown({"root", {}, 0, forever}), "123");
    EXPECT_EQ(shown({"", {3, 6}, 0, forever}), "12");

    Reader::Filters filters = all;
    EXPECT_TRUE(filters.setStartTime("01.07.2024:12:00:01"));
    EXPECT_EQ(shown(filters), "23");
    EXPECT_TRUE(filters.setEndTime("1.7.2024:12:00:01"));
    EXPECT_EQ(shown(filters), "2");
    for (const char* text : {"", "2024-07-01 12:00:00", "01.07.2024"})
        EXPECT_FALSE(filters.setEndTime(text)) << text;
    EXPECT_EQ(shown(filters), "2");

    EXPECT_TRUE(filters.addPriority("INFO"));
    EXPECT_FALSE(filters.addPriority("info"));
    EXPECT_THAT(filters.priorities, ElementsAre(6));
}

TEST_F(LogReader, ShowsOlderLines) {
    EXPECT_EQ(
        show<LegacyReader>("01.07.2024 12:30:00 kvrd:   812 [ 12:30:00.000052 ] ! <alice> a: b\n"
                           "01.07.2024 12:30:00 kvrd:   812 [ 12:30:00.000052 ] D text\n"
                           "01.07.2024 12:30:00 kvrd:   812 [ 12:30:00.000052 ]   text\n"
                           "01.07.2024 12:30:00 kvrd: !\n"
                           "01.07.2024 12:30:00 kvrd: 812 [ 12:30\n"
                           "01.07.2024 12:30:00 kvrd\n"
                           "01.07.2024\n"),
        "2024-07-01 12:30:00 | ERROR | alice | a: b\n"
        "2024-07-01 12:30:00 | DEBUG | system |  text\n"
        "2024-07-01 12:30:00 | INFO | system |  text\n"
        "2024-07-01 12:30:00 | ERROR | system | \n");
}

}  // namespace
