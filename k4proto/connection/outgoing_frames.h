// Frames on their way to the gateway. Any thread puts them in, and one takes them out.
#pragma once

#include <array>
#include <cstddef>
#include <mutex>
#include <span>
#include <utility>
#include <vector>

#include "k4proto/connection/ws_protocol.h"

namespace k4proto::connection {

/// Each batch lies in one piece, ready to become one record of TLS.
class OutgoingFrames {
public:
    static constexpr std::size_t capacity = 1024;
    static constexpr std::size_t perBatch = 8;
    static constexpr std::size_t atOnce = 16;  // batches

    /// Queues a frame, or drops it when the queue is full. True: the taker sleeps and has to be
    /// woken.
    bool push(ws::OpCode opcode, std::span<const unsigned char> payload) {
        const std::lock_guard lock(mutex_);
        if (frames_ == capacity) return false;
        if (batches_ == 0 || inLast_ == perBatch) {
            ++batches_;
            inLast_ = 0;
        }
        ws::appendFrame(ring_[(first_ + batches_ - 1) % ring_.size()], opcode, payload);
        ++inLast_;
        ++frames_;
        return std::exchange(asleep_, false);
    }

    /// The next batches, valid until the next call. None: the taker may sleep.
    std::span<const std::vector<unsigned char>> take() {
        const std::lock_guard lock(mutex_);
        std::size_t count = 0;
        for (; count < taken_.size() && batches_ > 0; ++count) {
            taken_[count].clear();
            taken_[count].swap(ring_[first_]);
            first_ = (first_ + 1) % ring_.size();
            frames_ -= batches_ == 1 ? inLast_ : perBatch;
            --batches_;
        }
        asleep_ = count == 0;
        return std::span(taken_).first(count);
    }

private:
    std::mutex mutex_;
    std::array<std::vector<unsigned char>, capacity / perBatch> ring_;  // all but the last are full
    std::array<std::vector<unsigned char>, atOnce> taken_;
    std::size_t first_ = 0, batches_ = 0, inLast_ = 0, frames_ = 0;
    bool asleep_ = false;  // nothing is taken before the connection stands
};

}  // namespace k4proto::connection
