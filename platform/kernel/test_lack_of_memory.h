// For tests: memory runs out on this thread. It replaces operator new, so only one file of a test program may
// include it. Sanitized builds keep their own: CAN_RUN_OUT_OF_MEMORY is not defined there.
#pragma once

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) && !defined(__clang__)
#define CAN_RUN_OUT_OF_MEMORY

#include <cstdint>
#include <cstdlib>
#include <new>

// How many more there are, and how many fail after those.
inline thread_local int64_t allocationsLeft = INT64_MAX, allocationsFailing = INT64_MAX;

// The standard operator delete gives these to free().
void* operator new(size_t bytes) {
    if (allocationsLeft-- > 0 || allocationsFailing-- <= 0)
        if (void* block = std::malloc(bytes))
            return block;
    throw std::bad_alloc();
}

#endif
