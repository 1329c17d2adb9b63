#include "gostcrypt/crypto/cipher/acpkm.h"

#include <algorithm>

namespace twc {

MeshedCounter::MeshedCounter(std::size_t blockLength, const PlainKey256& key,
                             std::uint64_t sectionSize, std::uint64_t done, std::uint64_t left)
    : sectionSize_(sectionSize), left_(left), key_(key) {
    cipher_.setKey(blockLength, key_.data());
    while (done_ < done) nextKey();
}

void MeshedCounter::nextKey() {
    static constexpr auto constant = [] {
        std::array<std::uint8_t, 32> bytes;
        for (int i = 0; i < 32; ++i) bytes[i] = static_cast<std::uint8_t>(0x80 + i);
        return bytes;
    }();
    cipher_.encrypt(constant.data(), key_.data(), key_.size() / cipher_.blockLength);
    cipher_.setKey(cipher_.blockLength, key_.data());
    ++done_;
}

void MeshedCounter::crypt(modes::Register counter, const std::uint8_t* in, std::uint8_t* out,
                          std::size_t blocks) {
    while (blocks) {
        if (left_ == 0) {
            nextKey();
            left_ = sectionSize_;
        }
        const std::size_t count = std::min<std::uint64_t>(blocks, left_ / cipher_.blockLength);
        modes::ctr(cipher_, counter, in, out, count);
        in += count * cipher_.blockLength;
        out += count * cipher_.blockLength;
        left_ -= count * cipher_.blockLength;
        blocks -= count;
    }
}

SectionKeys::SectionKeys(std::size_t blockLength, const PlainKey256& key,
                         std::uint64_t masterSectionSize, std::uint64_t used)
    : blockLength_(blockLength),
      stream_(blockLength, key, masterSectionSize,
              used * portionLength(blockLength) / masterSectionSize,
              masterSectionSize - used * portionLength(blockLength) % masterSectionSize) {
    const std::size_t half = blockLength / 2;
    std::fill_n(counter_.begin(), half, 0xFF);
    std::uint64_t blocks = used * portionLength(blockLength) / blockLength;
    for (std::size_t i = blockLength; i-- > half; blocks >>= 8)
        counter_[i] = static_cast<std::uint8_t>(blocks);
}

void SectionKeys::next(PlainKey256& key, std::uint8_t* closing) {
    const modes::Register counter(counter_.data(), blockLength_);
    key = {};
    std::fill_n(closing, blockLength_, 0);
    stream_.crypt(counter, key.data(), key.data(), key.size() / blockLength_);
    stream_.crypt(counter, closing, closing, 1);
}

}  // namespace twc
