#include "common/ipaddress.h"

#include <arpa/inet.h>

#include <cstdlib>

namespace kvr {

bool parseIpAddress(std::string_view text, std::uint32_t& address, std::uint16_t* port) {
    std::uint32_t octets[4] = {};
    int current = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (c >= '0' && c <= '9') {
            octets[current] = octets[current] * 10 + static_cast<std::uint32_t>(c - '0');
            if (octets[current] > 255) return false;
        } else if (c == '.') {
            if (++current == 4) return false;
        } else if (c == ':' && current == 3 && port) {
            const long number = std::strtol(std::string(text.substr(i + 1)).c_str(), nullptr, 10);
            if (number < 0 || number > 65535) return false;
            *port = static_cast<std::uint16_t>(number);
            break;
        } else if (c != ' ' && current < 3) {
            return false;
        }
    }
    address = octets[0] << 24 | octets[1] << 16 | octets[2] << 8 | octets[3];
    return true;
}

std::string dotted(std::uint32_t address) {
    char text[INET_ADDRSTRLEN];
    const in_addr raw{htonl(address)};
    return inet_ntop(AF_INET, &raw, text, sizeof text);
}

}  // namespace kvr
