/*
 * Refills six buffers in random order, each with a mark of its own, so that a block left unzeroed
 * or overlapping another shows up as a wrong byte.
 */
#include "raw/core/context/buffer.h"

#include <gtest/gtest.h>

#include <random>

namespace raw {
namespace {

TEST(Blocks, ComeZeroedAndApartWhateverWasFreedBefore) {
    std::minstd_rand random(7);
    std::array<Buffer<uint8_t>, 6> blocks;
    const auto holdsOnly = [](const Buffer<uint8_t>& block, size_t value) {
        return std::vector<uint8_t>(block.size(), value) ==
               std::vector<uint8_t>(block.data(), block.data() + block.size());
    };
    for (int32_t turn = 0; turn < 40; ++turn) {
        const size_t which = random() % blocks.size();
        Buffer<uint8_t>& block = blocks[which];
        // A buffer not yet allocated is empty and passes with any mark.
        ASSERT_TRUE(holdsOnly(block, which + 1));
        ASSERT_TRUE(block.Allocate(random() % (turn % 4 ? 5 << 20 : 40 << 20)));
        ASSERT_TRUE(holdsOnly(block, 0));
        std::fill_n(block.data(), block.size(), which + 1);
    }
    // Times four bytes, this count overflows size_t; it must be refused, not wrapped.
    EXPECT_FALSE(Buffer<uint32_t>().Allocate(SIZE_MAX / 2));
    blocks = {};
    ReleaseSparePages();
}

} // namespace
} // namespace raw
