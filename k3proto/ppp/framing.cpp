#include "k3proto/ppp/framing.h"

#include <algorithm>
#include <array>
#include <utility>

namespace PPP {
namespace {

constexpr std::string_view frameStart = "\xff\x03";

constexpr char flag = 0x7e, escape = 0x7d, escapeBit = 0x20;
constexpr std::size_t fcsLength = 2;
constexpr std::size_t longestFrame = 2 * 65536;  // with every byte escaped

constexpr auto fcsTable = [] {
    std::array<std::uint16_t, 256> table{};
    for (unsigned i = 0; i < table.size(); ++i) {
        unsigned value = i;
        for (int bit = 0; bit < 8; ++bit) value = value >> 1 ^ (value & 1 ? 0x8408 : 0);
        table[i] = static_cast<std::uint16_t>(value);
    }
    return table;
}();

bool isControl(char byte) {
    return static_cast<unsigned char>(byte) < 0x20;
}

std::uint16_t checkSum(std::string_view frame) {
    return static_cast<std::uint16_t>(~calcFcs(frame));
}

/// Without the escapes, and without the control characters that the line put in.
std::string unescape(std::string_view bytes) {
    std::string frame;
    bool escaped = false;
    for (const char byte : bytes) {
        if (isControl(byte)) continue;
        if (byte == escape) {
            escaped = true;
            continue;
        }
        frame += escaped ? static_cast<char>(byte ^ escapeBit) : byte;
        escaped = false;
    }
    return frame;
}

}  // namespace

bool isKnown(Proto proto) {
    switch (proto) {
        case Proto::ip:
        case Proto::ipcp:
        case Proto::lcp:
        case Proto::pap:
        case Proto::eap:
            return true;
        case Proto::none:
            break;
    }
    return false;
}

void pack(const Frame& frame, std::string& out) {
    const auto proto = static_cast<std::uint16_t>(frame.proto);
    out += frameStart;
    out += static_cast<char>(proto >> 8);
    out += static_cast<char>(proto);
    out += frame.payload;
}

std::optional<Frame> unpackFrame(std::string_view bytes) {
    if (bytes.size() < frameHeader || !bytes.starts_with(frameStart)) return {};
    const auto proto = static_cast<Proto>(static_cast<unsigned char>(bytes[2]) << 8 |
                                          static_cast<unsigned char>(bytes[3]));
    if (!isKnown(proto)) return {};
    return Frame{proto, bytes.substr(frameHeader)};
}

std::uint16_t calcFcs(std::string_view bytes, std::uint16_t fcs) {
    for (const char byte : bytes)
        fcs = fcs >> 8 ^ fcsTable[(fcs ^ static_cast<unsigned char>(byte)) & 0xff];
    return fcs;
}

std::string toLine(std::string_view frame) {
    const std::uint16_t sum = checkSum(frame);
    const char fcs[fcsLength] = {static_cast<char>(sum), static_cast<char>(sum >> 8)};
    std::string line{flag};
    for (const std::string_view part : {frame, std::string_view(fcs, fcsLength)}) {
        for (const char byte : part) {
            if (isControl(byte) || byte == flag || byte == escape)
                line += {escape, static_cast<char>(byte ^ escapeBit)};
            else
                line += byte;
        }
    }
    return line += flag;
}

void LineReader::add(std::string_view bytes, const std::function<void(std::string_view)>& take) {
    for (auto end = bytes.find(flag); end != bytes.npos; end = bytes.find(flag)) {
        buffer_ += bytes.substr(0, end);
        bytes.remove_prefix(end + 1);
        const std::string line = std::exchange(buffer_, {});
        if (!std::exchange(synced_, true) || line.ends_with(escape)) continue;
        const std::string frame = unescape(line);
        if (frame.size() < frameHeader + fcsLength) continue;
        const std::string_view content(frame.data(), frame.size() - fcsLength);
        const std::uint16_t sum = checkSum(content);
        if (frame.ends_with(std::string{static_cast<char>(sum), static_cast<char>(sum >> 8)}))
            take(content);
    }
    buffer_ += bytes;
    // No frame is so long: what follows the next flag counts again.
    if (buffer_.size() > longestFrame) {
        buffer_.clear();
        synced_ = false;
    }
}

}  // namespace PPP
