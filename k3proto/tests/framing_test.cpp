/*
 * Checks that frames survive the way over a line of bytes and that damaged ones don't. pack puts
 * protocol and payload into a frame, toLine adds a checksum, escapes and flags, and LineReader
 * finds the frames again however the bytes are cut. unpackFrame then parts protocol from payload.
 * The reader keeps its state between calls, so the tests also check that it recovers after bad
 * input.
 */
#include "k3proto/ppp/framing.h"

#include "k3proto/tests/clock.h"

using namespace PPP;
using namespace std::string_literals;

namespace {

// The reader hands out views, so the frames are copied.
std::vector<std::string> read(LineReader& reader, std::string_view bytes) {
    std::vector<std::string> frames;
    reader.add(bytes, [&](std::string_view frame) { frames.emplace_back(frame); });
    return frames;
}

TEST(Framing, LinesCarryFrames) {
    EXPECT_EQ(static_cast<std::uint16_t>(~calcFcs("123456789")), 0x906e);  // RFC 1662's

    std::string frame;
    pack({Proto::lcp, fromHex("01 7d 7e 11 91")}, frame);
    const std::string line = toLine(frame);
    // An escaped byte is 7d and the byte xor 0x20: 01 becomes 7d 21 and 7e becomes 7d 5e, while 91
    // stays as it is.
    EXPECT_TRUE(line.starts_with(fromHex("7e ff7d23 c021 7d21 7d5d 7d5e 7d31 91")));
    EXPECT_EQ(line.back(), '\x7e');

    // Whatever precedes the first flag is dropped, and no frame comes before the closing one.
    for (std::size_t cut = 1; cut < line.size(); ++cut) {
        LineReader reader;
        EXPECT_TRUE(read(reader, "rubbish" + line.substr(0, cut)).empty());
        EXPECT_EQ(read(reader, line.substr(cut) + line), (std::vector{frame, frame}));
    }
}

TEST(Framing, LinesRefuseWhatIsDamaged) {
    std::string frame;
    pack({Proto::ipcp, "abc"}, frame);
    const std::string line = toLine(frame);

    LineReader reader;
    std::string noisy = line;  // the line's own control characters don't count
    // Place 5 lies behind the escape 7d 23 and doesn't split it.
    noisy.insert(5, "\x11\x13");
    EXPECT_EQ(read(reader, noisy), std::vector{frame});
    // Leaves out both flags.
    for (std::size_t i = 1; i + 1 < line.size(); ++i) {
        std::string damaged = line;
        damaged[i] ^= 0x40;
        EXPECT_TRUE(read(reader, damaged).empty()) << i;
    }
    // An escape right before the flag aborts the frame.
    EXPECT_TRUE(read(reader, line.substr(0, 8) + "\x7d\x7e"s).empty());
    EXPECT_TRUE(read(reader, std::string(1'000'000, 'x')).empty());
    // Neither the aborted frame nor the endless one may spoil the next line.
    EXPECT_EQ(read(reader, line), std::vector{frame});
}

TEST(Framing, FramesNeedAKnownProtocol) {
    EXPECT_EQ(unpackFrame(fromHex("ff03 c021 0506"))->payload, "\x05\x06");
    EXPECT_EQ(unpackFrame(fromHex("ff03 0021"))->proto, Proto::ip);
    // Too short, then a wrong control or address byte, then protocols that aren't known.
    for (const char* bytes : {"", "ff", "ff03c0", "ff04c021", "fe03c021", "ff030000", "ff03c223"})
        EXPECT_FALSE(unpackFrame(fromHex(bytes))) << bytes;
}

}  // namespace
