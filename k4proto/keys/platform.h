// What the library asks of the operating system.
#pragma once

#include <cstddef>
#include <cstdint>

#include "common/api.h"

namespace crypto {

/// Unpredictable bytes for everything that need not come from the GOST generator. Cannot fail.
KVR_API void systemRandom(unsigned char* buffer, std::size_t size);

}  // namespace crypto

namespace platform {

/// Bytes that wait in the socket's send buffer; negative on failure.
KVR_API int getByteSndSockQ(int socket);
/// For sending and receiving. Answers what the system says of the latter.
KVR_API int setSockTimeout(int socket, int milliseconds);
/// The system's own settings serve; always 0.
KVR_API int setupKeepAlive(int socket);

/// Whether these bytes begin with the header of an IPv4 packet. Nothing else in it is examined;
/// `destination` may be null and receives the address in host byte order.
KVR_API bool isIpPacketValidPlatform(const char* packet, std::size_t length,
                                     std::uint32_t* destination);

/// Seconds since 1970 as the clock on the wall counts them: UTC plus the local offset. Key
/// containers keep the time of their password so.
KVR_API std::int64_t time();

}  // namespace platform
