// Takes the content of a message apart, from its start.
#pragma once

#include <cstring>
#include <span>
#include <stdexcept>
#include <string>
#include <type_traits>

namespace service {

class Reader {
public:
    explicit Reader(std::span<const unsigned char> bytes) : rest_(bytes) {}

    /// The next bytes. Throws when there are not so many.
    std::span<const unsigned char> take(std::size_t size) {
        if (size > rest_.size()) throw std::length_error("a message is shorter than it says");
        const auto taken = rest_.first(size);
        rest_ = rest_.subspan(size);
        return taken;
    }
    template <typename Number>
    Number number() {
        static_assert(std::is_integral_v<Number>);
        Number value;
        std::memcpy(&value, take(sizeof value).data(), sizeof value);
        return value;
    }
    std::string text(std::size_t size) {
        const auto bytes = take(size);
        return {bytes.begin(), bytes.end()};
    }
    /// A text in a field that zeros fill up.
    std::string field(std::size_t size) {
        const std::string all = text(size);
        return all.substr(0, all.find('\0'));
    }
    std::size_t left() const { return rest_.size(); }

private:
    std::span<const unsigned char> rest_;
};

}  // namespace service
