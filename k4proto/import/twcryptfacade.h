// The cipher of encrypted connection profiles of version 4.
#pragma once

#include <vector>

#include "common/api.h"
#include "k4proto/keys/scontainer.h"

namespace k4proto::profile::twcrypt {

/// GOST 28147-89 in CFB mode under a key from the password, and 4 bytes of MAC of the plain text
/// behind. Only the MAC tells a wrong password.
class KVR_API TWCryptFacade {
public:
    using Bytes = std::vector<unsigned char>;

    explicit TWCryptFacade(const K4SecContainer& password) : password_(password) {}

    /// 0, or 5 when nothing was encrypted.
    int getEncryption(const Bytes& plain, Bytes& out) const;
    /// 0; 1 for less than 5 bytes; 6 for a wrong password or damaged bytes.
    int getDecryption(const Bytes& in, Bytes& out) const;

    /// The first n bytes of the MAC, at most 4; empty on failure.
    Bytes getMac(const Bytes& data, std::size_t n) const;
    /// The last n bytes, and all before them. Both are empty unless there are some of each.
    Bytes getMacPart(const Bytes& data, std::size_t n) const;
    Bytes getDataPart(const Bytes& data, std::size_t n) const;
    /// True when the two above are empty.
    bool checkDataPart(const Bytes& data, std::size_t n) const;

private:
    K4SecContainer password_;
};

}  // namespace k4proto::profile::twcrypt
