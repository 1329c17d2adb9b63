// Reads a log file back for display, as far as a set of filters lets its records pass.
#pragma once

#include <ctime>
#include <iosfwd>
#include <list>
#include <set>
#include <string>

#include "common/api.h"

namespace kvr::log {

/// Reads the lines that targets::File writes:
///
///     2024-07-01 12:30:00.52     | 812    | INFO      | <alice> text
///
/// A text that begins with a name in angle brackets speaks for that user, any other for "system".
class KVR_API Reader {
public:
    struct Record {
        int priority;  // 0 to 7, or -1
        std::time_t time;
        std::string user, text;

        std::string getDateTime() const;
    };

    struct Filters {
        std::string user;          // empty or "root": everybody's records and the system's
        std::set<int> priorities;  // empty: all
        std::time_t start, end;    // both included

        /// False, and nothing changed, when the text is none of the eight names.
        bool addPriority(const std::string& name);
        /// The form is 31.12.2024:23:59:59, in local time. False, and nothing changed, for any
        /// other.
        bool setStartTime(const std::string& text);
        bool setEndTime(const std::string& text);
        static bool parseTime(const std::string& text, long& result);
    };

    Reader(std::istream& in, const Filters& filters);
    virtual ~Reader() = default;

    /// The records of all remaining lines that are log lines and pass the filters.
    std::list<Record> getLogs() const;
    /// Prints them, and answers 0.
    int output(std::ostream& out) const;
    bool filter(const Record& record) const;
    /// False when the line is no log line.
    virtual bool parse(const std::string& line, Record& record) const;

private:
    std::istream& in_;
    const Filters filters_;
};

/// Reads the older lines, whose level is one character: "!" an error, "D" debugging, a space the
/// rest.
///
///     01.07.2024 12:30:00 kvrd:   812 [ 12:30:00.000052 ] ! <alice> text
class KVR_API LegacyReader : public Reader {
public:
    using Reader::Reader;
    bool parse(const std::string& line, Record& record) const override;
};

}  // namespace kvr::log
