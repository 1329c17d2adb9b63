/*
 * Thin wrappers around Linux and C library calls for random bytes, socket settings, IPv4 headers
 * and local time.
 */
#include "k4proto/keys/platform.h"

#include <arpa/inet.h>
#include <linux/sockios.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/time.h>

#include <cstdlib>
#include <cstring>
#include <ctime>
#include <stdexcept>

#include "k4proto/log.h"

void crypto::systemRandom(unsigned char* buffer, std::size_t size) {
    if (size > 0) arc4random_buf(buffer, size);  // never with null
}

namespace platform {

int getByteSndSockQ(int socket) {
    int waiting = 0;
    const int result = ioctl(socket, SIOCOUTQ, &waiting);
    return result < 0 ? result : waiting;
}

int setSockTimeout(int socket, int milliseconds) {
    // 2500 ms become 2 s and 500000 µs. 0 means no timeout, so calls may then block indefinitely.
    const timeval time{milliseconds / 1000, milliseconds % 1000 * 1000};
    setsockopt(socket, SOL_SOCKET, SO_SNDTIMEO, &time, sizeof time);
    return setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &time, sizeof time);
}

int setupKeepAlive(int) {
    return 0;
}

bool isIpPacketValidPlatform(const char* packet, std::size_t length, std::uint32_t* destination) {
    constexpr std::size_t header = 20, address = 16;
    if (length < header) {
        k4proto::log::error("isIpPacketValid,  wrong header size");
        return false;
    }
    // The upper half of the first byte is the version: 0x45 gives 4. Without the cast, bytes from
    // 0x80 up would turn negative where char is signed.
    const int version = static_cast<unsigned char>(packet[0]) >> 4;
    if (version != 4) {
        k4proto::log::error("isIpPacketValid,  wrong ip version: {} ", version);
        return false;
    }
    if (destination) {
        // The address may lie unaligned in the packet, hence memcpy; the length check guarantees
        // bytes 16 to 19.
        std::memcpy(destination, packet + address, sizeof *destination);
        *destination = ntohl(*destination);
    }
    return true;
}

std::int64_t time() {
    const std::time_t now = std::time(nullptr);
    std::tm local;
    if (!localtime_r(&now, &local))
        throw std::runtime_error("could not convert calendar time to local time");
    // At UTC+3, 1000 becomes 1000 + 10800 = 11800, so do not compare the result with plain
    // std::time.
    return now + local.tm_gmtoff;
}

}  // namespace platform
