/*
 * Walks the flat list of decoded values, in which a parent comes before its children. Each move
 * goes through one helper that sets index and value together, so the value is null exactly when
 * the index is beyond the list.
 */
#include "gostcrypt/libasn/engine.h"

namespace {

twcStatus_t moveTo(twcASNObjectIterator_t* it, uint64_t index) {
    it->index = index;
    it->value = twcpASNObjectValue(it->object, index);
    return it->value ? TWC_STATUS_OK : TWC_STATUS_END;
}

}  // namespace

twcASNValue_t* twcpASNObjectValue(const twcASNObject_t* object, uint64_t index) {
    if (index >= object->values.count) return nullptr;
    return static_cast<twcASNValue_t*>(object->values.data) + index;
}

twcStatus_t twcpASNObjectIteratorInit(twcASNObjectIterator_t* it, const twcASNObject_t* object,
                                      void* user) {
    *it = {object, 0, nullptr, user};
    return moveTo(it, 0);
}

twcStatus_t twcpASNObjectIteratorNext(twcASNObjectIterator_t* it) {
    return twcpASNObjectIteratorSkip(it, 1);
}

twcStatus_t twcpASNObjectIteratorSkip(twcASNObjectIterator_t* it, uint64_t count) {
    // Clamping to what is left makes a long skip end at the count and keeps the sum from
    // overflowing.
    const uint64_t left = it->object->values.count - it->index;
    return moveTo(it, it->index + (count < left ? count : left));
}

// What lies inside has a parent at or after this index. From 1, with 2 and 3 inside it, the walk
// stops at 4.
twcStatus_t twcpASNObjectIteratorNextSibling(twcASNObjectIterator_t* it) {
    const auto self = static_cast<int64_t>(it->index);
    twcStatus_t status;
    do status = twcpASNObjectIteratorNext(it);
    while (!status && it->value->parent >= self);
    return status;
}

int twcpASNObjectIteratorValidate(const twcASNObjectIterator_t* it) {
    return it->value ? 0 : 1;
}
