/*
 * Keeps one block per thread between calls, halving the size it asks for until an allocation
 * succeeds.
 */
#include "tools/base/scratch_buffer.h"

#include <memory>
#include <new>

namespace tools {
namespace {

constexpr size_t kLargestSize = 16 << 20;
constexpr size_t kSmallestSize = 64 << 10;

thread_local std::unique_ptr<uint8_t[]> memory;
thread_local size_t memorySize = 0;

} // namespace

std::span<uint8_t> GetScratchBuffer() {
    for (size_t size = kLargestSize; !memory && size >= kSmallestSize; size /= 2) {
        memory.reset(new (std::nothrow) uint8_t[size]);
        memorySize = size;
    }
    // The size outlives a release and failed tries, so the pointer decides whether it counts.
    return {memory.get(), memory ? memorySize : 0};
}

void ReleaseScratchBuffer() {
    memory.reset();
}

} // namespace tools
