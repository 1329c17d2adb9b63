// The growable array behind the parsed records. Elements are plain memory; who appends one calls
// twcpVectorExpand first, writes the element at `count` and counts it.
#pragma once

#include "gostcrypt/include/twcrypt/base.h"

/// Allocates nothing yet.
twcStatus_t twcpVectorInit(twcpVector_t* vector, uint64_t capacity, uint64_t element_size);
/// Makes room for one more element; TWC_STATUS_BAD_ARGUMENT in a vector that was never initialised.
twcStatus_t twcpVectorExpand(twcpVector_t* vector);
twcStatus_t twcpVectorExpandTo(twcpVector_t* vector, uint64_t capacity);
/// Drops the elements from `count` on; the storage stays.
twcStatus_t twcpVectorShrinkTo(twcpVector_t* vector, uint64_t count);
uint64_t twcpVectorValueIdx(const twcpVector_t* vector, const void* element);
void twcpVectorFree(twcpVector_t* vector);
