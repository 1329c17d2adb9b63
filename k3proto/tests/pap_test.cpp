/*
 * Feeds packets written in hex to a PapNode, while the fixture, as its observer, records what the
 * node sends and answers. Each case plays its packets twice, before start(), when they must have
 * no effect, and after it.
 */
#include "k3proto/ppp/pap.h"

#include "k3proto/tests/clock.h"

using namespace PPP;

namespace {

struct PapTest : testing::Test, PapObserver {
    void sendPap(std::string_view packet) override { sent.push_back(toHex(packet)); }
    void onPapAnswer(bool accepted) override { answers.push_back(accepted); }

    std::vector<std::string> sent;
    std::vector<bool> answers;
};

TEST_F(PapTest, TakesTheFirstGoodAnswer) {
    // In 0201000500 the code is 2, the id 1, the length 5 and the message empty. The last case has
    // a message length beyond the packet, a missing message length, a foreign id and two wrong
    // codes.
    const struct {
        std::vector<const char*> packets;
        std::vector<bool> answers;
    } cases[] = {
        {{"0201000500"}, {true}},
        {{"0301000803626164", "0201000500"}, {false}},
        {{"0201000501", "02010004", "0202000500", "0101000500", "0401000500"}, {}},
    };
    for (const auto& [packets, expected] : cases) {
        PapNode pap(*this, "me", "secret");
        for (const char* packet : packets) pap.receive(fromHex(packet));
        // The exchange also empties the record for the next check.
        EXPECT_EQ(std::exchange(answers, {}), std::vector<bool>{});
        pap.start();
        // Length 0x0e is 14: 4 for the header, 1 + 2 for "me" and 1 + 6 for "secret".
        EXPECT_EQ(std::exchange(sent, {}),
                  std::vector<std::string>{"0101000e026d6506736563726574"});
        for (const char* packet : packets) pap.receive(fromHex(packet));
        EXPECT_EQ(std::exchange(answers, {}), expected);
    }
    // One byte holds the length, so 255 is the limit.
    EXPECT_DEATH(PapNode(*this, std::string(256, 'x'), ""), "Peer id is too long");
}

}  // namespace
