/*
 * Feeds IpConfig JSON text and checks what its accessors return and which packets it lets through.
 * Most cases take document(), change one field, dump it to text and load it with fromJsonString,
 * so a refusal can be put down to that field. mayPass then builds a bare IPv4 header and asks
 * validateIpPacket about its destination.
 */
#include "k4proto/connection/ip_config.h"

#include <gmock/gmock.h>

#include <array>
#include <nlohmann/json.hpp>

using namespace k4proto;
using nlohmann::json;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// 4294967040 is 0xFFFFFF00, which does not fit a signed 32-bit integer.
json document() {
    return {
        {"mask", 4294967040},
        {"clientAddress", "10.1.0.5"},
        {"serverAddress", "10.1.0.1"},
        {"primaryDns", "10.1.0.2"},
        {"secondaryDns", "100.0.0.0"},
        {"thirdDns", ""},
        {"blockUnprotectedConnections", true},
        {"routes", {{{"ip", "10.1.2.3"}, {"mask", 24}}, {{"ip", "172.16.0.1"}, {"mask", 32}}}},
        {"trustedNetworks", {{{"ip", "192.168.0.0"}, {"mask", 16}}}},
    };
}

// 0x45 is IP version 4 with a header of five 32-bit words, 20 bytes, and the destination address
// takes bytes 16 to 19. Numbers above 127 keep their bit pattern when they are copied into char.
bool mayPass(const IpConfig& config, std::array<int, 4> destination) {
    std::array<char, 20> packet{0x45};
    std::copy(destination.begin(), destination.end(), packet.begin() + 16);
    return config.validateIpPacket(packet.data(), packet.size());
}

MATCHER_P2(RouteTo, ip, mask, "") {
    return arg.ip == ip && arg.mask == mask;
}

TEST(IpConfig, KeepsWhatTheGatewaySends) {
    IpConfig config;
    ASSERT_TRUE(config.fromJsonString(document().dump()));
    EXPECT_EQ(config.mask(), 0xFFFFFF00);
    EXPECT_EQ(config.clientAddress(), "10.1.0.5");
    EXPECT_EQ(config.serverAddress(), "10.1.0.1");
    EXPECT_THAT(config.dnsServers(), ElementsAre("10.1.0.2", ""));
    EXPECT_THAT(config.tunnelNets(),
                ElementsAre(RouteTo("10.1.2.3", 24), RouteTo("172.16.0.1", 32)));
    EXPECT_THAT(config.trustNets(), ElementsAre(RouteTo("192.168.0.0", 16)));
    EXPECT_TRUE(config.onlyProtectNet());

    // The next configuration takes the place of the first.
    auto next = document();
    // A list may be absent or null and then reads as empty, which must also clear what the first
    // configuration left.
    next.erase("routes");
    next["trustedNetworks"] = nullptr;
    ASSERT_TRUE(config.fromJsonString(next.dump()));
    EXPECT_THAT(config.dnsServers(), ElementsAre("10.1.0.2", ""));
    EXPECT_THAT(config.tunnelNets(), IsEmpty());
    EXPECT_THAT(config.trustNets(), IsEmpty());
    EXPECT_FALSE(mayPass(config, {10, 1, 2, 3}));
}

TEST(IpConfig, MasksAreNumbersOfAnyKind) {
    // Numbers are converted to 32 unsigned bits: -256 wraps to 0xFFFFFF00 and 24.9 loses its
    // fraction.
    const std::pair<json, std::uint32_t> masks[] = {
        {-256, 0xFFFFFF00}, {24.9, 24}, {true, 1}, {0, 0}};
    for (const auto& [value, mask] : masks) {
        auto sent = document();
        sent["mask"] = value;
        IpConfig config;
        EXPECT_TRUE(config.fromJsonString(sent.dump())) << value;
        EXPECT_EQ(config.mask(), mask) << value;
    }
}

TEST(IpConfig, RefusesWhatItCannotRead) {
    for (const char* text : {"", "{", "[]", "5", "null", "{}"})
        EXPECT_FALSE(IpConfig().fromJsonString(text)) << text;

    // Each value replaces one field of a good document. The flag refuses the number 1, although a
    // mask takes true, and null is refused for an address, although it is accepted for a whole
    // list.
    const std::pair<const char*, json> faults[] = {
        {"mask", "255.255.255.0"},
        {"clientAddress", 5},
        {"thirdDns", nullptr},
        {"blockUnprotectedConnections", 1},
        {"routes", "10.0.0.0"},
        {"routes", {{{"ip", "10.0.0.0"}}}},
        {"trustedNetworks", {{{"ip", nullptr}, {"mask", 8}}}},
    };
    for (const auto& [name, value] : faults) {
        auto sent = document();
        sent[name] = value;
        EXPECT_FALSE(IpConfig().fromJsonString(sent.dump())) << name << value;
    }
}

TEST(IpConfig, PacketsPassOnlyToProtectedNetworks) {
    const struct {
        const char* ip;
        int mask;
        std::array<int, 4> inside, outside;
    } routes[] = {
        {"10.1.2.3", 24, {10, 1, 2, 255}, {10, 1, 3, 0}},
        {"10.0.0.0", 8, {10, 255, 255, 255}, {11, 0, 0, 0}},
        {"200.1.2.3", 32, {200, 1, 2, 3}, {200, 1, 2, 2}},
        {"128.0.0.0", 1, {255, 255, 255, 255}, {127, 255, 255, 255}},
        {"somewhere", 8, {0, 255, 255, 255}, {1, 0, 0, 0}},
    };
    for (const auto& route : routes) {
        auto sent = document();
        sent["routes"] = {{{"ip", route.ip}, {"mask", route.mask}}};
        IpConfig config;
        EXPECT_TRUE(mayPass(config, route.outside));  // nothing is protected yet
        ASSERT_TRUE(config.fromJsonString(sent.dump()));
        EXPECT_TRUE(mayPass(config, route.inside)) << route.ip;
        EXPECT_FALSE(mayPass(config, route.outside)) << route.ip;
    }
    auto open = document();
    // A prefix of 0 leaves no bits to compare, so the route covers every IPv4 address.
    open["routes"] = {{{"ip", "10.0.0.0"}, {"mask", 0}}};
    IpConfig config;
    ASSERT_TRUE(config.fromJsonString(open.dump()));
    EXPECT_TRUE(mayPass(config, {255, 255, 255, 255}));

    // The upper four bits of the first byte hold the version, here 6. It is refused even though
    // the open route is still loaded.
    const std::array<char, 20> version6{0x60};
    EXPECT_FALSE(config.validateIpPacket(version6.data(), version6.size()));
}

}  // namespace
