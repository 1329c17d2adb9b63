// The log of the process. A line is one expression, written when it ends:
//
//     kvr::log::error("Config::Load: %s (%d)") % path % errno;
//
// The text is a Boost.Format text. Records above the writer's threshold go nowhere; the others
// reach every target in turn, under one lock. What a target itself logs meanwhile is dropped.
#pragma once

#include <functional>
#include <iosfwd>
#include <list>
#include <memory>
#include <mutex>
#include <string>

#include "common/api.h"

namespace kvr::log {

/// Where records go. Held and released through std::shared_ptr, which knows the concrete type.
class Target {
public:
    /// Names the target; of two with the same id only the first is kept.
    virtual std::string id() const = 0;
    /// The first argument is the syslog priority and facility; the header is empty when none is
    /// wanted.
    virtual void write(int priorityAndFacility, const std::string& text,
                       const std::string& header) = 0;

protected:
    ~Target() = default;
};

/// Takes a finished record. Empty: the record goes nowhere.
using WriteFunction = std::function<void(int priority, int facility, std::string&& text)>;

/// One record. Filled with %, written when destroyed. Only its construction throws, at a malformed
/// format.
class KVR_API Message {
public:
    Message(int priority, int facility, const std::string& format, const WriteFunction& writer);
    Message(const Message&) = delete;
    Message& operator=(const Message&) = delete;
    ~Message();

    /// Binds the next argument.
    template <typename T>
    Message& operator%(const T& value) {
        return bind(
            {&value, [](std::ostream& out, const void* v) { out << *static_cast<const T*>(v); }});
    }
    template <std::size_t Size>
    Message& operator%(const char (&value)[Size]) {
        return *this % static_cast<const char*>(value);
    }

    Message& priority(int priority);
    Message& facility(int facility);
    /// Writes an exception at once, as an ALERT.
    void except(const std::exception& error) const;

private:
    struct Argument {
        const void* value;
        void (*print)(std::ostream&, const void*);
        friend std::ostream& operator<<(std::ostream& out, const Argument& argument) {
            argument.print(out, argument.value);
            return out;
        }
    };
    Message& bind(const Argument& argument);

    struct Format;  // keeps Boost.Format out of every file that logs
    int code_;      // priority in bits 0 to 2, facility above
    std::unique_ptr<Format> format_;
    WriteFunction writer_;
};

/// The writer of the process. Set its fields before other threads log.
class KVR_API Writer {
public:
    static Writer& app();

    bool withHeader = true;
    int threshold = 6;
    int facility = 128;  // LOCAL0

    Writer& setOptions() { return *this; }
    /// The threshold is applied here: changing it, or the record's priority, later makes no
    /// difference.
    Message makeMessage(int priority, int facility, const std::string& format) const;
    Message makeMessage(int priority, const std::string& format) const;
    void addTarget(std::shared_ptr<Target> target);
    void dropTargets();

    void writeTargets(int priority, int facility, std::string&& text) const;

private:
    mutable std::mutex mutex_;  // guards the targets and serialises their calls
    std::list<std::shared_ptr<Target>> targets_;
};

KVR_API Message emergency(const std::string& format);
KVR_API Message alert(const std::string& format);
KVR_API Message critical(const std::string& format);
KVR_API Message error(const std::string& format);
KVR_API Message warning(const std::string& format);
KVR_API Message notice(const std::string& format);
KVR_API Message info(const std::string& format);
KVR_API Message debug(const std::string& format);

KVR_API Writer& options();
KVR_API void add_target(std::shared_ptr<Target> target);
KVR_API void drop_targets();
/// Takes what the older gateways' tunnel engine logs into this log, under the facility LOCAL3.
KVR_API void reset_external_logger();
/// "EMERGENCY" to "DEBUG", by the low three bits.
KVR_API const char* get_priority_name(int priority);
/// 0 to 7, or -1 for any other text.
KVR_API int get_priority_code(const char* name);

}  // namespace kvr::log
