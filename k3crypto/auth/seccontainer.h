// Containers for secrets and certificates. All of them overwrite their bytes with noise before the
// memory is released or used again.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdlib>
#include <functional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "common/require.h"

/// Any number of bytes.
class SecContainer {
public:
    SecContainer() = default;
    SecContainer(const unsigned char* bytes, std::size_t size) : bytes_(bytes, bytes + size) {}
    explicit SecContainer(std::span<const unsigned char> bytes)
        : SecContainer(bytes.data(), bytes.size()) {}
    explicit SecContainer(std::string_view text) : bytes_(text.begin(), text.end()) {}
    SecContainer(const SecContainer&) = default;
    SecContainer(SecContainer&& other) noexcept : bytes_(std::exchange(other.bytes_, {})) {}
    SecContainer& operator=(SecContainer other) noexcept {
        bytes_.swap(other.bytes_);  // `other` wipes the old ones
        return *this;
    }
    virtual ~SecContainer() { wipe(); }

    unsigned char* data() { return bytes_.data(); }
    const unsigned char* data() const { return bytes_.data(); }
    std::size_t size() const { return bytes_.size(); }
    bool empty() const { return bytes_.empty(); }

    void assign(const unsigned char* bytes, std::size_t size) { *this = {bytes, size}; }
    void assign(const SecContainer& other) { *this = other; }
    void append(const SecContainer& other) {
        SecContainer joined;  // growing in place would leave a copy of the old bytes behind
        joined.init(size() + other.size());
        std::copy_n(other.data(), other.size(), std::copy_n(data(), size(), joined.data()));
        bytes_.swap(joined.bytes_);
    }
    /// Holds `size` zero bytes afterwards.
    void init(std::size_t size) {
        wipe();
        bytes_.resize(size);
    }
    /// Empty afterwards.
    void wipe() {
        if (!empty()) arc4random_buf(bytes_.data(), bytes_.size());
        bytes_.clear();
    }

private:
    std::vector<unsigned char> bytes_;
};

/// Exactly Size bytes, zero at first. Any other number is a broken precondition.
template <std::size_t Size>
class FixedSecContainer {
public:
    FixedSecContainer() = default;
    FixedSecContainer(const FixedSecContainer&) = default;
    FixedSecContainer& operator=(const FixedSecContainer&) = default;
    ~FixedSecContainer() { wipe(); }

    static constexpr std::size_t size() { return Size; }
    unsigned char* data() { return bytes_.data(); }
    const unsigned char* data() const { return bytes_.data(); }

    void assign(const unsigned char* bytes, std::size_t size) {
        KVR_REQUIRE(size == Size, "FixedSecContainer: could not assign at different size");
        std::copy_n(bytes, Size, data());
    }
    void assign(const SecContainer& bytes) { assign(bytes.data(), bytes.size()); }
    void body(SecContainer& out) const { out.assign(data(), Size); }
    /// Holds noise afterwards.
    void wipe() { arc4random_buf(data(), Size); }

private:
    std::array<unsigned char, Size> bytes_{};
};

/// A secret of Size bytes, kept combined with a random mask of its own, or nothing. Until something
/// is assigned it holds random bytes. The plain value only ever leaves by body().
template <std::size_t Size>
class MaskedSecContainer {
public:
    MaskedSecContainer() { arc4random_buf(mask_.data(), Size); }
    MaskedSecContainer(const MaskedSecContainer&) = delete;
    MaskedSecContainer& operator=(const MaskedSecContainer&) = delete;
    ~MaskedSecContainer() {
        clear();
        arc4random_buf(mask_.data(), Size);
    }

    /// Size, or 0 once cleared.
    std::size_t size() const { return size_; }

    /// Exactly Size bytes: any other number is a broken precondition.
    void assign(const unsigned char* bytes, std::size_t size) {
        KVR_REQUIRE(size == Size, "MaskedSecContainer: could not assign at different size");
        combine(bytes, masked_.data());
        size_ = Size;
    }
    void assign(const SecContainer& bytes) { assign(bytes.data(), bytes.size()); }
    void assign(const FixedSecContainer<Size>& bytes) { assign(bytes.data(), Size); }
    void body(SecContainer& out) const {
        out.init(size_);
        if (size_) combine(masked_.data(), out.data());
    }
    /// There is no value any more.
    void clear() {
        arc4random_buf(masked_.data(), Size);
        size_ = 0;
    }

private:
    void combine(const unsigned char* in, unsigned char* out) const {
        std::transform(in, in + Size, mask_.begin(), out, std::bit_xor<unsigned char>());
    }

    std::array<unsigned char, Size> masked_{}, mask_;
    std::size_t size_ = Size;
};
