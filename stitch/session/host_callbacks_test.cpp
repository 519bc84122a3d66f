#include "stitch/session/host_callbacks.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

// A stitch may still be writing pictures to its files when the next one is made.
TEST(HostCallbacks, BlocksAreUsedWhileAnotherHostComes) {
    constexpr int kRounds = 50'000;
    std::atomic<bool> hasEnded = false;
    std::thread writer([&] {
        for (int i = 0; i < kRounds; ++i) {
            void* block = AllocateBlock(16);
            EXPECT_TRUE(LockBlock(block));
            UnlockBlock(block);
            FreeBlock(block);
        }
        hasEnded = true;
    });
    while (!hasEnded)
        SetHost({});
    writer.join();
}
