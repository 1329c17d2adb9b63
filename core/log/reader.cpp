#include "core/log/reader.h"

#include <algorithm>
#include <istream>
#include <ostream>
#include <string_view>

#include "common/text.h"
#include "core/log/log.h"

namespace kvr::log {
namespace {

constexpr auto npos = std::string_view::npos;

std::time_t fromLocal(std::tm time) {
    time.tm_isdst = -1;  // summer or winter, as that day had it
    return std::mktime(&time);
}

/// Parts that cannot be read count as zero, so that an unreadable time lies before 1970.
std::time_t lenientTime(const std::string& text, const char* format) {
    std::tm time{};
    strptime(text.c_str(), format, &time);
    return fromLocal(time);
}

std::string_view from(std::string_view text, std::size_t position) {
    return text.substr(std::min(position, text.size()));
}

/// Splits "<user> text", whose "<" stands at `open`; false when there is no such user.
bool splitUser(std::string_view text, std::size_t open, Reader::Record& record) {
    const std::size_t close = open == npos ? npos : text.find('>', open);
    if (close == npos) return false;
    record.user = text.substr(open + 1, close - open - 1);
    record.text = from(text, close + 2);
    return true;
}

}  // namespace

std::string Reader::Record::getDateTime() const {
    return localTime(time, "%F %T");
}

bool Reader::Filters::addPriority(const std::string& name) {
    const int priority = get_priority_code(name.c_str());
    if (priority >= 0) priorities.insert(priority);
    return priority >= 0;
}

bool Reader::Filters::parseTime(const std::string& text, long& result) {
    std::tm time{};
    if (!strptime(text.c_str(), "%d.%m.%Y:%H:%M:%S", &time)) return false;
    result = fromLocal(time);
    return true;
}

bool Reader::Filters::setStartTime(const std::string& text) {
    return parseTime(text, start);
}

bool Reader::Filters::setEndTime(const std::string& text) {
    return parseTime(text, end);
}

Reader::Reader(std::istream& in, const Filters& filters) : in_(in), filters_(filters) {}

std::list<Reader::Record> Reader::getLogs() const {
    std::list<Record> records;
    for (std::string line; std::getline(in_, line);) {
        Record record{};
        if (parse(line, record) && filter(record)) records.push_back(std::move(record));
    }
    return records;
}

int Reader::output(std::ostream& out) const {
    for (const Record& record : getLogs())
        out << record.getDateTime() << " | " << get_priority_name(record.priority) << " | "
            << record.user << " | " << record.text << std::endl;
    return 0;
}

bool Reader::filter(const Record& record) const {
    if (record.time < filters_.start || record.time > filters_.end) return false;
    if (!filters_.priorities.empty() && !filters_.priorities.contains(record.priority))
        return false;
    return filters_.user.empty() || filters_.user == "root" || filters_.user == record.user;
}

bool Reader::parse(const std::string& line, Record& record) const {
    std::string_view fields[3];  // date and time, process, priority
    std::string_view rest(line);
    for (std::string_view& field : fields) {
        const std::size_t bar = rest.find('|');
        if (bar == npos) return false;
        field = trim(rest.substr(0, bar));
        rest.remove_prefix(bar + 1);
    }
    rest = trim(rest);

    record.time =
        lenientTime(std::string(fields[0].substr(0, fields[0].find('.'))), "%Y-%m-%d %H:%M:%S");
    record.priority = get_priority_code(std::string(fields[2]).c_str());
    if (!rest.starts_with('<') || !splitUser(rest, 0, record)) {
        record.user = "system";
        record.text = rest;
    }
    return true;
}

bool LegacyReader::parse(const std::string& line, Record& record) const {
    const std::size_t dateEnd = line.find(' ');
    const std::size_t timeEnd = dateEnd == npos ? npos : line.find(' ', dateEnd + 1);
    if (timeEnd == npos) return false;
    std::string_view message = std::string_view(line).substr(timeEnd + 1);
    const std::size_t sourceEnd = message.find(": ");
    if (message.size() < 3 || sourceEnd == npos) return false;
    message = from(message, message.find_first_not_of(' ', sourceEnd + 1));
    if (const std::size_t stamp = message.find("[ "); stamp != npos) {
        const std::size_t stampEnd = message.find(" ]", stamp);
        if (stampEnd == npos) return false;
        message = message.substr(stampEnd + 2);
    }

    record.time = lenientTime(line.substr(0, timeEnd), "%d.%m.%Y %H:%M:%S");
    const std::size_t space = message.find(' ');
    const std::string_view level = from(message, space + 1);  // no space: the first character
    record.priority = level.starts_with('!') ? 3 : level.starts_with('D') ? 7 : 6;
    if (space == npos || !splitUser(message, message.find('<', space), record)) {
        record.user = "system";
        record.text = from(level, 1);
    }
    return true;
}

}  // namespace kvr::log
