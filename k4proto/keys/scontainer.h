// A secret of any length that does not outlive its container.
#pragma once

#include <cstddef>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "k4proto/keys/platform.h"

/// Every byte that it lets go is overwritten with random bytes first.
class K4SecContainer {
public:
    K4SecContainer() = default;
    explicit K4SecContainer(std::span<const unsigned char> bytes)
        : bytes_(bytes.begin(), bytes.end()) {}
    explicit K4SecContainer(std::string_view text) : bytes_(text.begin(), text.end()) {}
    K4SecContainer(const K4SecContainer&) = default;
    K4SecContainer(K4SecContainer&& other) noexcept : bytes_(std::exchange(other.bytes_, {})) {}
    K4SecContainer& operator=(K4SecContainer other) noexcept {
        bytes_.swap(other.bytes_);
        return *this;
    }
    ~K4SecContainer() { wipe(); }

    /// Overwrites the bytes. The size stays.
    void wipe() { crypto::systemRandom(bytes_.data(), bytes_.size()); }
    /// Takes a copy, which may come from the container itself.
    void assign(const void* bytes, std::size_t size) {
        *this = K4SecContainer(std::span(static_cast<const unsigned char*>(bytes), size));
    }
    /// Room for bytes that the caller is about to write; until then they are zeros.
    void init(std::size_t size) {
        K4SecContainer fresh;
        fresh.bytes_.resize(size);
        *this = std::move(fresh);
    }

    unsigned char* data() { return bytes_.data(); }
    const unsigned char* data() const { return bytes_.data(); }
    std::size_t size() const { return bytes_.size(); }
    bool empty() const { return bytes_.empty(); }
    auto begin() const { return bytes_.begin(); }
    auto end() const { return bytes_.end(); }
    bool operator==(const K4SecContainer&) const = default;

private:
    std::vector<unsigned char> bytes_;
};
