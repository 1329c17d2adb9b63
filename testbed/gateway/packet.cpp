/*
 * Plays the far side of a network by turning a packet round in a copy, so that it travels back to
 * its sender.
 */
#include "testbed/gateway/packet.h"

#include <netinet/in.h>
#include <netinet/ip.h>
#include <netinet/ip_icmp.h>
#include <netinet/udp.h>

#include <utility>

namespace testbed {

std::optional<std::string> answerPacket(std::string_view packet) {
    std::string answer(packet);
    if (answer.size() < sizeof(iphdr) || answer[0] >> 4 != 4) return answer;

    // Swapped addresses and ports leave every checksum right.
    auto& ip = *reinterpret_cast<iphdr*>(answer.data());
    std::swap(ip.saddr, ip.daddr);
    if (ip.protocol != IPPROTO_UDP && ip.protocol != IPPROTO_ICMP) return std::nullopt;
    if (ntohs(ip.frag_off) & IP_OFFMASK) return answer;  // its beginning has told what it is

    const std::size_t header = ip.ihl * 4;
    // An ICMP echo header has 8 bytes as well, so this one check covers both protocols.
    if (answer.size() < header + sizeof(udphdr)) return std::nullopt;
    if (ip.protocol == IPPROTO_UDP) {
        auto& udp = *reinterpret_cast<udphdr*>(answer.data() + header);
        std::swap(udp.source, udp.dest);
        // After the swap, `source` is the port that the packet was sent to.
        return udp.source == htons(9) ? std::nullopt : std::optional(std::move(answer));
    }
    auto& icmp = *reinterpret_cast<icmphdr*>(answer.data() + header);
    if (icmp.type != ICMP_ECHO) return std::nullopt;
    icmp.type = ICMP_ECHOREPLY;
    // The type falls from 8 to 0, so the complemented sum grows by 0x0800, and a carry comes back
    // in at the bottom: 0xF900 gives 0x10100, stored as 0x0101.
    const unsigned sum = ntohs(icmp.checksum) + (ICMP_ECHO << 8);
    icmp.checksum = htons(static_cast<std::uint16_t>(sum + (sum >> 16)));
    return answer;
}

}  // namespace testbed
