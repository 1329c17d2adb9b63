// Secrets in memory. Whatever these containers let go, they overwrite with random bytes first.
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

namespace kvr {

/// Any number of bytes.
class Secret {
public:
    Secret() = default;
    explicit Secret(std::size_t size) : bytes_(size) {}  // zeros
    Secret(const unsigned char* bytes, std::size_t size) : bytes_(bytes, bytes + size) {}
    explicit Secret(std::span<const unsigned char> bytes) : Secret(bytes.data(), bytes.size()) {}
    explicit Secret(std::string_view text) : bytes_(text.begin(), text.end()) {}
    Secret(const Secret&) = default;
    Secret(Secret&& other) noexcept : bytes_(std::exchange(other.bytes_, {})) {}
    Secret& operator=(Secret other) noexcept {
        bytes_.swap(other.bytes_);  // `other` wipes the old ones
        return *this;
    }
    ~Secret() { wipe(); }

    unsigned char* data() { return bytes_.data(); }
    const unsigned char* data() const { return bytes_.data(); }
    std::size_t size() const { return bytes_.size(); }
    bool empty() const { return bytes_.empty(); }
    auto begin() const { return bytes_.begin(); }
    auto end() const { return bytes_.end(); }
    bool operator==(const Secret&) const = default;
    /// The same bytes for those who take texts.
    std::string_view text() const { return {reinterpret_cast<const char*>(data()), size()}; }

    /// Takes a copy, which may come from the container itself.
    void assign(const void* bytes, std::size_t size) {
        *this = Secret(static_cast<const unsigned char*>(bytes), size);
    }
    void assign(const Secret& other) { *this = other; }
    void append(const Secret& other) {
        Secret joined(size() + other.size());  // growing in place would leave the old bytes behind
        std::copy_n(other.data(), other.size(), std::copy_n(data(), size(), joined.data()));
        *this = std::move(joined);
    }
    /// Holds `size` zeros afterwards: room for the caller to fill.
    void init(std::size_t size) { *this = Secret(size); }
    /// Overwrites the bytes. The size stays.
    void wipe() {
        if (!empty()) arc4random_buf(data(), size());
    }

private:
    std::vector<unsigned char> bytes_;
};

/// Exactly Size bytes, zero at first, that others may read in place: a public key. Any other number
/// is a broken precondition.
template <std::size_t Size>
class FixedSecret {
public:
    FixedSecret() = default;
    explicit FixedSecret(std::span<const unsigned char, Size> bytes) { assign(bytes.data(), Size); }
    FixedSecret(const FixedSecret&) = default;
    FixedSecret& operator=(const FixedSecret&) = default;
    ~FixedSecret() { wipe(); }

    static constexpr std::size_t size() { return Size; }
    unsigned char* data() { return bytes_.data(); }
    const unsigned char* data() const { return bytes_.data(); }
    bool operator==(const FixedSecret&) const = default;

    void assign(const void* bytes, std::size_t size) {
        KVR_REQUIRE(size == Size, "a secret of fixed size got another number of bytes");
        std::copy_n(static_cast<const unsigned char*>(bytes), Size, data());
    }
    void assign(const Secret& bytes) { assign(bytes.data(), bytes.size()); }
    void body(Secret& out) const { out.assign(data(), Size); }
    void wipe() { arc4random_buf(data(), Size); }

private:
    std::array<unsigned char, Size> bytes_{};
};

/// A secret of Size bytes that is never in memory as it is: it is kept combined with a random mask
/// of its own. Until something is assigned it is Size unpredictable bytes. Several threads may read
/// it at once: nothing is unmasked in place.
template <std::size_t Size>
class MaskedSecret {
public:
    static constexpr std::size_t capacity = Size;

    MaskedSecret() {
        arc4random_buf(mask_.data(), Size);
        arc4random_buf(masked_.data(), Size);
    }
    explicit MaskedSecret(std::span<const unsigned char, Size> secret) : MaskedSecret() {
        assign(secret.data(), Size);
    }
    MaskedSecret(const MaskedSecret&) = delete;
    MaskedSecret& operator=(const MaskedSecret&) = delete;
    ~MaskedSecret() {
        clear();
        arc4random_buf(mask_.data(), Size);
    }

    /// Size, or 0 once cleared.
    std::size_t size() const { return size_; }

    /// Exactly Size bytes: any other number is a broken precondition.
    void assign(const void* bytes, std::size_t size) {
        KVR_REQUIRE(size == Size, "a secret of fixed size got another number of bytes");
        combine(static_cast<const unsigned char*>(bytes), masked_.data());
        size_ = Size;
    }
    void assign(const Secret& bytes) { assign(bytes.data(), bytes.size()); }
    void assign(const FixedSecret<Size>& bytes) { assign(bytes.data(), Size); }
    /// The only way to the secret: a copy that the caller's container wipes.
    void body(Secret& out) const {
        out.init(size_);
        if (size_) combine(masked_.data(), out.data());
    }
    Secret body() const {
        Secret out;
        body(out);
        return out;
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

    std::array<unsigned char, Size> masked_, mask_;
    std::size_t size_ = Size;
};

}  // namespace kvr
