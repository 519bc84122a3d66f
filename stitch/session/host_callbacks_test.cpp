/*
 * Runs the block functions against the platform's memory and against small made-up hosts. The set
 * of callbacks is process-wide and outlasts a test, so each test installs what it needs through
 * SetHost. The recycling test follows, through the fake host's books, which blocks are kept and
 * which are given back.
 */
#include "stitch/session/host_callbacks.h"

#include <gtest/gtest.h>

#include <atomic>
#include <map>
#include <thread>

// A stitch may still be writing pictures to its files when the next one is made.
TEST(HostCallbacks, BlocksAreUsedWhileAnotherHostComes) {
    constexpr int kRounds = 50'000;
    std::atomic<bool> hasEnded = false;
    std::thread writer([&] {
        for (int i = 0; i < kRounds; ++i) {
            // Far below the size that is recycled, so every round goes through the host's
            // callbacks.
            void* block = AllocateBlock(16);
            EXPECT_TRUE(LockBlock(block));
            UnlockBlock(block);
            FreeBlock(block);
        }
        hasEnded = true;
    });
    // An empty set brings the platform's memory each time, so a block made before a change can be
    // freed after it.
    while (!hasEnded)
        SetHost({});
    writer.join();
}

TEST(HostCallbacks, AHostMayLeaveThemOut) {
    StitchCallbacks all{};
    // If this were used although another callback is missing, AllocateBlock would throw.
    all.allocate = [](uint32_t) -> void* { return nullptr; };
    all.lock = [](void* block) { return block; };
    all.unlock = [](void*) { return 0; };
    all.free = [](void*) {};
    for (int missing = 0; missing < 4; missing++) {
        StitchCallbacks callbacks = all; // without one of them the others serve nobody
        if (missing == 0)
            callbacks.allocate = nullptr;
        else if (missing == 1)
            callbacks.lock = nullptr;
        else if (missing == 2)
            callbacks.unlock = nullptr;
        else
            callbacks.free = nullptr;
        SetHost(callbacks);
        FreeBlock(AllocateBlock(16));
    }
    // Cut to 32 bits this would be a request for 16 bytes, and would succeed.
    EXPECT_THROW(AllocateBlock((uint64_t{1} << 32) + 16), std::bad_alloc)
        << "more than a host can be asked for";
    EXPECT_THROW(LockBlock(nullptr), std::bad_alloc);
    EXPECT_TRUE(TellHost(0));
    BlockOwner picture;
    EXPECT_EQ(LoadHostPicture(u"a", picture), kStitchNoPicture);
    ReleaseHostPicture(nullptr);
    EXPECT_THROW(FetchHostResult(nullptr), CodedError);
}

TEST(HostCallbacks, LargeBlocksServeAgainForOthersOfTheirSize) {
    constexpr uint64_t kMegabyte = 1 << 20;
    // Static, because callbacks are plain function pointers and their lambdas can't capture.
    static uint64_t room;
    static std::map<void*, uint64_t> held;
    // What the fake host has left to give; held records the size of each block it has given out.
    room = 1000 * kMegabyte;
    StitchCallbacks callbacks{};
    callbacks.allocate = [](uint32_t bytes) -> void* {
        if (bytes > room)
            return nullptr;
        room -= bytes;
        static uintptr_t last = 0; // nobody looks into them
        void* block = reinterpret_cast<void*>(last += 16);
        held[block] = bytes;
        return block;
    };
    callbacks.lock = [](void* block) { return block; };
    callbacks.unlock = [](void*) { return 0; };
    callbacks.free = [](void* block) {
        room += held.at(block);
        held.erase(block);
    };
    SetHost(callbacks);
    void* last = nullptr;
    {
        const BlockRecycling recycling;
        void* first = AllocateBlock(40 * kMegabyte);
        FreeBlock(first);
        // The spare of 40 MB is less than twice 30, so it serves.
        EXPECT_EQ(AllocateBlock(30 * kMegabyte), first);
        // Rounded up to 32 MB.
        void* second = AllocateBlock(30 * kMegabyte);
        EXPECT_NE(second, first) << "which is in use";
        FreeBlock(first);
        void* large = AllocateBlock(100 * kMegabyte);
        EXPECT_FALSE(held.contains(first)) << "too small, and given back for it";
        FreeBlock(large);
        void* small = AllocateBlock(20 * kMegabyte);
        // Half of 100 is more than 20. The large spare goes back to the host instead.
        EXPECT_NE(small, large) << "far too large for it";
        FreeBlock(small);
        FreeBlock(second);
        // The spares are now 20 and 32 MB, both too large for 8. The smaller goes back and already
        // covers the 8.
        FreeBlock(AllocateBlock(8 * kMegabyte));
        EXPECT_FALSE(held.contains(small)) << "as much goes as comes";
        EXPECT_TRUE(held.contains(second)) << "and no more";
        room = 5000 * kMegabyte;
        // Rounding gives 4096 MB, one byte too many for 32 bits, so the exact size is asked for,
        // and the block isn't kept when freed.
        FreeBlock(
            AllocateBlock(UINT32_MAX - 100)); // rounded up, it would be more than a host can be asked for
        room = 0;
        EXPECT_THROW(AllocateBlock(500 * kMegabyte), std::bad_alloc);
        room = 1000 * kMegabyte;
        last = AllocateBlock(100 * kMegabyte);
        FreeBlock(AllocateBlock(40 * kMegabyte));
        // The 100 MB in use and the spare of 40.
        EXPECT_EQ(held.size(), 2u);
    }
    // The spare went with the recycling; the block in use stays valid.
    EXPECT_EQ(held.size(), 1u);
    FreeBlock(last);
    FreeBlock(AllocateBlock(40 * kMegabyte));
    EXPECT_TRUE(held.empty()) << "from now on nothing is kept";
    // Later tests get the platform's memory again, not the fake.
    SetHost({});
}
