// A first-fit heap inside a buffer of the caller. Blocks follow each other, each behind a header of two
// 32-bit words; a header with the size 0xFFFFFFFF ends the chain.
#include "denoise/pools/memory_pool.h"

#include "platform/locks.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace {

struct Header {
    uint32_t size;
    uint32_t used;

    bool IsEnd() const { return size == 0xFFFFFFFF; }
    uint8_t* Payload() { return reinterpret_cast<uint8_t*>(this + 1); }
    Header* Next() { return reinterpret_cast<Header*>(Payload() + size); }
};

constexpr size_t kSmallestRest = 32;
// Keeps block sizes below the end mark, and a request rounded up to four bytes within 32 bits.
constexpr uintptr_t kLargestPool = 0xFFFFFFE0;

Header* First(DenoisePool* pool) {
    return reinterpret_cast<Header*>(pool);
}

// Pools that are used at the same time seldom share a lock.
Mutex& LockOf(const DenoisePool* pool) {
    static Mutex locks[64];
    // The product's top six bits choose one of the 64 locks. Pools that start in the same
    // 4096-byte page get the same one.
    return locks[reinterpret_cast<uintptr_t>(pool) / 4096 * 0x9E3779B97F4A7C15 >> 58];
}

} // namespace

DenoisePool* PoolInit(void* buffer, size_t size) {
    if (!buffer)
        return nullptr;
    const auto address = reinterpret_cast<uintptr_t>(buffer);
    const uintptr_t start = (address + 3) & ~uintptr_t(3);
    const uintptr_t end = address + std::min<uintptr_t>(size, kLargestPool);
    if (end < start + 4 + 16)
        return nullptr;
    // Both headers are taken off: 1000 aligned bytes leave one free block of 984.
    const uint32_t usable = static_cast<uint32_t>(((end - start) & ~uintptr_t(3)) - 16);
    auto* first = reinterpret_cast<Header*>(start);
    *first = {usable, 0};
    *first->Next() = {0xFFFFFFFF, 0};
    return reinterpret_cast<DenoisePool*>(first);
}

void* PoolBlockAlloc(DenoisePool* pool, size_t size) {
    if (!pool || size == 0 || size > kLargestPool)
        return nullptr;
    const uint32_t needed = static_cast<uint32_t>((size + 3) & ~size_t(3));
    for (Header* block = First(pool); !block->IsEnd(); block = block->Next()) {
        if (block->used || block->size < needed)
            continue;
        // A rest too small for a header and 32 bytes stays with the block. Of 984 free bytes, a
        // request for 12 leaves 984 - 12 - 8 = 964; a request for 956 from those would leave
        // nothing, so it gets all 964.
        if (block->size >= needed + sizeof(Header) + kSmallestRest) {
            const uint32_t rest = block->size - needed - static_cast<uint32_t>(sizeof(Header));
            // Next() counts from the size, so this comes before the new header is written.
            block->size = needed;
            *block->Next() = {rest, 0};
        }
        block->used = 1;
        return block->Payload();
    }
    return nullptr;
}

void PoolBlockFree(DenoisePool* pool, void* pointer) {
    if (!pool || !pointer)
        return;
    Header* before = nullptr;
    Header* block = First(pool);
    while (!block->IsEnd() && block->Payload() != pointer) {
        before = block;
        block = block->Next();
    }
    if (block->IsEnd())
        return;
    block->used = 0;
    Header* after = block->Next();
    // Merging with the block after comes first, so that the one before takes in both. As each call
    // does this, two free blocks never lie side by side, and one look to each side is enough.
    if (!after->IsEnd() && !after->used)
        block->size += after->size + sizeof(Header);
    if (before && !before->used)
        before->size += block->size + sizeof(Header);
}

// A null pool stands for the process heap, so PoolFree needs the same pool.
void* PoolAlloc(DenoisePool* pool, size_t size) {
    return pool ? PoolBlockAlloc(pool, size) : malloc(size);
}

void PoolFree(DenoisePool* pool, void* block) {
    if (pool)
        PoolBlockFree(pool, block);
    else
        free(block);
}

void PoolFillBytes(void* destination, int32_t value, size_t count) {
    if (count > 0)
        memset(destination, value, count);
}

namespace denoise {

void* AlignedPoolAlloc(DenoisePool* pool, size_t size, size_t alignment) {
    if (alignment == 0 || (alignment & (alignment - 1)) != 0)
        return nullptr;
    alignment = std::max<size_t>(alignment, 4);
    const size_t whole = size + alignment + sizeof(void*);
    void* raw;
    if (pool) {
        Guard lock(LockOf(pool));
        raw = PoolBlockAlloc(pool, whole);
    } else {
        raw = malloc(whole);
    }
    if (!raw)
        return nullptr;
    // This lies at least a pointer's size and at most alignment + sizeof(void*) behind raw, so the
    // pointer fits before it and the size after it. With 8-byte pointers, raw 1004 and alignment
    // 16 give 1028, rounded down to 1024; the pointer stands at 1016.
    const uintptr_t result =
        (reinterpret_cast<uintptr_t>(raw) + alignment + sizeof(void*)) & ~(uintptr_t(alignment) - 1);
    // What was allocated stands before the block, where it may not be aligned for a pointer.
    memcpy(reinterpret_cast<void*>(result - sizeof(void*)), &raw, sizeof(void*));
    return reinterpret_cast<void*>(result);
}

void AlignedPoolFree(DenoisePool* pool, void* block) {
    if (!block)
        return;
    void* raw;
    // PoolBlockFree knows a block only by the address that PoolBlockAlloc gave, not by the aligned
    // one.
    memcpy(&raw, static_cast<uint8_t*>(block) - sizeof(void*), sizeof(void*));
    if (pool) {
        Guard lock(LockOf(pool));
        PoolBlockFree(pool, raw);
    } else {
        free(raw);
    }
}

} // namespace denoise
