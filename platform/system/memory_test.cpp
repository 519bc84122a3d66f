/*
 * Exercises memory blocks from two sides: what a caller sees through a handle, and what the
 * process then does with its memory, read from mallinfo2 and /proc. The second group is built only
 * without the address and thread sanitizers, which bring an allocator of their own. All tests
 * share one heap and its settings, so the test of kept memory first gives back what earlier ones
 * left, and the test of the settings themselves runs in a new process.
 */
#include "platform/system/memory.h"

#include <gtest/gtest.h>

#include <cinttypes>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <malloc.h>
#include <string>
#include <thread>
#include <unistd.h>
#include <vector>

TEST(Memory, BlocksAreZeroedAlignedAndKeepTheirSize) {
    // Size 0 must still give a real handle, and 17 must be reported as asked, not rounded up to
    // the alignment.
    for (size_t size : {size_t{0}, size_t{1}, size_t{17}, size_t{5'000'000}}) {
        HANDLE block = GlobalAlloc(GMEM_MOVEABLE, size);
        auto* bytes = static_cast<unsigned char*>(GlobalLock(block));
        ASSERT_EQ(bytes, block);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(bytes) % 16, 0u);
        EXPECT_EQ(GlobalSize(block), size);
        EXPECT_EQ(std::vector<unsigned char>(bytes, bytes + size), std::vector<unsigned char>(size));
        // A later block may get this memory again; its zero check would then find the 0xAB bytes
        // if they were not cleared.
        std::memset(bytes, 0xAB, size);
        EXPECT_EQ(GlobalFree(block), nullptr);
    }
}

TEST(Memory, GrowingKeepsTheBytesAndClearsTheRest) {
    HANDLE block = GlobalAlloc(GHND, 4);
    std::memcpy(GlobalLock(block), "abcd", 4);
    // No zeroing is asked for, yet bytes 4 to 7 must read 0. The block may move, so the answer
    // replaces the old handle.
    block = GlobalReAlloc(block, 100, 0);
    EXPECT_EQ(std::memcmp(GlobalLock(block), "abcd\0\0\0\0", 8), 0);
    block = GlobalReAlloc(block, 2, 0);
    EXPECT_EQ(GlobalSize(block), 2u);
    GlobalFree(block);
}

TEST(Memory, FreedAndForeignHandlesAreRefused) {
    HANDLE block = GlobalAlloc(GHND, 64);
    // Aligned to 16 like a real handle, so alignment alone can't expose it.
    HANDLE inside = static_cast<char*>(block) + 16;
    EXPECT_EQ(GlobalLock(inside), nullptr);
    GlobalFree(block);
    char local[64];
    // Nothing may be read through these before they are refused: 1 and -1 are no readable
    // addresses.
    for (HANDLE handle : {block, HANDLE{}, reinterpret_cast<HANDLE>(1), reinterpret_cast<HANDLE>(-1),
                          static_cast<HANDLE>(local)}) {
        EXPECT_EQ(GlobalLock(handle), nullptr);
        EXPECT_EQ(GlobalSize(handle), 0u);
        EXPECT_EQ(GlobalReAlloc(handle, 8, 0), nullptr);
        EXPECT_EQ(GlobalFree(handle), handle);
    }
}

