/*
 * Checks the pool's heap by exact addresses in small buffers, which fixes the header size, the
 * rounding and the splitting rule; then what is refused, and the alignment on both heaps.
 */
#include "denoise/pools/memory_pool.h"

#include <gtest/gtest.h>

using namespace denoise;

TEST(MemoryPool, SplitsAndMergesBlocks) {
    alignas(4) uint8_t buffer[1000];
    DenoisePool* pool = PoolInit(buffer, sizeof(buffer));
    ASSERT_EQ(static_cast<void*>(pool), buffer);
    // Two headers leave 984 of the 1000 bytes, and 985 is rounded up to 988.
    EXPECT_EQ(PoolBlockAlloc(pool, 985), nullptr);
    void* small = PoolBlockAlloc(pool, 10);
    EXPECT_EQ(small, buffer + 8);
    // What would be left is too small for a block of its own.
    void* rest = PoolBlockAlloc(pool, 956);
    // 8 + 12 + 8: ten bytes take twelve, between two headers.
    EXPECT_EQ(rest, buffer + 28);
    EXPECT_EQ(PoolBlockAlloc(pool, 1), nullptr);

    int stranger;
    PoolBlockFree(pool, &stranger);
    // Freeing the small block first makes the other merge backwards; the other order merges
    // forwards. Either way 984 bytes must be in one piece again.
    for (const bool smallFirst : {true, false}) {
        PoolBlockFree(pool, smallFirst ? small : rest);
        PoolBlockFree(pool, smallFirst ? rest : small);
        void* all = PoolBlockAlloc(pool, 984);
        ASSERT_EQ(all, buffer + 8);
        PoolBlockFree(pool, all);
        small = PoolBlockAlloc(pool, 10);
        rest = PoolBlockAlloc(pool, 956);
    }
}

TEST(MemoryPool, RefusesWhatItCantServe) {
    alignas(4) uint8_t buffer[100];
    EXPECT_EQ(PoolInit(nullptr, 100), nullptr);
    // Twenty bytes are the least: two headers and four bytes between them.
    EXPECT_EQ(PoolInit(buffer, 19), nullptr);
    EXPECT_NE(PoolInit(buffer, 20), nullptr);
    EXPECT_EQ(PoolBlockAlloc(nullptr, 1), nullptr);
    EXPECT_EQ(PoolBlockAlloc(PoolInit(buffer, 100), 0), nullptr);
    EXPECT_EQ(AlignedPoolAlloc(nullptr, 100, 12), nullptr);
}

TEST(MemoryPool, AlignsBlocksOnBothHeaps) {
    alignas(4) uint8_t buffer[1000];
    for (DenoisePool* pool : {PoolInit(buffer + 1, 999), static_cast<DenoisePool*>(nullptr)}) {
        for (const size_t alignment : {1, 4, 16, 64}) {
            void* block = AlignedPoolAlloc(pool, 100, alignment);
            ASSERT_NE(block, nullptr);
            // An alignment of 1 is raised to 4.
            EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % std::max<size_t>(alignment, 4), 0u);
            memset(block, 0xFF, 100);
            AlignedPoolFree(pool, block);
        }
    }
}
