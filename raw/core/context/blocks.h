// Private to raw/. Where the library's arrays come from. The first touch of fresh memory can cost more than
// the work done in it, so a large block lies wholly in large pages, and those of a view are there at once.
#pragma once

#include <cstddef>
#include <new>
#include <vector>

namespace raw {

// Zeroed and 16-byte aligned. Null without memory.
void* AllocateBlock(size_t count, size_t elementSize);
// Some large pages are kept for the next block, since every development needs the same temporaries.
void FreeBlock(void* block, size_t bytes);
void ReleaseSparePages();

template <typename T>
struct BlockAllocator {
    static_assert(alignof(T) <= alignof(std::max_align_t));
    using value_type = T;

    BlockAllocator() = default;
    template <typename Other>
    BlockAllocator(BlockAllocator<Other>) {}

    T* allocate(size_t count) {
        if (void* block = AllocateBlock(count, sizeof(T)))
            return static_cast<T*>(block);
        throw std::bad_alloc();
    }
    void deallocate(T* block, size_t count) { FreeBlock(block, count * sizeof(T)); }

    bool operator==(const BlockAllocator&) const = default;
};

// For a value a pixel.
template <typename T>
using LargeVector = std::vector<T, BlockAllocator<T>>;

} // namespace raw
