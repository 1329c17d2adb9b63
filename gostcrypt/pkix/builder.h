// Building ASN.1 encodings.
#pragma once

#include "gostcrypt/libasn/engine.h"
#include "gostcrypt/libasn/types/types.h"

namespace twc {

/// Appends values at an encode iterator. After a failure, which `status` keeps, it does nothing
/// more. The bytes given must live until the object is serialised.
class Builder {
public:
    explicit Builder(twcASNEncodeIterator_t* it) : it_(it) {}

    /// Opens a constructed value: what follows goes inside, until close().
    Builder& open(const twcASNType_t& type) { return append(&type, nullptr, 1); }
    Builder& close() { return append(nullptr, nullptr, -1); }
    Builder& add(const twcASNType_t& type, const binstr_t& content) {
        return append(&type, &content, 0);
    }
    Builder& add(const twcASNOid_t& oid) {
        return append(&twcASNTypeOBJECT_IDENTIFIER, oid.der, 0);
    }
    /// A complete encoding, copied as it is.
    Builder& add(const binstr_t& encoding) { return append(nullptr, &encoding, 0); }
    /// What another function appends at the same iterator.
    template <typename Value>
    Builder& add(twcStatus_t (&encode)(const Value*, twcASNEncodeIterator_t*), const Value& value) {
        if (!status) status = encode(&value, it_);
        return *this;
    }

    twcStatus_t status = TWC_STATUS_OK;

private:
    Builder& append(const twcASNType_t* type, const binstr_t* blob, int depth) {
        if (!status) status = twcpASNEncodeIteratorAdd(it_, type, blob, depth);
        return *this;
    }
    twcASNEncodeIterator_t* it_;
};

/// Serialises what `fill` builds into a newly allocated `out`, which stays empty on failure.
template <typename Fill>
twcStatus_t encode(binstr_t* out, Fill fill) {
    *out = {};
    twcASNObject_t object;
    twcASNEncodeIterator_t it;
    twcStatus_t status = twcASNObjectInit(&object);
    if (!status) status = twcpASNEncodeIteratorInit(&it, &object, nullptr);
    if (!status) {
        Builder builder(&it);
        fill(builder);
        status = builder.status;
    }
    if (!status) status = twcpASNObjectEncode(&object, out);
    twcASNObjectFree(&object);
    return status;
}

}  // namespace twc
