#include "core/messages/general.h"

#include <array>
#include <cstdio>
#include <ctime>

#include "common/text.h"

namespace kvr::messages {

namespace {

constexpr const char* none = "---";

/// Keywords of the IP protocols by number.
using ProtoBook = std::array<const char*, 134>;

// Ten a line, so that line and column give the number.
// clang-format off
constexpr ProtoBook protoBook = {
    "IP", "ICMP", "IGMP", "GGP", "IP-ENCAP", "ST2", "TCP", "CBT", "EGP", "IGP",
    "BBN-RCC-MON", "NVP-II", "PUP", "ARGUS", "EMCON", "XNET", "CHAOS", "UDP", "MUX", "DCN-MEAS",
    "HMP", "PRM", "XNS-IDP", "TRUNK-1", "TRUNK-2", "LEAF-1", "LEAF-2", "RDP", "IRTP", "ISO-TP4",
    "NETBLT", "MFE-NSP", "MERIT-INP", "SEP", "3PC", "IDPR", "XTP", "DDP", "IDPR-CMTP", "TP++",
    "IL", "IPV6", "SDRP", "IPV6-ROUT", "IPV6-FRAG", "IDRP", "RSVP", "GRE", "MHRP", "BNA",
    "ESP", "AH", "I-NLSP", "SWIPE", "NARP", "MOBILE", "TLSP", "SKIP", "IPV6-ICMP", "IPV6-NONXT",
    "IPV6-OPTS", none, "CFTP", none, "SAT-EXPAK", "KRYPTOLAN", "RVD", "IPPC", none, "SAT-MON",
    "VISA", "IPCV", "CPNX", "CPHB", "WSN", "PVP", "BR-SAT-MON", "SUN-ND", "WB-MON", "WB-EXPAK",
    "ISO-IP", "VMTP", "SECURE-VMTP", "VINES", "TTP", "NSFNET-IGP", "DGP", "TCF", "EIGRP", "OSPFIGP",
    "Sprite-RPC", "LARP", "MTP", "AX.25", "IPIP", "MICP", "SCC-SP", "ETHERIP", "ENCAP", none,
    "GMTP", "IFMP", "PNNI", "PIM", "ARIS", "SCPS", "QNX", "A_N", "IPComp", "SNP",
    "Compaq-Peer", "IPX-in-IP", "VRRP", "PGM", none, "L2TP", "DDX", "IATP", "ST", "SRP",
    "UTI", "SMP", "SM", "PTP", "ISIS", "FIRE", "CRTP", "CRUDP", "SSCOPMCE", "IPLT",
    "SPS", "PIPE", "SCTP", "FC",
};
// clang-format on

}  // namespace

const char* yes_or_no(bool value) {
    return value ? Text("Yes")() : Text("No")();
}

const char* log_level(int level) {
    if (level >= 0 && level <= 3) return Text("Error")();
    return level == 4 ? Text("Warning")() : Text("Information")();
}

std::string ip_address(unsigned int address) {
    if (address == 0) return "*.*.*.*";
    std::string text = std::to_string(address >> 24);
    for (const int shift : {16, 8, 0}) text += '.' + std::to_string(address >> shift & 0xFF);
    return text;
}

const char* proto_name(unsigned int number) {
    if (number == 254) return "DIVERT";
    return number < protoBook.size() ? protoBook[number] : none;
}

std::string timestamp() {
    return localTime(std::time(nullptr), "%d.%m.%Y %H:%M:%S");
}

std::string datetime(long time) {
    return localTime(time, "%F %T");
}

std::string time_difference(long since) {
    const int seconds = static_cast<int>(std::time(nullptr) - since);
    char clock[40];
    std::snprintf(clock, sizeof clock, " %02d:%02d:%02d", seconds / 3600 % 24, seconds / 60 % 60,
                  seconds % 60);
    return std::to_string(seconds / 86400) + ' ' + Text("days")() + clock;
}

std::string uptime(long since) {
    return fill("uptime: %s", {time_difference(since)});
}

}  // namespace kvr::messages
