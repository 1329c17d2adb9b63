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

/// Fills in what the writer has to know about a value.
twcStatus_t describe(twcASNValue_t& value, const twcASNType_t* type, const binstr_t* blob) {
    value.type = type;
    if (blob) value.content = *blob;
    const twcASNType_t* root = type ? twcpASNTypeBase(type) : nullptr;
    if (!root || root == &twcASNTypeOBJECT_IDENTIFIER) {
        value.start = value.content.data;  // encoded already
        return value.start ? TWC_STATUS_OK : TWC_STATUS_BAD_FORMAT;
    }
    while (!type->tag) type = type->base;
    value.tag_class = type->tag->tag_class;
    value.number = type->tag->number;
    value.constructed = root->tag == &twcASNTagSEQUENCE || root->tag == &twcASNTagSET;
    const bool writable = value.tag_class <= 3 && value.number <= 30;
    return writable ? TWC_STATUS_OK : TWC_STATUS_NOT_IMPLEMENTED;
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
        twcASNValue_t value{};
        value.parent = it->parent;
        if (const auto status = describe(value, type, blob)) return status;
        twcpVector_t& values = it->object->values;
        if (const auto status = twcpVectorExpand(&values)) return status;
        const uint64_t index = values.count++;
        *twcpASNObjectValue(it->object, index) = value;
        if (depth > 0) it->parent = static_cast<int64_t>(index);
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
