#include "common/ipaddress.h"

#include <gtest/gtest.h>

using kvr::parseIpAddress;

namespace {

TEST(IpAddress, DottedDecimalIsReadLeniently) {
    const struct {
        const char* text;
        std::uint32_t address;
    } cases[] = {
        {"192.168.0.1", 0xC0A80001}, {" 10. 0 .0.1 ", 0x0A000001},  {"10.1", 0x0A010000}, {"", 0},
        {"255.255.255.255", ~0u},    {"1.2.3.4 (VPN)", 0x01020304},
    };
    for (const auto& [text, expected] : cases) {
        std::uint32_t address = 7;
        EXPECT_TRUE(parseIpAddress(text, address)) << text;
        EXPECT_EQ(address, expected) << text;
    }
    EXPECT_EQ(kvr::dotted(0xC0A80001), "192.168.0.1");
    for (const char* text : {"192.168.0.256", "1.2.3.4.5", "1.2.x.4", "*.*.*.*", "host"}) {
        std::uint32_t address = 7;
        EXPECT_FALSE(parseIpAddress(text, address)) << text;
        EXPECT_EQ(address, 7u) << text;
    }
}

TEST(IpAddress, APortIsReadWhenItIsAskedFor) {
    std::uint32_t address = 7;
    std::uint16_t port = 7;
    EXPECT_TRUE(parseIpAddress("10.0.0.1", address, &port));
    EXPECT_EQ(port, 7);
    EXPECT_TRUE(parseIpAddress("10.0.0.2:8080", address, &port));
    EXPECT_EQ(address, 0x0A000002u);
    EXPECT_EQ(port, 8080);
    for (const char* text : {"10.0.0.3:70000", "10.0.0.3:-1", "10.0.0:1"})
        EXPECT_FALSE(parseIpAddress(text, address, &port)) << text;
    EXPECT_EQ(address, 0x0A000002u);
    EXPECT_EQ(port, 8080);
}

}  // namespace
