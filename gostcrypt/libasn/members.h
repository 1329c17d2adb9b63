// Reading decoded ASN.1 values one level at a time.
#pragma once

#include "gostcrypt/libasn/engine.h"

namespace twc {

/// Stands on one member of a decoded value; past the last one it stands on an empty value. The
/// decoder has checked the structure: what is mandatory is there, the rest is told by its tags.
class Members {
public:
    /// The outermost value of an object, or another one.
    explicit Members(const twcASNObject_t& object, uint64_t index = 0)
        : object_(&object), index_(index) {}

    explicit operator bool() const { return index_ < object_->values.count; }
    const twcASNValue_t& operator*() const { return *this ? values()[index_] : none; }
    const twcASNValue_t* operator->() const { return &**this; }
    bool is(const twcASNTag_t& tag) const { return *this && twcpASNValueMatchTag(&**this, &tag); }
    /// The complete encoding, header included.
    binstr_t encoding() const { return {(*this)->length, const_cast<uint8_t*>((*this)->start)}; }
    /// The OBJECT IDENTIFIER that this member is, or null when it is not a known one.
    const twcASNOid_t* oid() const { return twcpASNOidTableLookup(&(*this)->content); }

    /// The first member of this value.
    Members inside() const {
        const uint64_t first = index_ + 1;
        const bool any =
            first < object_->values.count && values()[first].parent == static_cast<int64_t>(index_);
        return Members(*object_, any ? first : object_->values.count);
    }
    /// Moves on, past everything inside this member.
    void next() {
        const int64_t parent = (*this)->parent;
        while (*this && ++index_ < object_->values.count && values()[index_].parent > parent) {
        }
        if (*this && values()[index_].parent != parent) index_ = object_->values.count;
    }
    /// This member, then moves on.
    Members take() {
        const Members current = *this;
        next();
        return current;
    }

private:
    const twcASNValue_t* values() const {
        return static_cast<const twcASNValue_t*>(object_->values.data);
    }

    static constexpr twcASNValue_t none{};
    const twcASNObject_t* object_;
    uint64_t index_;
};

}  // namespace twc