TEST(Memory, ManyThreadsShareIt) {
    std::vector<std::thread> threads;
    for (int t = 0; t < 8; t++)
        threads.emplace_back([t] {
            std::vector<HANDLE> blocks;
            for (int i = 0; i < 20000; i++) {
                // Sizes run from 8 to 207, so byte 7 lies inside even the smallest block.
                HANDLE block = GlobalAlloc(0, 8 + i % 200);
                static_cast<char*>(GlobalLock(block))[7] = static_cast<char>(t);
                blocks.push_back(block);
                if (i % 3 == 0) {
                    // Every third round frees the block at a third of the index: round 6 frees
                    // block 2. Each index comes up once, and round 0 frees the block it has just
                    // made.
                    HANDLE old = blocks[i / 3];
                    ASSERT_EQ(static_cast<char*>(GlobalLock(old))[7], static_cast<char>(t));
                    GlobalFree(old);
                    // Another thread may be given the same address next; without the null, the
                    // last loop would free that thread's block.
                    blocks[i / 3] = nullptr;
                }
            }
            for (HANDLE block : blocks)
                GlobalFree(block);
        });
    for (std::thread& thread : threads)
        thread.join();
}

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
TEST(Memory, WhatWasFreedIsKeptWhileItIsWanted) {
    // The second number in statm counts resident pages.
    const auto resident = [] {
        size_t all = 0, pages = 0;
        std::ifstream("/proc/self/statm") >> all >> pages;
        return pages * sysconf(_SC_PAGESIZE);
    };
    GlobalFree(GlobalAlloc(GHND, 1 << 20));
    // Counts the blocks that have a mapping of their own. The large block freed just before makes
    // the next ones come from kept memory, so the vector must not raise it.
    const size_t mapped = mallinfo2().hblks;
    const std::vector<char> picture(16 << 20);
    EXPECT_EQ(mallinfo2().hblks, mapped); // taken from what is kept
    constexpr size_t kBlock = 1 << 20, kBlocks = 64;
    ReturnFreedMemory(); // that of the tests before
    const size_t before = resident();
    KeepFreedMemory();
    // Filling with 1 touches the pages, without which they would not be resident. Of the 64 MiB
    // freed here more than 32 must stay, and after the return less than 16; the gap leaves room
    // for other changes.
    std::vector<std::vector<char>>(kBlocks, std::vector<char>(kBlock, 1)).clear();
    EXPECT_GT(resident(), before + kBlocks / 2 * kBlock);
    ReturnFreedMemory();
    EXPECT_LT(resident(), before + kBlocks / 4 * kBlock);
}

TEST(Memory, OnlyPicturesChangeHowTheProcessKeepsMemory) {
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // in a new process
    // The count is read while the vector still lives, since its mapping would go with it.
    const auto isMapped = [] {
        const size_t mapped = mallinfo2().hblks;
        const std::vector<char> block(16 << 20);
        return mallinfo2().hblks > mapped;
    };
    const auto check = [&] {
        const bool before = isMapped();
        GlobalFree(GlobalAlloc(GHND, 192 << 10));
        // Only the exit code reaches the parent: 0 when 16 MiB got its own mapping before the 192
        // KiB block was freed, and none after.
        std::exit(before && !isMapped() ? 0 : 1);
    };
    EXPECT_EXIT(check(), testing::ExitedWithCode(0), "");
}

TEST(Memory, HeapsLieInLargePages) {
    if (!std::filesystem::exists("/sys/kernel/mm/transparent_hugepage"))
        GTEST_SKIP() << "This system has none";
    const auto check = [] {
        std::vector<HANDLE> blocks(32);
        for (HANDLE& block : blocks)
            block = GlobalAlloc(GHND, 1 << 20); // too small to hold a large page
        const auto last = reinterpret_cast<uintptr_t>(blocks.back());
        std::ifstream maps("/proc/self/smaps");
        std::string line;
        // Mappings are listed by rising address, so the first that ends beyond the block holds it.
        // Lines without a range leave the end as it was.
        for (uintptr_t start = 0, end = 0; end <= last && std::getline(maps, line);)
            std::sscanf(line.c_str(), "%" SCNxPTR "-%" SCNxPTR " ", &start, &end);
        while (std::getline(maps, line) && !line.starts_with("VmFlags:"))
            ;
        // This flag says that large pages were asked for, not that the system has handed any out.
        EXPECT_NE(line.find(" hg"), std::string::npos) << line;
        for (HANDLE block : blocks)
            GlobalFree(block);
    };
    check();
    // Other threads may allocate from arenas of their own, which need the same advice as the main
    // heap.
    std::thread(check).join();
}
#endif
