// A masked key in the clear, for the length of one call.
#pragma once

#include "gostcrypt/include/twcrypt/key.h"

namespace twc {

class PlainKey {
public:
    explicit PlainKey(const genkey_t& key) {
        status_ = genkey_alloc(&plain_, key.key.length, TWC_MASK_NONE);
        if (!status_) genkey_unmask_to(&key, &plain_.key);
    }
    PlainKey(const PlainKey&) = delete;
    PlainKey& operator=(const PlainKey&) = delete;
    ~PlainKey() { genkey_free(&plain_); }

    twcStatus_t status() const { return status_; }
    const binstr_t& bytes() const { return plain_.key; }

private:
    genkey_t plain_;
    twcStatus_t status_;
};

}  // namespace twc
