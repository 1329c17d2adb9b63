// Secrets of any length, wiped when their scope ends.
#pragma once

#include <cstdint>

#include "common/wipe.h"
#include "gostcrypt/include/twcrypt/key.h"

namespace twc {

struct SecretBytes : binstr_t {
    explicit SecretBytes(std::uint64_t size) : binstr_t{} { binstr_alloc(this, size); }
    /// The key itself, without its mask.
    explicit SecretBytes(const genkey_t& key) : SecretBytes(key.key.length) {
        if (data) genkey_unmask_to(&key, this);
    }
    SecretBytes(const SecretBytes&) = delete;
    SecretBytes& operator=(const SecretBytes&) = delete;
    ~SecretBytes() {
        if (data) kvr::wipe(data, length);
        binstr_free(this);
    }

    /// Whether there was memory for them.
    explicit operator bool() const { return data; }
};

}  // namespace twc
