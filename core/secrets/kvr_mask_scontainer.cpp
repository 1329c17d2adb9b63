#include "core/secrets/kvr_mask_scontainer.h"

#include <twcrypt.h>

#include <cstdlib>
#include <utility>

KvrSecContainer& KvrSecContainer::operator=(const KvrSecContainer& other) {
    assign(other.data(), other.size());
    return *this;
}

KvrSecContainer& KvrSecContainer::operator=(KvrSecContainer&& other) {
    if (this != &other) {
        wipe();
        bytes_ = std::exchange(other.bytes_, {});
    }
    return *this;
}

void KvrSecContainer::wipe() {
    if (!bytes_.empty()) twc_memreset_s(bytes_.data(), bytes_.size());
}

void KvrSecContainer::init(std::size_t size) {
    wipe();
    bytes_.resize(size);
}

void KvrSecContainer::assign(const unsigned char* bytes, std::size_t size) {
    std::vector<unsigned char> fresh(bytes, bytes + size);  // first: the bytes may be our own
    wipe();
    bytes_ = std::move(fresh);
}

template <std::size_t Size>
KvrMaskedSecContainer<Size>::KvrMaskedSecContainer() {
    arc4random_buf(masked_, Size);
    arc4random_buf(mask_, Size);
}

template <std::size_t Size>
KvrMaskedSecContainer<Size>::~KvrMaskedSecContainer() {
    twc_memreset_s(mask_, Size);
    twc_memreset_s(masked_, Size);
}

template <std::size_t Size>
void KvrMaskedSecContainer<Size>::assign(const unsigned char* bytes, std::size_t size) {
    if (size != Size) std::abort();
    for (std::size_t i = 0; i < Size; ++i) masked_[i] = bytes[i] ^ mask_[i];
}

template <std::size_t Size>
void KvrMaskedSecContainer<Size>::body(KvrSecContainer& out) const {
    out.init(Size);
    for (std::size_t i = 0; i < Size; ++i) out.data()[i] = masked_[i] ^ mask_[i];
}

template class KvrMaskedSecContainer<65>;
