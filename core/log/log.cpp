#include "core/log/log.h"

#include <unistd.h>

#include <algorithm>
#include <boost/format.hpp>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <iterator>
#include <locale>
#include <string_view>

#include "common/text.h"

namespace kvr::log {
namespace {

constexpr const char* priorities2names[] = {"EMERGENCY", "ALERT",  "CRITICAL", "ERROR",
                                            "WARNING",   "NOTICE", "INFO",     "DEBUG"};
constexpr int priorityBits = 7;

/// True while this thread is inside a target, and so holds the writer's lock.
thread_local bool insideTarget = false;

struct TargetScope {
    TargetScope() { insideTarget = true; }
    ~TargetScope() { insideTarget = false; }
};

std::string oneLine(std::string_view text) {
    std::string line;
    line.reserve(text.size());
    for (const char c : text) {
        if (c == '\n')
            line += "; ";
        else if (c != '\r')
            line += c;
    }
    return line;
}

/// Date and time, process and priority, each followed by a bar at a fixed column when the field is
/// short enough. What stands behind the seconds is no part of them: it only tells close records
/// apart.
std::string makeHeader(int priority) {
    using namespace std::chrono;
    const auto uptime = duration_cast<microseconds>(steady_clock::now().time_since_epoch()).count();
    std::string header = localTime(std::time(nullptr), "%F %T");

    const auto bar = [&](std::size_t column) {
        header += ' ';
        header.resize(std::max(header.size(), column), ' ');
        header += "| ";
    };
    header += '.' + std::to_string(uptime % 1'000'000);
    bar(27);
    header += std::to_string(getpid());
    bar(36);
    header += get_priority_name(priority);
    bar(48);
    return header;
}

}  // namespace

struct Message::Format : boost::format {
    // The process's locale would put separators into numbers.
    explicit Format(const std::string& text) : boost::format(text, std::locale::classic()) {}
};

Message::Message(int priority, int facility, const std::string& format, const WriteFunction& writer)
    : code_(priority | facility), format_(std::make_unique<Format>(format)), writer_(writer) {}

Message::~Message() {
    if (!writer_) return;
    try {
        writer_(code_ & priorityBits, code_ & ~priorityBits, format_->str());
    } catch (const std::exception& error) {
        except(error);
    } catch (...) {
        // A target's own kind of exception. There is nobody left to tell.
    }
}

Message& Message::bind(const Argument& argument) {
    if (!writer_) return *this;
    try {
        *format_ % argument;
    } catch (const std::exception& error) {
        except(error);
    }
    return *this;
}

Message& Message::priority(int priority) {
    code_ = (code_ & ~priorityBits) | priority;
    return *this;
}

Message& Message::facility(int facility) {
    code_ = (code_ & priorityBits) | facility;
    return *this;
}

void Message::except(const std::exception& error) const {
    if (!writer_) return;
    try {
        writer_(1, code_ & ~priorityBits, std::string("Log exception: ") + error.what());
    } catch (...) {
        // The same target may have failed again, and destructors call this.
    }
}

Writer& Writer::app() {
    // Never destroyed, because static objects still log while the process ends. Its targets are
    // released.
    static Writer& writer = *[] {
        std::atexit([] { app().dropTargets(); });
        return new Writer;
    }();
    return writer;
}

Message Writer::makeMessage(int priority, int facility, const std::string& format) const {
    if (priority > threshold) return Message(priority, facility, format, {});
    return Message(priority, facility, format,
                   [this](int priority, int facility, std::string&& text) {
                       writeTargets(priority, facility, std::move(text));
                   });
}

Message Writer::makeMessage(int priority, const std::string& format) const {
    return makeMessage(priority, facility, format);
}

void Writer::addTarget(std::shared_ptr<Target> target) {
    const std::lock_guard lock(mutex_);
    const bool known = std::any_of(targets_.begin(), targets_.end(), [&](const auto& present) {
        return present->id() == target->id();
    });
    if (!known) targets_.push_back(std::move(target));
}

void Writer::dropTargets() {
    std::list<std::shared_ptr<Target>> released;  // after the lock: a target may log while it goes
    const std::lock_guard lock(mutex_);
    released.swap(targets_);
}

void Writer::writeTargets(int priority, int facility, std::string&& text) const {
    if (insideTarget) return;
    const std::string line = oneLine(text);
    const std::string header = withHeader ? makeHeader(priority) : std::string();

    const std::lock_guard lock(mutex_);
    const TargetScope scope;
    for (const auto& target : targets_) target->write(priority | facility, line, header);
}

Message emergency(const std::string& format) {
    return Writer::app().makeMessage(0, format);
}
Message alert(const std::string& format) {
    return Writer::app().makeMessage(1, format);
}
Message critical(const std::string& format) {
    return Writer::app().makeMessage(2, format);
}
Message error(const std::string& format) {
    return Writer::app().makeMessage(3, format);
}
Message warning(const std::string& format) {
    return Writer::app().makeMessage(4, format);
}
Message notice(const std::string& format) {
    return Writer::app().makeMessage(5, format);
}
Message info(const std::string& format) {
    return Writer::app().makeMessage(6, format);
}
Message debug(const std::string& format) {
    return Writer::app().makeMessage(7, format);
}

Writer& options() {
    return Writer::app().setOptions();
}
void add_target(std::shared_ptr<Target> target) {
    Writer::app().addTarget(std::move(target));
}
void drop_targets() {
    Writer::app().dropTargets();
}

const char* get_priority_name(int priority) {
    return priorities2names[priority & priorityBits];
}

int get_priority_code(const char* name) {
    const auto found =
        std::find(std::begin(priorities2names), std::end(priorities2names), std::string_view(name));
    return found == std::end(priorities2names) ? -1 : static_cast<int>(found - priorities2names);
}

}  // namespace kvr::log
