// The keys, masks and passwords that every copy of the system shares, read from one settings file.
//
// The file is the first of
//   the one named by the environment variable KVR_KEYS_FILE (ignored in privileged programs),
//   /etc/kvr/keys.conf,
//   the installed default, share/kvr/keys.conf (common/installed.h),
// and holds lines "name = value"; "#" starts a comment line. It is read once, at the first
// question. A missing name or a value of another length is an error: no key is ever invented.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <stdexcept>
#include <string_view>

namespace kvr::keyfile {

/// Says which file and which key are at fault.
class Error : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// Throws when there is no such file, for programs that want to say so before anything else.
void demand();

/// The value as it stands in the file, which must have `length` characters. Valid for the process's
/// life.
std::string_view text(std::string_view name, std::size_t length);

/// A value written in hexadecimal, decoded into all of `out`.
void read(std::string_view name, std::span<std::uint8_t> out);

template <std::size_t Size>
std::array<std::uint8_t, Size> bytes(std::string_view name) {
    std::array<std::uint8_t, Size> value;
    read(name, value);
    return value;
}

}  // namespace kvr::keyfile
