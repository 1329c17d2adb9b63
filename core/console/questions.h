// Questions that the console programs ask on the terminal.
#pragma once

#include <cstdint>
#include <string>

#include "common/api.h"

/// In bytes, where there are few answers to choose from.
inline constexpr int longestAnswer = 64;

// The questions that answer a number answer kvr::result::terminatedByUser when input has ended.

/// Reads one line without showing it. False, and an empty password: there is none.
KVR_API bool getPasswd(std::string& password);
/// Asks for a PIN of at most 32 bytes unless `pin` holds one. It stays empty when none comes.
KVR_API void getPin(std::string& pin);

/// Asks until the answer is short enough and, if it is mandatory, there. False: input has ended.
KVR_API bool Input(std::string prompt, std::string& answer, bool mandatory,
                   std::uint32_t maxLength);
/// 1 for yes, 0 for no.
KVR_API int askYesNoCli(const std::string& question, bool mandatory, bool defaultYes);

/// Lets the user choose one of the key storages present, for import only those on removable media.
/// Returns its StorageType and fills what KeyStorage::Open needs.
KVR_API int GetKeyStorage(std::string& path, std::string& pin, bool forImport);
