// How PKCS#11 modules put things, in words.
#pragma once

#include <cstddef>
#include <string>

#include "common/api.h"

namespace P11Utils {

/// Logs which function of a module refused, and why.
KVR_API void PrintError(const std::string& function, unsigned long code);
/// Whether a function succeeded. Logs it otherwise.
bool succeeded(const char* function, unsigned long code);

/// A text field, which is padded with blanks.
KVR_API std::string CK2string(const unsigned char* bytes, std::size_t length);
/// The model that a JaCarta's own record of itself tells.
KVR_API std::string DecryptModel(const unsigned char* bytes, std::size_t length);
/// What users call a family of tokens.
KVR_API std::string p11TokenTypeStr(int tokenType);

}  // namespace P11Utils
