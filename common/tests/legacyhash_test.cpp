#include "common/legacyhash.h"

#include <gmock/gmock.h>

#include "common/hex.h"

using namespace kvr;
using namespace kvr::literals;

TEST(LegacyHash, MatchesTheStandardsAroundEveryPadding) {
    // The first digits of 1234567890... Lengths 0 and 80 are examples of the RFCs.
    constexpr struct {
        std::size_t length;
        LegacyDigest md4, md5;
    } cases[] = {
        {0, "31d6cfe0d16ae931b73c59d7e0c089c0"_hex, "d41d8cd98f00b204e9800998ecf8427e"_hex},
        {3, "c58cda49f00748a3bc0fcfa511d516cb"_hex, "202cb962ac59075b964b07152d234b70"_hex},
        {55, "f75ceb87e3be2cf77aca6d243716358d"_hex, "c9ccf168914a1bcfc3229f1948e67da0"_hex},
        {56, "5358cc01e39183943dd45986f64cfaa3"_hex, "49f193adce178490e34d1b3a4ec0064c"_hex},
        {64, "c30a2de7d6eb547b4ceb82d65e28c029"_hex, "eb6c4179c0a7c82cc2828c1e6338e165"_hex},
        {80, "e33b4ddc9c38f2199c3e7b164fcc0536"_hex, "57edf4a22be3c955ac49da2e2107b67a"_hex},
    };
    std::array<std::uint8_t, 80> digits;
    for (std::size_t i = 0; i < digits.size(); ++i)
        digits[i] = static_cast<std::uint8_t>('0' + (i + 1) % 10);
    for (const auto& [length, expected_md4, expected_md5] : cases) {
        const auto message = std::span(digits).first(length);
        EXPECT_EQ(md4(message), expected_md4) << length;
        EXPECT_EQ(md5(message), expected_md5) << length;
    }
}
