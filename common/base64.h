// Base64 with the standard alphabet: bytes kept in text files and in settings.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace kvr {

/// Filled up with "=" to whole groups of four, without line breaks.
std::string encode64(std::span<const unsigned char> bytes);

/// Never fails: reading ends at the first character outside the alphabet, "=" and line ends
/// included.
std::string decode64(std::string_view text);

/// The bytes of a certificate or a bundle given as text, with or without the lines around it.
/// Reading ends as in decode64.
std::vector<char> convertPEMtoDER(std::string text);

}  // namespace kvr
