#include <string_view>

#include "core/log/log.h"
#include "k3crypto/log.h"

namespace kvr::log {
namespace {

constexpr int facility = 152;  // LOCAL3

/// The line is laid out as in common/logline.h.
void write(const char* line) {
    std::string_view rest = line;
    const auto time = rest.find(" [ "), end = rest.find(" ] ");
    if (time != rest.npos && end != rest.npos && rest.size() >= end + 6)
        rest.remove_prefix(end + 3);
    if (rest.size() < 3) return;
    const int priority = rest[0] == 'D' ? 7 : rest[0] == '!' ? 3 : 6;
    Writer::app().makeMessage(priority, facility, "%s") % rest.substr(2);
}

}  // namespace

void reset_external_logger() {
    Log::destroy();
    Log::create("kvr.log");
    Log::setCallback(write);
}

}  // namespace kvr::log
