#include <cstring>
#include <span>

#include "gostcrypt/lib/vector.h"
#include "gostcrypt/libasn/engine.h"
#include "gostcrypt/libasn/types/universal.h"

namespace {

constexpr uint64_t maxEncoding = 32 << 20;
constexpr uint64_t maxHeader = 16;  // more than tag, length and unused bits can take

/// Writes from the end of a buffer to its start, so that a length is known before it is written.
class BackWriter {
public:
    explicit BackWriter(uint8_t* end) : position_(end) {}

    uint8_t* position() const { return position_; }
    void octet(uint64_t octet) { *--position_ = static_cast<uint8_t>(octet); }
    void bytes(const binstr_t& bytes) {
        position_ -= bytes.length;
        if (bytes.length) std::memcpy(position_, bytes.data, bytes.length);
    }
    /// Never one octet after the first, as stored and signed data has it: 200 is 82 00 C8.
    void length(uint64_t length) {
        if (length < 0x80) return octet(length);
        const unsigned octets = length < 0xFFFF ? 2 : 3;
        for (unsigned i = 0; i < octets; ++i) octet(length >> 8 * i);
        octet(0x80 | octets);
    }

private:
    uint8_t* position_;
};

/// Writes a value in front of its children, which take `inner` bytes.
twcStatus_t write(BackWriter& out, const twcASNValue_t& value, uint64_t inner) {
    out.bytes(value.content);
    if (value.start) return TWC_STATUS_OK;
    inner += value.content.length;
    if (twcpASNTypeBase(value.type) == &twcASNTypeBIT_STRING) {
        out.octet(0);  // unused bits
        ++inner;
    }
    if (inner >= 0xFFFFFF) return TWC_STATUS_OVERFLOW;
    out.length(inner);
    out.octet(value.tag_class << 6 | value.constructed << 5 | value.number);
    return TWC_STATUS_OK;
}

twcStatus_t append(twcASNObject_t* object, const twcASNValue_t& value) {
    if (const auto status = twcpVectorExpand(&object->values)) return status;
    *twcpASNObjectValue(object, object->values.count++) = value;
    return TWC_STATUS_OK;
}

/// A value whose encoding is there already, which `start` tells the encoder.
twcStatus_t appendEncoded(twcASNEncodeIterator_t* it, const twcASNType_t* type,
                          const binstr_t* blob) {
    if (!blob) return TWC_STATUS_BAD_FORMAT;
    twcASNValue_t value{};
    value.start = blob->data;
    value.content = *blob;
    value.type = type;
    value.parent = it->parent;
    return append(it->object, value);
}

twcStatus_t appendTyped(twcASNEncodeIterator_t* it, const twcASNType_t* type,
                        const binstr_t* content) {
    const twcASNTag_t* root = twcpASNTypeBase(type)->tag;
    const twcASNType_t* tagged = type;
    while (!tagged->tag) tagged = tagged->base;
    const twcASNTag_t* tag = tagged->tag;
    if (tag->tag_class > 3 || tag->number > 30) return TWC_STATUS_NOT_IMPLEMENTED;
    twcASNValue_t value{};
    if (content) value.content = *content;
    value.type = type;
    value.parent = it->parent;
    value.constructed = root == &twcASNTagSEQUENCE || root == &twcASNTagSET;
    value.tag_class = tag->tag_class;
    value.number = tag->number;
    return append(it->object, value);
}

}  // namespace

twcStatus_t twcpASNEncodeIteratorInit(twcASNEncodeIterator_t* it, twcASNObject_t* object,
                                      void* user) {
    *it = {object, -1, user};
    return TWC_STATUS_OK;
}

twcStatus_t twcpASNEncodeIteratorAdd(twcASNEncodeIterator_t* it, const twcASNType_t* type,
                                     const binstr_t* blob, int depth) {
    if (type || blob) {
        const bool encoded = !type || twcpASNTypeBase(type) == &twcASNTypeOBJECT_IDENTIFIER;
        const auto status = encoded ? appendEncoded(it, type, blob) : appendTyped(it, type, blob);
        if (status) return status;
        if (depth > 0) it->parent = static_cast<int64_t>(it->object->values.count) - 1;
    }
    for (; depth < 0 && it->parent >= 0; ++depth)
        it->parent = twcpASNObjectValue(it->object, it->parent)->parent;
    return TWC_STATUS_OK;
}

twcStatus_t twcpASNObjectEncode(twcASNObject_t* object, binstr_t* out) {
    *out = {};
    const std::span values(static_cast<twcASNValue_t*>(object->values.data), object->values.count);
    uint64_t room = 0;
    for (twcASNValue_t& value : values) {
        value.length = 0;
        if (value.content.length > maxEncoding) return TWC_STATUS_OVERFLOW;
        room += value.content.length + maxHeader;
        if (room > maxEncoding) return TWC_STATUS_OVERFLOW;
    }

    binstr_t buffer;
    if (const auto status = binstr_alloc(&buffer, room)) return status;
    BackWriter writer(buffer.data + room);
    for (uint64_t i = values.size(); i-- > 0;) {
        twcASNValue_t& value = values[i];  // its length is that of the children so far
        const uint8_t* end = writer.position() + value.length;
        if (const auto status = write(writer, value, value.length)) {
            binstr_free(&buffer);
            return status;
        }
        value.length = end - writer.position();
        if (value.parent >= 0) values[value.parent].length += value.length;
    }
    buffer.length = buffer.data + room - writer.position();
    std::memmove(buffer.data, writer.position(), buffer.length);
    *out = buffer;
    return TWC_STATUS_OK;
}
