/*
 * Runs the vector kernels and their namesakes in plain on the same random input and demands equal
 * results, then holds some plain forms to values worked out by hand. In the typed test the calls
 * follow the filter's order, accumulating first and writing back after, and the blends work on the
 * planes that WriteBack has just changed. Without __SSE2__ both names mean the same function, so
 * the comparisons say something only where the vector code is built.
 */
#include "denoise/filter/block_kernels.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

using namespace denoise;

namespace {

constexpr int kStride = 32;

// Random samples, now over their whole range and now close to each other or at its ends.
template <class Sample>
std::vector<Sample> RandomPlane(std::mt19937& random) {
    constexpr int kLow = std::numeric_limits<Sample>::min(), kHigh = std::numeric_limits<Sample>::max();
    const int spread = std::uniform_int_distribution(0, kHigh - kLow)(random);
    const int center = std::uniform_int_distribution(kLow, kHigh)(random);
    // The range may reach past what Sample holds, which is why it is drawn as int and clamped
    // afterwards. For uint8_t, a centre of 250 and a spread of 100 give 200 to 300, and everything
    // above 255 becomes 255, so many samples sit exactly at the limit. A spread of 0 gives a flat
    // plane.
    std::uniform_int_distribution sample(center - spread / 2, center + spread / 2);
    std::vector<Sample> plane(kStride * kStride);
    for (Sample& value : plane)
        value = static_cast<Sample>(std::clamp(sample(random), kLow, kHigh));
    return plane;
}

} // namespace

template <class Sample>
class BlockKernels : public testing::Test {};
using Samples = testing::Types<uint8_t, int8_t, uint16_t, int16_t>;
TYPED_TEST_SUITE(BlockKernels, Samples);

TYPED_TEST(BlockKernels, GiveTheValuesOfThePlainForms) {
    // The fixed seed repeats the same rounds on each run with the same standard library, so the
    // round named in a failure can be found again.
    std::mt19937 random(3);
    const auto number = [&random](int low, int high) {
        return std::uniform_int_distribution(low, high)(random);
    };
    for (int round = 0; round < 2000; ++round) {
        const std::vector<TypeParam> plane = RandomPlane<TypeParam>(random);
        // Row 12, column 12 leaves room on each side: with radius 3 and size 8 the window reads
        // rows and columns 9 to 22 of the 32.
        const TypeParam* block = &plane[12 * kStride + 12];
        // Four rounds in a row cover both sizes with both radii. Since keep is 0 in every third
        // round, twelve rounds bring that case to each of the four pairs too.
        const int size = round % 2 ? 4 : 8, radius = round / 2 % 2 ? 1 : 3;

        alignas(16) int16_t weights[kWindowEntries] = {};
        int32_t total = 0;
        for (int i = 0; i < (2 * radius + 1) * kWindowRow; ++i) {
            // Entries beyond the window's side stay zero. With radius 1 only the first three
            // columns of a row get a weight, as the rest belong to no block.
            weights[i] = static_cast<int16_t>(i % kWindowRow <= 2 * radius ? number(0, 64) : 0);
            total += weights[i];
        }
        alignas(32) int32_t expected[64] = {}, sums[64] = {};
        plain::AccumulateWindow(expected, block, kStride, weights, radius, size);
        AccumulateWindow(sums, block, kStride, weights, radius, size);
        ASSERT_TRUE(std::equal(sums, sums + 64, expected));
        const int weight = number(0, 64);
        // The sums of the window are still in place, so this also shows that AccumulateBlock adds
        // to them. The block one row up differs from the window's centre, which would reveal a
        // wrong address.
        plain::AccumulateBlock(expected, block - kStride, kStride, weight, size);
        AccumulateBlock(sums, block - kStride, kStride, weight, size);
        ASSERT_TRUE(std::equal(sums, sums + 64, expected));
        // WriteBack takes total as the weight behind the sums. Random weights can add up to 0, so
        // it is raised to at least 64.
        total = std::max(total + weight, 64);

        const int keep = round % 3 == 0 ? 0 : number(0, 300);
        std::vector<TypeParam> plainOut = plane, out = plane;
        // Whole planes are compared, not just the block, so a kernel that writes outside its size
        // x size samples fails as well.
        const auto compare = [&](const char* what) {
            ASSERT_EQ(out, plainOut) << what << ", round " << round;
        };
        plain::WriteBack(block, kStride, total, keep, size, &plainOut[5], kStride, expected);
        // Column 5 puts the output at an address that is not a multiple of 16 bytes from the
        // plane's start.
        WriteBack(block, kStride, total, keep, size, &out[5], kStride, sums);
        compare("WriteBack");

        const BlockStatistics statistics = Statistics(block, kStride);
        ASSERT_EQ(statistics.sum, plain::Statistics(block, kStride).sum);
        ASSERT_EQ(statistics.energy, plain::Statistics(block, kStride).energy);
        // Statistics covers 64 samples whatever the size is, so adding 32 and shifting by 6 gives
        // their rounded mean. Index 40 is row 1, column 8, which overlaps the block just written
        // back.
        plain::BlendTowardValue(&plainOut[40], kStride, (statistics.sum + 32) >> 6, keep, size);
        BlendTowardValue(&out[40], kStride, (statistics.sum + 32) >> 6, keep, size);
        compare("BlendTowardValue");
        // BlendTowardCoarse is declared for the unsigned sample types alone.
        if constexpr (std::is_unsigned_v<TypeParam>) {
            plain::BlendTowardCoarse(block, kStride, &plainOut[40], kStride, keep, size);
            BlendTowardCoarse(block, kStride, &out[40], kStride, keep, size);
            compare("BlendTowardCoarse");
        }
    }
}

