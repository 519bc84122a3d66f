/*
 * Gives paging heaps more pixels than their budget and checks that contents, addresses and handles
 * survive while blocks go out to the file and come back. Tiles are filled with a single value, so
 * a lost or mixed-up block shows as a wrong word. Further tests cover blocks larger than the heap,
 * a full disk, handles of the wrong heap and several threads.
 */
#include "outside/zelsys/zelsys.h"
#include "platform/system/memory.h"

#include <gtest/gtest.h>

#include <csignal>
#include <cstring>
#include <random>
#include <sys/mman.h>
#include <sys/resource.h>
#include <thread>
#include <vector>

namespace {

constexpr size_t kMegabyte = 1 << 20;

// A block whose every word tells which block it is and how often it was written.
struct Tile {
    // 200'000 bytes, which the heap rounds up to 49 pages or 200'704 bytes.
    static constexpr size_t kWords = 50'000;
    HANDLE handle;
    uint32_t value;

    // A lock that fails gives null and counts as not holding the value.
    bool Holds(ZelHeap heap) const {
        HeapLock lock(heap, handle);
        const uint32_t* words = lock.As<uint32_t>();
        for (size_t i = 0; words && i < kWords; i++)
            if (words[i] != value)
                return false;
        return words != nullptr;
    }
    void Write(ZelHeap heap, uint32_t newValue) {
        HeapLock lock(heap, handle);
        // Once the file has a copy, a block not marked as changed is moved out without being
        // written, and the new words would be lost.
        lock.SetChanged();
        std::fill_n(lock.As<uint32_t>(), kWords, value = newValue);
    }
};

std::vector<Tile> MakeTiles(ZelHeap heap, uint32_t count) {
    std::vector<Tile> tiles;
    for (uint32_t i = 0; i < count; i++) {
        // Pages taken over from a freed block still hold its old bytes unless the heap clears
        // them.
        tiles.push_back({zelHeapAlloc(heap, Tile::kWords * 4, 0), 0});
        EXPECT_TRUE(tiles.back().Holds(heap)) << "new blocks read 0";
        tiles.back().Write(heap, i + 1);
    }
    return tiles;
}

// The first call for a handle locks it, notes the address and answers true. Later calls ask the
// system about the first page without touching it. The notes last as long as the program, so a
// handle must not be freed between its calls.
bool IsInMemory(ZelHeap heap, HANDLE handle) {
    // The address is steady, and a lock would bring the block back: lock it once to learn it.
    static std::vector<std::pair<HANDLE, void*>> known;
    for (auto& [block, address] : known)
        if (block == handle) {
            unsigned char resident = 0;
            mincore(address, 4096, &resident);
            return resident & 1;
        }
    HeapLock lock(heap, handle);
    known.emplace_back(handle, lock.As<void>());
    return true;
}

} // namespace

TEST(PagingHeap, KeepsMorePixelsThanMemory) {
    ZelHeap heap = zelHeapCreate(4 * kMegabyte);
    std::vector<Tile> tiles = MakeTiles(heap, 200);
    // This round only learns the addresses, and its locks still move blocks about. The next one
    // counts without disturbing anything.
    for (const Tile& tile : tiles)
        IsInMemory(heap, tile.handle);
    size_t resident = 0;
    for (const Tile& tile : tiles)
        resident += IsInMemory(heap, tile.handle);
    // 4 MB hold 20 of these tiles, out of the 200 that were made.
    EXPECT_LE(resident * Tile::kWords * 4, 4 * kMegabyte);

    std::mt19937 random(1);
    for (int i = 0; i < 1000; i++) {
        Tile& tile = tiles[random() % tiles.size()];
        ASSERT_TRUE(tile.Holds(heap));
        if (i % 3 == 0)
            tile.Write(heap, random());
        if (i % 7 == 0) {
            // The new block may get the pages of an old one, and must read 0 when its turn comes
            // again.
            zelHeapFree(heap, tile.handle);
            tile = {zelHeapAlloc(heap, Tile::kWords * 4, 0), 0};
        }
    }
    for (const Tile& tile : tiles)
        ASSERT_TRUE(tile.Holds(heap));
    zelHeapDestroy(heap);
    // Destroying closes the heap but keeps the object, so late calls are answered: locks and
    // allocations with null, a free by doing nothing.
    EXPECT_EQ(zelHeapLock(heap, tiles[0].handle, 0), nullptr);
    EXPECT_EQ(zelHeapAlloc(heap, 100, 0), nullptr);
    zelHeapFree(heap, tiles[0].handle);
}

