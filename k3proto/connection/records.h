// How frames travel in a stream: each behind a header with its length.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>

namespace K3Proto {

using RecordHeader = std::array<std::uint8_t, 4>;

constexpr RecordHeader recordHeader(std::size_t length) {
    return {0xAA, 0x01, static_cast<std::uint8_t>(length), static_cast<std::uint8_t>(length >> 8)};
}

/// Finds the frames in what has been received.
class RecordReader {
public:
    /// Where the next bytes go. Never empty.
    std::span<char> room() { return {buffer_.get() + length_, capacity - length_}; }

    /// So many bytes are there now. Hands out the frames that are complete, some at a time. False:
    /// the stream is not made of records.
    bool received(std::size_t length,
                  const std::function<void(std::span<const std::span<char>>)>& deliver);

private:
    static constexpr std::size_t capacity = 1 << 18;
    // As many as are decrypted side by side. With more, the first would only wait for the others.
    static constexpr std::size_t atOnce = 16;

    const std::unique_ptr<char[]> buffer_ = std::make_unique_for_overwrite<char[]>(capacity);
    std::size_t length_ = 0;
};

}  // namespace K3Proto
