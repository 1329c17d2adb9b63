// Key meshing of R 1323565.1.017-2018: long messages change their key from section to section.
#pragma once

#include "gostcrypt/crypto/cipher/modes.h"

namespace twc {

/// CTR whose key changes after every section.
class MeshedCounter {
public:
    /// Starts in the section after `done` ones, of which `left` bytes are still to come.
    MeshedCounter(std::size_t blockLength, const PlainKey256& key, std::uint64_t sectionSize,
                  std::uint64_t done, std::uint64_t left);

    void crypt(modes::Register counter, const std::uint8_t* in, std::uint8_t* out,
               std::size_t blocks);

    std::uint64_t done() const { return done_; }
    std::uint64_t left() const { return left_; }

private:
    void nextKey();

    const std::uint64_t sectionSize_;
    std::uint64_t done_ = 0, left_;
    PlainKey256 key_;
    BlockCipher cipher_;
};

/// The section keys of OMAC-ACPKM, cut from a CTR-ACPKM stream under the message key. Each comes
/// with the value that closes a message which ends in its section.
class SectionKeys {
public:
    /// Starts behind the first `used` keys.
    SectionKeys(std::size_t blockLength, const PlainKey256& key, std::uint64_t masterSectionSize,
                std::uint64_t used);

    void next(PlainKey256& key, std::uint8_t* closing);

    /// Bytes of the stream that a key and its closing value take.
    static std::size_t portionLength(std::size_t blockLength) {
        return sizeof(PlainKey256) + blockLength;
    }

private:
    const std::size_t blockLength_;
    std::array<std::uint8_t, 16> counter_{};
    MeshedCounter stream_;
};

}  // namespace twc