TEST(PagingHeap, LockedBlocksStay) {
    ZelHeap heap = zelHeapCreate(kMegabyte);
    Tile tile{zelHeapAlloc(heap, Tile::kWords * 4, 0), 0};
    auto* words = static_cast<uint32_t*>(zelHeapLock(heap, tile.handle, 0));
    EXPECT_EQ(zelHeapLock(heap, tile.handle, 0), words);
    // One of the two locks is left. It has to hold the block in place while 20 tiles, about 4 MB,
    // pass through a heap of 1 MB.
    zelHeapUnlock(heap, tile.handle, 0);
    std::fill_n(words, Tile::kWords, tile.value = 77);
    MakeTiles(heap, 20);
    EXPECT_EQ(words[Tile::kWords - 1], 77u);
    zelHeapUnlock(heap, tile.handle, 1);
    // The count stops at 0. At -1 it would mean "moved out", and the next lock would read the
    // block from the file.
    zelHeapUnlock(heap, tile.handle, 1); // one too many does no harm
    MakeTiles(heap, 20);
    EXPECT_TRUE(tile.Holds(heap));
    EXPECT_EQ(zelHeapLock(heap, tile.handle, 0), words) << "a block keeps its address";
    zelHeapDestroy(heap);
}

TEST(PagingHeap, TakesBlocksLargerThanItself) {
    ZelHeap heap = zelHeapCreate(kMegabyte);
    // More than half the budget, so the heap tries to map it from the file instead of counting it
    // as resident.
    HANDLE block = zelHeapAlloc(heap, 20 * kMegabyte, 0);
    EXPECT_EQ(zelHeapSize(heap, block), 20 * kMegabyte);
    {
        HeapLock lock(heap, block);
        EXPECT_EQ(lock.As<char>()[20 * kMegabyte - 1], 0);
        std::memset(lock.As<char>(), 5, 20 * kMegabyte);
        lock.SetChanged();
    }
    // The size in pages changes, so a new block is made, the old 20 MB are copied and the old
    // handle is freed. The added megabyte reads 0.
    block = zelHeapReAlloc(heap, block, 21 * kMegabyte, 0);
    HeapLock lock(heap, block);
    EXPECT_EQ(lock.As<char>()[20 * kMegabyte - 1], 5);
    EXPECT_EQ(lock.As<char>()[20 * kMegabyte], 0);
    // The lock is released only after this, when the heap no longer finds the block and ignores
    // the call.
    zelHeapDestroy(heap);
}

TEST(PagingHeap, GrowsBeyondItsBudgetWhenTheDiskIsFull) {
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // Less than the 200'704 bytes of one tile, so no tile can be written out whole and all must
    // stay in memory.
    rlimit full = {200'000, before.rlim_max};
    // Writing past the limit raises SIGXFSZ, which by default ends the process. Ignored, it leaves
    // the write to fail with an error.
    auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    ZelHeap heap = zelHeapCreate(kMegabyte);
    std::vector<Tile> tiles = MakeTiles(heap, 30);
    // Large enough to be mapped, but its disk space can't be claimed, so it falls back to ordinary
    // pages.
    HANDLE large = zelHeapAlloc(heap, 2 * kMegabyte, 0);
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, oldHandler);
    EXPECT_TRUE(HeapLock(heap, large));
    for (const Tile& tile : tiles)
        EXPECT_TRUE(tile.Holds(heap));
    zelHeapDestroy(heap);
}

TEST(PagingHeap, HeapsRefuseEachOthersHandles) {
    ZelHeap heap = zelHeapCreate(kMegabyte);
    ZelHeap other = zelHeapCreate(kMegabyte);
    HANDLE block = zelHeapAlloc(heap, 100, 0);
    HANDLE plain = zelHeapAlloc(nullptr, 100, 0);
    EXPECT_EQ(GlobalLock(plain), plain);
    EXPECT_EQ(zelHeapLock(nullptr, block, 0), nullptr);
    // The record is a genuine one, but it names the heap that made it, and that is not this one.
    EXPECT_EQ(zelHeapLock(other, block, 0), nullptr);
    EXPECT_EQ(zelHeapLock(heap, plain, 0), nullptr);
    EXPECT_EQ(zelHeapLock(heap, nullptr, 0), nullptr);
    zelHeapFree(heap, block);
    EXPECT_EQ(zelHeapLock(heap, block, 0), nullptr);
    zelHeapFree(heap, block);
    zelHeapFree(nullptr, plain);
    EXPECT_EQ(zelHeapLock(nullptr, plain, 0), nullptr);
    zelHeapDestroy(heap);
    zelHeapDestroy(other);
}

TEST(PagingHeap, ThreadsWorkSideBySide) {
    ZelHeap heap = zelHeapCreate(4 * kMegabyte);
    std::vector<std::thread> threads;
    for (uint32_t t = 0; t < 4; t++)
        threads.emplace_back([heap, t] {
            // Four threads with 12 tiles each need about 9.6 MB of a 4 MB heap, so they keep
            // pushing out each other's blocks. Each touches only its own tiles; what they share is
            // the heap.
            std::vector<Tile> tiles = MakeTiles(heap, 12);
            std::mt19937 random(t);
            for (int i = 0; i < 200; i++) {
                Tile& tile = tiles[random() % tiles.size()];
                ASSERT_TRUE(tile.Holds(heap));
                tile.Write(heap, random());
            }
            for (const Tile& tile : tiles)
                zelHeapFree(heap, tile.handle);
        });
    for (std::thread& thread : threads)
        thread.join();
    zelHeapDestroy(heap);
}
