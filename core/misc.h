// Small functions that the stores, the commands and the programs share.
#pragma once

#include <cstdint>
#include <ctime>
#include <locale>
#include <string>

#include "common/api.h"

// --- texts

/// Without the characters of the set at its start and end.
KVR_API std::string trim(const std::string& text, const std::string& set);
/// Compares whole characters. Throws utf8::exception when either text is malformed.
KVR_API bool utf8StringContainsOneOf(const std::string& text, const std::string& set);
/// The name under which a store keeps an item, such as "00ff"; empty for a negative number.
KVR_API std::string indexToString(int index);
/// Widens byte by byte; does not decode.
KVR_API std::wstring widestring(const std::string& text, std::locale locale);

// --- time

/// Seconds since 1970.
KVR_API std::int64_t Time();
KVR_API std::int64_t TimeDiff(std::int64_t start);  // from then to now
KVR_API std::int64_t utc_time_to_seconds(const std::tm* utc);
/// The local time in a format of strftime; empty when it has more than 63 characters.
KVR_API std::string getCurTimeStr(const std::string& format);
/// The local time and a count of microseconds that tells apart what happens within a second. The
/// count has its own beginning: it does not continue the second.
KVR_API std::string getHiResTimeStr();
/// 0 after the whole time, -1 when a signal ended it early.
KVR_API int portableUSleep(long seconds, long microseconds);

// --- files and network

/// Makes a directory and those above it. 0, or -1 when that fails or the path has more than 255
/// characters.
KVR_API int mkdir_p(const std::string& path, std::uint16_t mode);
/// 0: the outside can be reached, 1: it cannot, 2: unknown.
KVR_API int checkNetworkReachability();

// --- passwords

/// 0: holds a character that passwords may not have, 1: weak, 2: good. A good password has a digit,
/// a small and a capital Latin letter, and a special character.
KVR_API int getPasswordComplexity(const std::string& password);
/// The same as a result code: -forbiddenInPassword, -passwordTooWeak or 0.
KVR_API int checkPasswordComplexity(const std::string& password);
