/*
 * Checks that blocks change between one value and real pixels without losing what was written,
 * that copies do not follow their source, and that fill bytes and the checker pattern come out
 * right. Blocks are locked and unlocked in different orders, and FillRunHeap() then crowds the run
 * heap, so that the next lock shows whether the pixels were really kept. Blocks from the Make
 * functions start with one lock, which several tests give back first.
 */
#include "imaging/test_objects.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::Each;
using testing::ElementsAre;

namespace {

std::vector<uint8_t> FirstBytes(const CBlock& block, int count) {
    return {block.data, block.data + count};
}

TEST(Block, FillValueGivesTheBytesOfEachFormat) {
    struct {
        int32_t bits;
        std::vector<uint8_t> bytes;
    } const cases[] = {
        {8, {0x33, 0x33}},
        {16, {0x33, 0x33, 0x33, 0x33}},
        {24, {0x11, 0x22, 0x33, 0x11, 0x22, 0x33}},
        {32, {0x11, 0x22, 0x33, 0x44, 0x11, 0x22, 0x33, 0x44}},
        {48, {0x11, 0x11, 0x22, 0x22, 0x33, 0x33, 0x11, 0x11, 0x22, 0x22, 0x33, 0x33}},
    };
    for (const auto& [bits, bytes] : cases) {
        auto block = CBlock::MakeUniform({0, 0, 2, 1}, bits, 0x44112233);
        // The lock from MakeUniform() comes without data; this second one makes the pixel memory.
        block->Lock();
        EXPECT_EQ(FirstBytes(*block, static_cast<int>(bytes.size())), bytes) << bits;
    }
}

// Makes the paging heap of the tests move everything else out of memory.
void FillRunHeap() {
    std::vector<Owned<CBlock>> others;
    // Together 40 * 65536 = 2621440 pixels of one byte, all alive until the function returns.
    for (int i = 0; i < 40; ++i) {
        others.push_back(CBlock::MakeFor({0, 0, 256, 256}, 8));
        others.back()->FillRect({0, 0, 256, 256}, 0xEE);
        others.back()->Unlock(true);
    }
}

TEST(Block, KeepsWhatAnyOfItsLocksChanged) {
    struct {
        const char* name;
        std::vector<bool> unlocks; // of nested locks, the innermost first
        bool staysUniform;
        uint8_t first; // after a write of 9
    } const cases[] = {
        {"read", {false}, true, 7},
        {"changed", {true}, false, 9},
        {"inner change, outer read", {true, false}, false, 9},
        {"inner read, outer change", {false, true}, false, 9},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        auto block = CBlock::MakeUniform({0, 0, 100, 100}, 8, 7);
        block->Unlock(false);
        EXPECT_TRUE(block->IsUniform());
        for (size_t i = 0; i < test.unlocks.size(); ++i)
            ASSERT_TRUE(block->Lock());
        EXPECT_EQ(block->data[100 * 100 - 1], 7);
        block->data[0] = 9;
        // In the first case the only lock has saved the 7, which comes back, and the 9 is lost. In
        // the third the inner Unlock(true) clears the saved value, so the outer Unlock(false)
        // cannot undo the change.
        for (bool modified : test.unlocks)
            block->Unlock(modified);
        EXPECT_EQ(block->data, nullptr);
        EXPECT_EQ(block->IsUniform(), test.staysUniform);
        FillRunHeap();
        ASSERT_TRUE(block->Lock());
        EXPECT_THAT(FirstBytes(*block, 2), ElementsAre(test.first, 7));
    }
}

TEST(Block, ThatWasReadUnderTwoLocksKeepsItsPixels) {
    auto block = CBlock::MakeUniform({0, 0, 100, 100}, 8, 7);
    block->Unlock(false);
    block->Lock();
    // This lock finds data already there and saves no value to go back to, which is why the pixels
    // stay although nobody changed them.
    block->Lock();
    block->Unlock(false);
    block->Unlock(false);
    EXPECT_FALSE(block->IsUniform());
    FillRunHeap();
    block->Lock();
    EXPECT_THAT(FirstBytes(*block, 100 * 100), Each(7));
}

TEST(Block, CopiesAreLikeTheirSource) {
    int32_t error = 0;
    BlockRecord* source = zelCreateBlock(4 * 3 * 5, kBlockBottomUp, &error);
    source->rect = {10, 20, 14, 25};
    source->bitsPerPixel = 24;
    source->stride = 12;
    std::fill_n(source->data, 60, uint8_t{5});
    BlockRecord* copy = zelCloneBlock(source, &error);
    // The source is still locked by its maker, so its bytes were copied at once and this 6 must
    // not show in the clone.
    source->data[0] = 6;
    ASSERT_TRUE(copy && copy->data);
    EXPECT_THAT(std::vector<uint8_t>(copy->data, copy->data + 60), Each(5));
    EXPECT_TRUE(AreEqual(copy->rect, source->rect));
    EXPECT_THAT((std::vector{copy->kind, copy->bitsPerPixel, copy->stride}),
                ElementsAre(kBlockBottomUp, 24, 12));
    zelDestroyBlock(copy);
    zelDestroyBlock(source);
    // The address no longer belongs to a block, so ending it again does nothing and gives 0.
    EXPECT_EQ(zelDestroyBlock(source), 0);

    auto uniform = CBlock::MakeUniform({0, 0, 9, 9}, 8, 3);
    // Both are null: without data in the source, the clone gets none.
    EXPECT_EQ(uniform->Clone()->data, uniform->data);
    uniform->Lock(); // whoever sees pixels wants them in the copy, for as long as it is locked
    auto seen = uniform->Clone();
    ASSERT_TRUE(seen->data);
    EXPECT_THAT(std::vector<uint8_t>(seen->data, seen->data + 9), Each(3));
    // The clone's lock has saved the 3, so its pixels are given up with that lock.
    seen->Unlock(false);
    EXPECT_TRUE(seen->IsUniform());
    EXPECT_EQ(seen->FillValue(), 3u);
    EXPECT_EQ(error, 0);
}

TEST(Block, WithoutBytesGetsZerosWhenItIsLocked) {
    auto block = CBlock::Make(0, kBlockTopDown);
    EXPECT_EQ(block->data, nullptr);
    block->rect = {0, 0, 3, 3};
    block->bitsPerPixel = 8;
    block->Unlock(false);
    EXPECT_TRUE(block->IsUniform());
    block->Lock();
    // Materialise() works out the stride itself: 3 bytes are rounded up to 4, and three such rows
    // make the 12 bytes checked next, padding included.
    EXPECT_EQ(block->stride, 4);
    EXPECT_THAT(FirstBytes(*block, 12), Each(0));
}

TEST(CheckerTile, ShowsSquaresOfEightPixels) {
    const BlockRecord* tile = CheckerTile();
    auto at = [&](int x, int y) { return int{tile->data[y * tile->stride + x * 3]}; };
    // The last point lies in square (15, 15), whose sum 30 is even, so it is white like (0, 0) and
    // (8, 8). Grey squares begin with 198 in even columns.
    EXPECT_THAT((std::vector{at(0, 0), at(8, 0), at(9, 0), at(0, 8), at(1, 8), at(8, 8), at(127, 127)}),
                ElementsAre(255, 198, 206, 198, 206, 255, 255));
}

} // namespace
