#include "core/request/consoleentropy.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>

#include "core/messages/codes.h"
#include "core/request/ibuttonui.h"
#include "core/tests/terminaldialog.h"

using ConsoleEntropy::ConsoleEntropyGenerator;
using testing::HasSubstr;

namespace {

/// The exit code that stands for a seed; others are the negative result's last byte.
constexpr int seeded = 1;

int collect(int (ConsoleEntropyGenerator::*fill)(std::string&)) {
    std::string seed;
    const int result = (ConsoleEntropyGenerator().*fill)(seed);
    return result == 0 && seed.size() == 40 ? seeded : -result;
}

TEST(ConsoleEntropy, TypedSymbolsBecomeASeed) {
    TerminalDialog dialogs[] = {
        TerminalDialog([] { return collect(&ConsoleEntropyGenerator::fillEntropyV3); }),
        TerminalDialog([] { return collect(&ConsoleEntropyGenerator::fillEntropyV4); }),
    };
    for (TerminalDialog& dialog : dialogs) {
        const int keys = typeSymbols(dialog);
        EXPECT_EQ(dialog.result(), seeded);
        EXPECT_GT(keys, 30);
        EXPECT_LT(keys, 200);  // mostly some 36, but the generator may start over
    }
}

TEST(ConsoleEntropy, AWrongKeyCostsProgress) {
    TerminalDialog dialog([] { return collect(&ConsoleEntropyGenerator::fillEntropyV4); });
    const struct {
        bool right;
        int percentAfter;
    } keys[] = {{true, 2}, {true, 4}, {false, 2}, {false, 0}, {false, 0}, {true, 2}};
    EntropyPrompt prompt(dialog);
    EXPECT_EQ(prompt.percent, 0);
    for (const auto& key : keys) {
        dialog.type(key.right ? prompt.symbol : "ж");  // several bytes are one key
        prompt = EntropyPrompt(dialog);
        EXPECT_EQ(prompt.percent, key.percentAfter);
    }
    dialog.type("\x04");
    EXPECT_EQ(dialog.result(), -kvr::result::terminatedByUser % 256);
    EXPECT_TRUE(dialog.echoes());
}

TEST(RdtscReader, BitsThatDoNotVaryAreDropped) {
    const auto stickingBits = [](auto counter) {
        std::array<std::uint64_t, 25> samples;
        for (std::uint64_t i = 0; i < samples.size(); ++i) samples[i] = counter(i);
        return RdtscReader::calc_sticking_bits_count(samples);
    };
    EXPECT_EQ(stickingBits([](std::uint64_t i) { return i; }), 0);
    EXPECT_EQ(stickingBits([](std::uint64_t i) { return i * 128 + 3; }), 7);
    EXPECT_EQ(stickingBits([](std::uint64_t i) { return i << 63; }), 63);
    EXPECT_EQ(stickingBits([](std::uint64_t) { return 12345; }), 64);

    RdtscReader reader;
    EXPECT_GE(reader.cropped_bits_count(), 2);
    EXPECT_TRUE(reader.can_be_used());
    const std::uint64_t before = reader.value();
    EXPECT_LE(before, RdtscReader::raw_value() >> reader.cropped_bits_count());
    reader.stop();  // harmless before a start
}

TEST(iButtonUi, WaitsForTheIdentifier) {
    struct Reader : iButtonUi {
        explicit Reader(int attachedAt) : left(attachedAt) {}
        int checkiButton() const override { return --left > 0; }
        mutable int left;
    };
    for (const int attachedAt : {1, 5}) {
        testing::internal::CaptureStdout();
        EXPECT_EQ(Reader(attachedAt).askiButton(), 0);
        EXPECT_EQ(testing::internal::GetCapturedStdout(),
                  attachedAt == 1 ? "" : "Attach the identifier to the reader...\n");
    }
    testing::internal::CaptureStdout();
    EXPECT_EQ(Reader(20'000).askiButton(), -1);
    testing::internal::GetCapturedStdout();
}

}  // namespace
