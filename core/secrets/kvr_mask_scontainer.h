// Buffers for secrets: one that wipes itself, and one that also never holds its secret in plain.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "common/api.h"

/// Bytes that are overwritten before their memory is released or used again.
class KVR_API KvrSecContainer {
public:
    KvrSecContainer() = default;
    explicit KvrSecContainer(std::size_t size) : bytes_(size) {}
    explicit KvrSecContainer(const std::string& text) : bytes_(text.begin(), text.end()) {}
    KvrSecContainer(const KvrSecContainer&) = default;
    KvrSecContainer(KvrSecContainer&&) = default;
    KvrSecContainer& operator=(const KvrSecContainer& other);
    KvrSecContainer& operator=(KvrSecContainer&& other);
    virtual ~KvrSecContainer() { wipe(); }

    unsigned char* data() { return bytes_.data(); }
    const unsigned char* data() const { return bytes_.data(); }
    std::size_t size() const { return bytes_.size(); }

    void wipe();  // keeps the size
    /// Wipes and resizes: room for the caller to fill.
    void init(std::size_t size);
    void assign(const unsigned char* bytes, std::size_t size);
    void assign(const KvrSecContainer& other) { *this = other; }

private:
    std::vector<unsigned char> bytes_;
};

/// A secret of a fixed size, kept combined with a random mask of its own.
template <std::size_t Size>
class KVR_API KvrMaskedSecContainer {
public:
    KvrMaskedSecContainer();  // holds a random value
    KvrMaskedSecContainer(const KvrMaskedSecContainer&) = delete;
    KvrMaskedSecContainer& operator=(const KvrMaskedSecContainer&) = delete;
    ~KvrMaskedSecContainer();

    static constexpr std::size_t size() { return Size; }
    /// Exactly Size bytes; anything else ends the process.
    void assign(const unsigned char* bytes, std::size_t size);
    void assign(const KvrSecContainer& bytes) { assign(bytes.data(), bytes.size()); }
    /// Copies the plain bytes out. Safe from several threads: nothing is unmasked in place.
    void body(KvrSecContainer& out) const;

private:
    unsigned char masked_[Size];
    unsigned char mask_[Size];
};

extern template class KvrMaskedSecContainer<65>;
