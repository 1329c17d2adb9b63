// Looks for secrets in memory that is given back. For one source of a test program: it replaces the
// program's operators new and delete.
#pragma once

#include <malloc.h>

#include <cstdlib>
#include <new>
#include <span>
#include <string_view>

namespace testbed {

inline std::span<const std::string_view> secretsToFind;
inline int secretsFound = 0;

inline void release(void* block) {
    const std::string_view bytes(static_cast<const char*>(block),
                                 block ? malloc_usable_size(block) : 0);
    for (const auto secret : secretsToFind) secretsFound += bytes.find(secret) != bytes.npos;
    std::free(block);
}

/// How many copies of the secrets the operation leaves behind.
template <typename Operation>
int copiesLeft(std::span<const std::string_view> secrets, Operation operation) {
    secretsToFind = secrets;
    secretsFound = 0;
    operation();
    secretsToFind = {};
    return secretsFound;
}

}  // namespace testbed

void* operator new(std::size_t size) {
    if (void* block = std::malloc(size)) return block;
    throw std::bad_alloc();
}
void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    return std::malloc(size);
}
void operator delete(void* block) noexcept {
    testbed::release(block);
}
void operator delete(void* block, std::size_t) noexcept {
    testbed::release(block);
}
