/*
 * Mostly thin wrappers over the C library and the platform, with two pieces of logic of their own:
 * grading passwords and making chains of directories. No function keeps state between calls.
 * Failures with directories are logged and returned as values, while malformed UTF-8 throws from
 * the conversion to code points.
 */
#include "core/misc.h"

#include <sys/select.h>
#include <sys/stat.h>
#include <utf8.h>

#include <cerrno>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <string_view>

#include "common/text.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "platform/network.h"

namespace {

/// The code points that a text holds, without U+0000.
std::u32string characters(const std::string& text) {
    std::u32string out;
    utf8::utf8to32(text.begin(), text.end(), std::back_inserter(out));
    // Otherwise a null in both texts would count as a character that they share.
    std::erase(out, U'\0');
    return out;
}

bool makeDirectory(const std::string& path, mode_t mode) {
    struct stat status;
    // stat follows links, so a link to a directory passes as one. mkdir is tried only when stat
    // fails.
    if (stat(path.c_str(), &status)) {
        if (mkdir(path.c_str(), mode) == 0) return true;
        const int error = errno;
        // Somebody else may just have made it.
        if (error == EEXIST && stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode))
            return true;
        kvr::log::debug("mkdir %s error %d") % path % error;
        return false;
    }
    if (!S_ISDIR(status.st_mode)) kvr::log::debug("%s is not a directory") % path;
    return S_ISDIR(status.st_mode);
}

}  // namespace

std::string trim(const std::string& text, const std::string& set) {
    return std::string(kvr::trim(text, set));
}

bool utf8StringContainsOneOf(const std::string& text, const std::string& set) {
    return characters(text).find_first_of(characters(set)) != std::u32string::npos;
}

std::string indexToString(int index) {
    // Eight hex digits hold the largest int, 7fffffff, and the ninth place ends the string. Four
    // digits are only a minimum: 70000 gives "11170".
    char name[9] = "";
    if (index >= 0) std::snprintf(name, sizeof name, "%04x", static_cast<unsigned>(index));
    return name;
}

std::wstring widestring(const std::string& text, std::locale locale) {
    std::wstring out(text.size(), L'\0');
    std::use_facet<std::ctype<wchar_t>>(locale).widen(text.data(), text.data() + text.size(),
                                                      out.data());
    return out;
}

std::int64_t Time() {
    return std::time(nullptr);
}

// Both ends come from the system clock, so setting it back can make the difference negative.
std::int64_t TimeDiff(std::int64_t start) {
    return Time() - start;
}

std::int64_t utc_time_to_seconds(const std::tm* utc) {
    std::tm time = *utc;  // timegm brings it into order
    return timegm(&time);
}

std::string getCurTimeStr(const std::string& format) {
    return kvr::localTime(std::time(nullptr), format.c_str());
}

std::string getHiResTimeStr() {
    using namespace std::chrono;
    const auto count = duration_cast<microseconds>(steady_clock::now().time_since_epoch()).count();
    return getCurTimeStr("%F_%T") + "." + std::to_string(count % 1'000'000);
}

int portableUSleep(long seconds, long microseconds) {
    timeval time{seconds, microseconds};
    // With no descriptors to watch, select does nothing but wait.
    return select(0, nullptr, nullptr, nullptr, &time);
}

int mkdir_p(const std::string& path, std::uint16_t mode) {
    if (path.empty() || path.size() > 255) {
        kvr::log::debug("dir_path.length() %lu") % path.size();
        return -1;
    }
    struct stat status;
    if (stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode)) {
        kvr::log::debug("dir_path %s is yet available") % path;
        return 0;
    }
    // One final slash goes, or the last directory would be visited twice.
    const std::string whole = path.substr(0, path.size() - path.ends_with('/'));
    // Parents come first: "/a/b" gives "/a", then "/a/b". Searching from end + 1 skips a leading
    // slash, and npos takes the whole path and ends the loop. The parents get the same mode, and a
    // failure midway leaves those already made.
    for (std::size_t end = 0; end != whole.npos;) {
        end = whole.find('/', end + 1);
        if (!makeDirectory(whole.substr(0, end), mode)) return -1;
    }
    return 0;
}

int checkNetworkReachability() {
    const platform::Reachability reachability = platform::networkReachability();
    if (reachability == platform::Reachability::Unknown)
        kvr::log::debug("Failed to get network reachability status");
    return static_cast<int>(reachability);
}

int getPasswordComplexity(const std::string& password) {
    using namespace std::string_view_literals;
    // The sv suffix keeps the null at the end in the set; a plain literal would stop before it.
    constexpr std::string_view special = ":;\"',.<>?/\\{}[]~!@#$%^&*-_+=|()\0"sv;
    constexpr std::string_view numero = "№";
    bool digit = false, small = false, capital = false, other = false;
    for (std::string_view rest = password; !rest.empty(); rest.remove_prefix(1)) {
        const char c = rest.front();
        if (c >= '0' && c <= '9') {
            digit = true;
        } else if (c >= 'a' && c <= 'z') {
            small = true;
        } else if (c >= 'A' && c <= 'Z') {
            capital = true;
        } else if (special.find(c) != special.npos) {
            other = true;
        } else if (rest.starts_with(numero)) {
            other = true;
            // The sign takes three bytes in UTF-8: two go here and the loop drops the third.
            rest.remove_prefix(numero.size() - 1);
        } else {
            // A space or a Cyrillic letter ends here, whatever came before it.
            return 0;
        }
    }
    // Length plays no part: "Aa1!" gives 2, "Aa1" gives 1, and so does an empty password.
    return digit && small && capital && other ? 2 : 1;
}

int checkPasswordComplexity(const std::string& password) {
    // Indexed by the complexity, so the order has to follow 0, 1, 2.
    constexpr int codes[] = {-kvr::result::forbiddenInPassword, -kvr::result::passwordTooWeak, 0};
    return codes[getPasswordComplexity(password)];
}
