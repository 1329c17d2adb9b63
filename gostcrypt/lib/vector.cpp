/*
 * Keeps equally sized elements in one heap block that grows on demand. twcpVectorInit records only
 * the sizes; the first twcpVectorExpand allocates that capacity, and later calls double it
 * whenever count has reached it. Growth may move the block, so element pointers do not outlast it,
 * but indexes do.
 */
#include "gostcrypt/lib/vector.h"

#include <cstdlib>

twcStatus_t twcpVectorInit(twcpVector_t* vector, uint64_t capacity, uint64_t element_size) {
    *vector = {};
    uint64_t bytes;
    if (__builtin_mul_overflow(capacity, element_size, &bytes)) return TWC_STATUS_BAD_ARGUMENT;
    vector->capacity = capacity;
    vector->element_size = element_size;
    return TWC_STATUS_OK;
}

twcStatus_t twcpVectorExpand(twcpVector_t* vector) {
    if (!vector->capacity) return TWC_STATUS_BAD_ARGUMENT;
    if (!vector->data) return twcpVectorExpandTo(vector, vector->capacity);
    // With capacity 128, making room for the 129th element raises it to 256.
    if (vector->count == vector->capacity) return twcpVectorExpandTo(vector, 2 * vector->count);
    return TWC_STATUS_OK;
}

twcStatus_t twcpVectorExpandTo(twcpVector_t* vector, uint64_t capacity) {
    uint64_t bytes;
    if (__builtin_mul_overflow(capacity, vector->element_size, &bytes)) return TWC_STATUS_NO_MEMORY;
    void* data = std::realloc(vector->data, bytes ? bytes : 1);
    if (!data) return TWC_STATUS_NO_MEMORY;
    // Nothing changes before realloc has succeeded, so after a failure the old elements remain
    // valid.
    vector->data = data;
    vector->capacity = capacity;
    return TWC_STATUS_OK;
}

twcStatus_t twcpVectorShrinkTo(twcpVector_t* vector, uint64_t count) {
    if (count > vector->count) return TWC_STATUS_BAD_ARGUMENT;
    vector->count = count;
    return TWC_STATUS_OK;
}

void* twcpVectorValue(const twcpVector_t* vector, uint64_t index) {
    // The bound is capacity, so the slot at count is reachable before it is counted.
    if (!vector->data || index >= vector->capacity) return nullptr;
    return static_cast<uint8_t*>(vector->data) + index * vector->element_size;
}

uint64_t twcpVectorValueIdx(const twcpVector_t* vector, const void* element) {
    return (static_cast<const uint8_t*>(element) - static_cast<const uint8_t*>(vector->data)) /
           vector->element_size;
}

void twcpVectorFree(twcpVector_t* vector) {
    std::free(vector->data);
    // Capacity and element size stay, so twcpVectorExpand can allocate afresh.
    vector->data = nullptr;
    vector->count = 0;
}
