// PPP frames: FF 03, the protocol and what it says.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace PPP {

enum class Proto : std::uint16_t {
    none = 0,
    ip = 0x0021,
    ipcp = 0x8021,
    lcp = 0xC021,
    pap = 0xC023,
    eap = 0xC227,
};

bool isKnown(Proto proto);

struct Frame {
    Proto proto;
    std::string_view payload;
};

inline constexpr std::size_t frameHeader = 4;

/// Appends the frame.
void pack(const Frame& frame, std::string& out);
/// Nothing for anything but a frame of one of the protocols above.
std::optional<Frame> unpackFrame(std::string_view bytes);

/// How the frame travels where only bytes do (RFC 1662): between flags, with a check sum, and
/// without bytes that a line may take for its own.
std::string toLine(std::string_view frame);

/// Finds the frames again.
class LineReader {
public:
    /// Takes what came, cut anywhere. `take` gets each frame whose check sum is right.
    void add(std::string_view bytes, const std::function<void(std::string_view frame)>& take);

private:
    std::string buffer_;   // a frame that has not ended yet
    bool synced_ = false;  // whether a flag has come
};

/// RFC 1662's FCS-16, without the complement. It may go on from what it gave for bytes before.
std::uint16_t calcFcs(std::string_view bytes, std::uint16_t fcs = 0xffff);

}  // namespace PPP
