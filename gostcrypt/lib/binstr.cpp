/*
 * Handles byte strings, each a length and a data pointer that may borrow or own its bytes.
 * __binstr_init only points at the caller's memory, whereas binstr_alloc and binstr_dup fill a
 * string with a heap block for binstr_free to release. Only heap blocks may therefore reach
 * binstr_realloc or binstr_free.
 */
#include <cstdlib>
#include <cstring>

#include "gostcrypt/include/twcrypt/base.h"

void __binstr_init(binstr_t* string, const void* data, uint64_t length) {
    string->length = length;
    string->data = static_cast<uint8_t*>(const_cast<void*>(data));
}

twcStatus_t binstr_alloc(binstr_t* string, uint64_t length) {
    // malloc(0) may answer null, which would read as a failure.
    auto* block = static_cast<uint8_t*>(std::malloc(length ? length : 1));
    if (!block) return TWC_STATUS_NO_MEMORY;
    *string = {length, block};
    return TWC_STATUS_OK;
}

twcStatus_t binstr_realloc(binstr_t* string, uint64_t length) {
    auto* block = static_cast<uint8_t*>(std::realloc(string->data, length ? length : 1));
    // The string still owns its old block here, since a failed realloc does not release it.
    if (!block) return TWC_STATUS_NO_MEMORY;
    *string = {length, block};
    return TWC_STATUS_OK;
}

void binstr_free(binstr_t* string) {
    if (!string->data) return;
    std::free(string->data);
    *string = {};
}

twcStatus_t binstr_dup(binstr_t* target, const binstr_t* source) {
    binstr_t copy;
    if (binstr_alloc(&copy, source->length)) return TWC_STATUS_NO_MEMORY;
    // An empty source may hold null, which memcpy must not be given even for zero bytes.
    if (source->length) std::memcpy(copy.data, source->data, source->length);
    *target = copy;
    return TWC_STATUS_OK;
}

int binstr_available(const binstr_t* string, uint64_t offset, uint64_t count) {
    // Subtracting after the first test cannot wrap, as offset + count could: length 10 and offset
    // 8 leave room for 2.
    return offset <= string->length && count <= string->length - offset;
}

int binstr_equals(const binstr_t* a, const binstr_t* b) {
    return a->length == b->length &&
           (a->length == 0 || std::memcmp(a->data, b->data, a->length) == 0);
}

// Compares addresses, not bytes, and answers 0 when inner lies within outer, otherwise 1.
int binstr_contains(const binstr_t* outer, const binstr_t* inner) {
    const auto begin = reinterpret_cast<uintptr_t>(outer->data);
    const auto start = reinterpret_cast<uintptr_t>(inner->data);
    const bool inside = start >= begin && binstr_available(outer, start - begin, inner->length);
    return inside ? 0 : 1;
}

twcStatus_t binstr_copy(binstr_t* string, const void* source, uint64_t length) {
    if (!string || !string->data || !source) return TWC_STATUS_BAD_ARGUMENT;
    if (length != string->length) return TWC_STATUS_LENGTH_MISMATCH;
    std::memcpy(string->data, source, length);
    return TWC_STATUS_OK;
}
