// Help for console programs, which read from the terminal.
#pragma once

#include <string>

#include "common/api.h"

/// Reads a line without showing it. At most 63 characters count. False: the input is over, which is
/// no empty password.
KVR_API bool get_passwd(std::string& password);

/// One key press, without waiting for Enter and without showing it.
KVR_API int _getch();

/// As kvr::parseIpAddress: 0, or -1 for a malformed text. `port` may be null.
KVR_API int string2ipaddr(const char* text, unsigned int* address, unsigned short* port);

/// Whether the path leads to a file, not to a Rutoken.
KVR_API bool IsFS(const std::string& path);
