// Saved states: fields one behind another, unaligned, numbers in the machine's order.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

namespace twc {

class RecordWriter {
public:
    explicit RecordWriter(void* out) : at_(static_cast<std::uint8_t*>(out)) {}

    template <class Number>
    void number(Number value) {
        bytes(&value, sizeof value);
    }
    void bytes(const void* data, std::size_t length) {
        if (length) std::memcpy(at_, data, length);
        at_ += length;
    }

private:
    std::uint8_t* at_;
};

class RecordReader {
public:
    RecordReader(const void* data, std::size_t length)
        : at_(static_cast<const std::uint8_t*>(data)), left_(length) {}

    /// Zero when the record is too short for it.
    template <class Number>
    Number number() {
        Number value{};
        bytes(&value, sizeof value);
        return value;
    }
    /// Reads nothing when the record is too short for all of it.
    void bytes(void* out, std::size_t length) {
        complete_ = complete_ && length <= left_;
        if (!complete_ || !length) return;
        std::memcpy(out, at_, length);
        at_ += length;
        left_ -= length;
    }

    /// Whether everything asked for was there, and nothing else.
    bool wasExact() const { return complete_ && left_ == 0; }

private:
    const std::uint8_t* at_;
    std::size_t left_;
    bool complete_ = true;
};

}  // namespace twc