TEST(BlockDistances, AreThoseOfThePlainForm) {
    std::mt19937 random(5);
    for (int round = 0; round < 1000; ++round) {
        const std::vector<uint8_t> plane = RandomPlane<uint8_t>(random);
        const uint8_t* block = &plane[12 * kStride + 12];
        const int radius = round % 2 ? 1 : 3;
        const uint32_t similarity = std::uniform_int_distribution(1, 9000)(random);
        alignas(32) uint32_t distances[kWindowEntries] = {}, expected[kWindowEntries] = {};
        WindowDistances(block, kStride, radius, distances);
        plain::WindowDistances(block, kStride, radius, expected);
        alignas(16) int16_t weights[kWindowEntries] = {}, expectedWeights[kWindowEntries] = {};
        ASSERT_EQ(WeighWindow(distances, radius, similarity, weights),
                  plain::WeighWindow(expected, radius, similarity, expectedWeights));
        // Both arrays start at zero and are compared in full, so the entries beyond the window's
        // side must agree too.
        ASSERT_TRUE(std::equal(weights, weights + kWindowEntries, expectedWeights));
        // Only the entries inside the window are compared here; the rest of each row carries no
        // distance that callers use.
        for (int y = 0; y <= 2 * radius; ++y) {
            for (int x = 0; x <= 2 * radius; ++x)
                ASSERT_EQ(distances[y * kWindowRow + x], expected[y * kWindowRow + x]);
        }
        // An offset of 37 is one row down and five columns to the right.
        ASSERT_EQ(BlockDistance(block, block + 37, kStride),
                  plain::BlockDistance(block, block + 37, kStride));
    }
}

// With similarity 1, a distance of n << 11 must select entry n of the table, and anything past
// kWeights must select the last one. The loop runs far beyond the table to check that cap.
TEST(BlockDistances, BecomeEveryWeightOfTheTable) {
    for (int index = 0; index <= 8 * kWeights; index += 8) {
        alignas(32) uint32_t distances[kWindowEntries];
        for (int i = 0; i < kWindowEntries; ++i)
            distances[i] = (index + i % 8) << 11;
        alignas(16) int16_t weights[kWindowEntries];
        WeighWindow(distances, 3, 1, weights);
        for (int i = 0; i < 7; ++i)
            ASSERT_EQ(weights[i], kWeightTable[std::min(index + i, kWeights)]);
    }
}

// A product kept in 32 bits would wrap to 0 here and look like that of two identical blocks. The
// weight must be 0 instead.
TEST(BlockDistances, GiveNoWeightToTheOppositeOfABlock) {
    // Their product is 2^32.
    constexpr uint32_t kDistance = 1 << 19, kSimilarity = 1 << 13;
    alignas(32) uint32_t distances[kWindowEntries];
    std::fill_n(distances, kWindowEntries, kDistance);
    alignas(16) int16_t weights[kWindowEntries];
    EXPECT_EQ(WeighWindow(distances, 3, kSimilarity, weights), 0);
    EXPECT_EQ(plain::WeighWindow(distances, 3, kSimilarity, weights), 0);
}

TEST(BlockDistances, GrowWithTheSquareOfTheDifference) {
    const struct {
        uint8_t a, b;
        uint32_t distance;
    } cases[] = {{0, 0, 0}, {0, 255, 4'161'600}, {7, 8, 64}};
    for (const auto& pair : cases) {
        const std::vector<uint8_t> a(64, pair.a), b(64, pair.b);
        EXPECT_EQ(BlockDistance(a.data(), b.data(), 8), pair.distance);
    }
}

TEST(PlainKernels, RoundAsStated) {
    const std::vector<uint8_t> sample(64, 50);
    std::vector<uint8_t> out(64);
    const int32_t sums[64] = {};
    // The sums are zero, so only the kept share of the sample is left: 50 * 64 / 256 = 12.5. Size
    // 4 rounds it up to 13 and size 8 down to 12.
    plain::WriteBack(sample.data(), 8, 64, 64, 4, out.data(), 8, sums);
    EXPECT_EQ(out[0], 13);
    plain::WriteBack(sample.data(), 8, 64, 64, 8, out.data(), 8, sums);
    EXPECT_EQ(out[0], 12);

    int32_t sum[64] = {};
    const std::vector<uint16_t> odd(64, 1001);
    plain::AccumulateBlock(sum, odd.data(), 8, 3, 4);
    // At size 4 the result is 3 * 1000, as if the lowest bit of 1001 were dropped; size 8 gives
    // the exact 3 * 1001.
    EXPECT_EQ(sum[0], 3000);
    sum[0] = 0;
    plain::AccumulateBlock(sum, odd.data(), 8, 3, 8);
    EXPECT_EQ(sum[0], 3003);

    std::vector<uint8_t> coarse(25);
    for (int i = 0; i < 25; ++i)
        coarse[i] = static_cast<uint8_t>(10 + i % 5 * 10 + i / 5 * 20);
    // With keep 0 the output is the coarse plane alone, at twice its resolution. Columns rise by
    // 10 and rows by 20, so the samples between them rise by 5 and 10. The eighth sample lies
    // between coarse columns 3 and 4, hence five columns for eight samples.
    plain::BlendTowardCoarse(coarse.data(), 5, out.data(), 8, 0, 8);
    for (int x = 0; x < 8; ++x) {
        EXPECT_EQ(out[x], 10 + 5 * x);
        EXPECT_EQ(out[8 + x], 20 + 5 * x);
    }
}
