// Reading decoded ASN.1 values one level at a time.
#pragma once

#include "gostcrypt/libasn/types/types.h"
#include "gostcrypt/pkix/keyinfo.h"

namespace twc {

/// Stands on one member of a decoded value; past the last one it stands on an empty value. The
/// decoder has checked the structure: what is mandatory is there, the rest is told by its tags.
class Members {
public:
    /// The outermost value of an object.
    explicit Members(const twcASNObject_t& object) : object_(&object) {}

    explicit operator bool() const { return index_ < object_->values.count; }
    const twcASNValue_t& operator*() const { return *this ? values()[index_] : none; }
    const twcASNValue_t* operator->() const { return &**this; }
    bool is(const twcASNTag_t& tag) const { return *this && twcpASNValueMatchTag(&**this, &tag); }
    /// The complete encoding, header included.
    binstr_t encoding() const { return {(*this)->length, const_cast<uint8_t*>((*this)->start)}; }

    /// The first member of this value.
    Members inside() const {
        const uint64_t first = index_ + 1;
        const bool any =
            first < object_->values.count && values()[first].parent == static_cast<int64_t>(index_);
        return {object_, any ? first : object_->values.count};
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

    /// For the parsers that continue from here with an iterator.
    twcASNObjectIterator_t iterator(void* user) const { return {object_, index_, &**this, user}; }

private:
    Members(const twcASNObject_t* object, uint64_t index) : object_(object), index_(index) {}
    const twcASNValue_t* values() const {
        return static_cast<const twcASNValue_t*>(object_->values.data);
    }

    static constexpr twcASNValue_t none{};
    const twcASNObject_t* object_;
    uint64_t index_ = 0;
};

/// The algorithm of an AlgorithmIdentifier, or null when it is not a known one.
inline const twcASNOid_t* algorithm(const Members& identifier) {
    return twcpASNOidTableLookup(&identifier.inside()->content);
}

/// Reads a SubjectPublicKeyInfo. Of a key that is not GOST only the algorithm is kept.
inline twcStatus_t readKeyInfo(const Members& source, twcGost3410KeyInfo_t* info) {
    info->algorithm = algorithm(source.inside());
    if (twcpPKIXGost3410AlgorithmId(info->algorithm) == TWC_KEY_OTHER) return TWC_STATUS_OK;
    auto it = source.iterator(info);
    return twcpPKIXGost3410ParseSubjectPublicKeyInfo(&it);
}

}  // namespace twc
