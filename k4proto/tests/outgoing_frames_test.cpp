/*
 * Checks how outgoing WebSocket frames are queued, handed out in batches and dropped when too many
 * wait. The frames carry a running one-byte number, so the payloads read back show which of them
 * survived and in what order. The result of a push tells whether a sleeping taker has to be woken.
 */
#include "k4proto/connection/outgoing_frames.h"

#include <gmock/gmock.h>

using k4proto::connection::OutgoingFrames;
using k4proto::ws::OpCode;

namespace {

/// Frames with one byte each, which counts them.
struct Queue : OutgoingFrames {
    bool push() {
        const unsigned char payload[] = {next++};
        return OutgoingFrames::push(OpCode::binary, payload);
    }
    /// The bytes of the next batches.
    std::vector<std::vector<int>> payloads() {
        std::vector<std::vector<int>> result;
        for (const auto& batch : take()) {
            auto& bytes = result.emplace_back();
            // A frame is three bytes here, two of header and one of payload, so the payloads sit
            // at 2, 5, 8 and so on.
            for (std::size_t i = 2; i < batch.size(); i += 3) bytes.push_back(batch[i]);
        }
        return result;
    }
    unsigned char next = 0;
};

TEST(OutgoingFrames, LeaveInOrderEightInABatch) {
    using Batches = std::vector<std::vector<int>>;
    Queue queue;
    for (int i = 0; i < 20; ++i) EXPECT_FALSE(queue.push()) << "nobody has slept yet";
    EXPECT_EQ(
        queue.payloads(),
        (Batches{{0, 1, 2, 3, 4, 5, 6, 7}, {8, 9, 10, 11, 12, 13, 14, 15}, {16, 17, 18, 19}}));
    EXPECT_FALSE(queue.push());
    EXPECT_EQ(queue.payloads(), (Batches{{20}}));
    // A take that finds nothing marks the taker as asleep, so the next push returns true, and only
    // that one.
    EXPECT_EQ(queue.payloads(), Batches());
    EXPECT_TRUE(queue.push()) << "wakes the sleeper";
    EXPECT_FALSE(queue.push()) << "once";
    EXPECT_EQ(queue.payloads(), (Batches{{21, 22}}));
}

TEST(OutgoingFrames, AreDroppedOnceTooManyWait) {
    Queue queue;
    queue.push();
    queue.take();  // the ring no longer begins at its start
    // Numbers 1 to 1024 fit and the last six are dropped. Taking 16 batches of 8 then frees 128
    // places, so 1031 to 1158 get in and two more are lost.
    for (int i = 0; i < 1030; ++i) queue.push();
    EXPECT_THAT(queue.payloads(), testing::SizeIs(16));
    for (int i = 0; i < 130; ++i) queue.push();
    std::vector<int> left;
    for (auto batches = queue.payloads(); !batches.empty(); batches = queue.payloads())
        for (const auto& batch : batches) left.insert(left.end(), batch.begin(), batch.end());
    ASSERT_THAT(left, testing::SizeIs(1024));
    EXPECT_EQ(left[895], 1024 % 256);  // the last before the queue was full
    EXPECT_EQ(left[896], 1031 % 256);
}

}  // namespace
