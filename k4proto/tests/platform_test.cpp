/*
 * Checks the helpers that depend on the operating system: reading an IPv4 header, socket time-outs
 * and queue sizes, and local time.
 */
#include "k4proto/keys/platform.h"

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <ctime>

namespace {

TEST(Platform, ReadsTheDestinationOfIpv4PacketsOnly) {
    // Version 4 and a header of five 32-bit words, which makes 20 bytes.
    char packet[20] = {0x45};
    packet[16] = 10, packet[19] = 7;
    std::uint32_t destination = 0;
    EXPECT_TRUE(platform::isIpPacketValidPlatform(packet, 20, &destination));
    EXPECT_EQ(destination, 0x0A000007u);
    EXPECT_TRUE(platform::isIpPacketValidPlatform(packet, 20, nullptr));
    EXPECT_FALSE(platform::isIpPacketValidPlatform(packet, 19, nullptr));
    packet[0] = 0x60;
    EXPECT_FALSE(platform::isIpPacketValidPlatform(packet, 20, nullptr));
}

TEST(Platform, SetsTimeOutsAndCountsWhatWaitsInASocket) {
    int sockets[2];
    ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, sockets), 0);
    EXPECT_EQ(platform::setSockTimeout(sockets[0], 2500), 0);
    for (const int option : {SO_SNDTIMEO, SO_RCVTIMEO}) {
        timeval time{};
        socklen_t size = sizeof time;
        getsockopt(sockets[0], SOL_SOCKET, option, &time, &size);
        EXPECT_EQ(time.tv_sec, 2);
        EXPECT_EQ(time.tv_usec, 500'000);
    }
    EXPECT_EQ(platform::getByteSndSockQ(sockets[0]), 0);
    EXPECT_EQ(write(sockets[0], "unread", 6), 6);
    // The kernel may count its own overhead along with the six bytes, hence no exact figure.
    EXPECT_GE(platform::getByteSndSockQ(sockets[0]), 6);
    close(sockets[0]);
    close(sockets[1]);
    EXPECT_LT(platform::getByteSndSockQ(sockets[0]), 0);
    EXPECT_LT(platform::setSockTimeout(sockets[0], 1), 0);
}

TEST(Platform, TimeIsWhatTheClockOnTheWallShows) {
    // POSIX zones have the sign reversed: EAST-3 is three hours ahead of UTC, or 10800 seconds.
    setenv("TZ", "EAST-3", 1);
    tzset();
    const std::time_t before = std::time(nullptr);
    const auto shown = platform::time();
    EXPECT_GE(shown, before + 10800);
    EXPECT_LE(shown, std::time(nullptr) + 10800);
}

}  // namespace
