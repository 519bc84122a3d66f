/*
 * Compares the row functions with the lookup tables and with one another, then runs DrawRows over
 * a table of cases. A case describes a single pixel with its opacity, mask and coverage; the test
 * repeats it along a row and draws it in several shapes, which all have to give the same bytes.
 * The expected values are written out as numbers, so they also pin down how mixing rounds.
 */
#include "imaging/pixels/blend_rows.h"
#include "imaging/pixels/test_blend_tables.h"
#include "imaging/render/row_kernels.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>
#include <vector>

namespace {

using Bytes = std::vector<uint8_t>;

TEST(BlendRows, AgreeWithTheTablesForEveryCoverage) {
    for (int coverage = 0; coverage < 256; ++coverage) {
        // `share` goes into JoinCoverage as the coverage of what is drawn and comes back as its
        // part of the union, which is left in `under`.
        Bytes under(256), share(256, coverage), row(256, coverage), scaled(256);
        std::iota(under.begin(), under.end(), 0);
        scaled = under;
        ScaleCoverage(scaled.data(), coverage, 256);
        JoinCoverage(under.data(), share.data(), 256);
        for (int x = 0; x < 256; ++x) {
            ASSERT_EQ(scaled[x], MulTable[coverage][x]);
            ASSERT_EQ(under[x], UnionTable[x][coverage]);
            ASSERT_EQ(std::min<int>(RatioTable[coverage][under[x]], 255), share[x]);
        }
        for (int source : {0, 1, 99, 128, 254, 255}) {
            Bytes mixed(256), blended(256), sources(256, source);
            std::iota(mixed.begin(), mixed.end(), 0);
            blended = mixed;
            MixRow(mixed.data(), sources.data(), row.data(), 256);
            BlendRow(blended.data(), sources.data(), row.data(), 256);
            // Full coverage weighs 256, so that the shift gives the source exactly; with 255,
            // white over black would end at 254.
            int weight = coverage == 255 ? 256 : coverage;
            for (int x = 0; x < 256; ++x) {
                ASSERT_EQ(mixed[x], InvMulTable[coverage][x] + MulTable[coverage][source]);
                // The shift rounds down below zero as well: 99 over 100 at a weight of 170 adds
                // -170 >> 8, which is -1, and gives 99.
                ASSERT_EQ(blended[x], x + ((weight * (source - x)) >> 8));
            }
        }
    }
}

// Rows of all lengths, with stretches that are hidden and covered whole.
TEST(BlendRows, MixPixelsLikeTheirBytes) {
    std::mt19937 random(1);
    const auto noise = [&](size_t size) {
        Bytes bytes(size);
        for (uint8_t& byte : bytes)
            byte = static_cast<uint8_t>(random());
        return bytes;
    };
    // All lengths up to 299, so that loops that take several pixels at once also meet every kind
    // of leftover.
    for (int pixels = 1; pixels < 300; ++pixels) {
        const Bytes source = noise(3 * pixels), target = noise(3 * pixels);
        Bytes coverage = noise(pixels), spread(3 * pixels);
        // Stretches of 50: pixel 20 keeps its noise, pixel 70 gets 0 and pixel 120 gets 255, and
        // at 150 it starts over.
        for (int i = 0; i < pixels; ++i)
            coverage[i] = i / 50 % 3 == 0 ? coverage[i] : i / 50 % 3 == 1 ? 0 : 255;
        SpreadCoverage(spread.data(), coverage.data(), pixels, 3);
        for (const auto& [pixelWise, byteWise] :
             {std::pair{&MixPixels, &MixRow}, {&BlendPixels, &BlendRow}}) {
            Bytes mixed = target, expected = target;
            pixelWise(mixed.data(), source.data(), coverage.data(), pixels);
            byteWise(expected.data(), source.data(), spread.data(), 3 * pixels);
            ASSERT_EQ(mixed, expected);
        }
    }
}

// One pixel to draw and what has to come out. With `under` at -1 the target is opaque, and
// resultUnder is then -1 as well.
struct Case {
    const char* name;
    int32_t sourceBits, targetBits;
    Bytes source, target;
    int opacity, mask, under; // -1: none
    Bytes result;
    int resultUnder;
    bool isDrawn = true;
};

// GoogleTest calls this to print a parameter, so that a failure names its case and does not dump
// the bytes.
void PrintTo(const Case& test, std::ostream* out) {
    *out << test.name;
}

LayerPalette Palette() {
    LayerPalette palette{256, {}};
    palette.colors[7] = {1, 2, 3, 0};
    return palette;
}
const LayerPalette kPalette = Palette();

// In "mask", 255 at coverage 128 gives 128 and a target of 255 keeps 127, which add up to 255
// again. In "over nothing" the target's coverage is 0, so even a coverage of 3 replaces the colour
// whole and leaves 3. "48 to 24" has opacity 0 and is drawn all the same, as deep sources ignore
// it.
const Case kCases[] = {
    {"copy", 24, 24, {1, 2, 3}, {9, 9, 9}, 255, -1, 7, {1, 2, 3}, 255},
    {"mask", 24, 24, {255, 0, 255}, {0, 255, 0}, 255, 128, -1, {128, 127, 128}, -1},
    {"opacity times mask", 24, 24, {255, 255, 255}, {0, 0, 0}, 128, 128, -1, {64, 64, 64}, -1},
    {"over half a target", 24, 24, {255, 255, 255}, {0, 0, 0}, 128, -1, 128, {169, 169, 169}, 192},
    {"over nothing", 24, 24, {5, 6, 7}, {200, 200, 200}, 255, 3, 0, {5, 6, 7}, 3},
    {"hidden", 24, 24, {5, 6, 7}, {200, 200, 200}, 255, 0, 0, {200, 200, 200}, 0},
    {"rounds down", 8, 8, {99}, {100}, 128, -1, 128, {99}, 192},
    {"grey into colours", 8, 24, {200}, {10, 20, 30}, 255, 128, -1, {105, 110, 115}, -1},
    {"grey turns them grey", 8, 24, {200}, {10, 20, 30}, 128, -1, 255, {105, 105, 105}, 255},
    {"48 to 24", 48, 24, {0xFF, 0x12, 0xFF, 0x34, 0, 0x56}, {0, 0, 0}, 0, -1, -1, {0x12, 0x34, 0x56}, -1},
    {"16 to 24", 16, 24, {0xFF, 0x12}, {0, 0, 0}, 255, -1, -1, {0x12, 0x12, 0x12}, -1},
    {"16 mixed", 16, 16, {0xFF, 0x12}, {0, 0}, 255, 128, -1, {9, 9}, -1},
    {"16 whole", 16, 16, {0xFF, 0x12}, {0, 0}, 255, 255, -1, {0xFF, 0x12}, -1},
    {"16 hidden", 16, 16, {0xFF, 0x12}, {0x34, 0x56}, 255, 0, 9, {0x34, 0x56}, 9},
    {"no way", 16, 8, {1, 2}, {3}, 255, -1, -1, {3}, -1, false},
    {"no way with 32", 32, 24, {1, 2, 3, 4}, {3, 3, 3}, 255, -1, -1, {3, 3, 3}, -1, false},
};

class RowKernels : public testing::TestWithParam<Case> {};

// Each case as one pixel, as rows that are longer than what is handled at once, through a uniform mask, and
// enlarged.
TEST_P(RowKernels, Draw) {
    const Case& test = GetParam();
    // A width of 1000 takes two pieces, 512 and 488 pixels.
    for (int width : {1, 1000})
        for (bool isUniform : {false, true})
            for (bool isScaled : {false, true}) {
                Bytes source, target, result;
                for (int i = 0; i < width; ++i) {
                    source.insert(source.end(), test.source.begin(), test.source.end());
                    target.insert(target.end(), test.target.begin(), test.target.end());
                    result.insert(result.end(), test.result.begin(), test.result.end());
                }
                // An absent value of -1 turns into 255 here, and in the expected coverage below
                // too, so that comparison also holds where `under` is not handed to the job.
                Bytes mask(width, test.mask), under(width, test.under);
                std::vector<int32_t> columns(width);
                // Enlarges threefold: pixels 0 to 2 take column 5, which is the source's first
                // once sourceLeft is subtracted. Row 8 less sourceTop gives row 0 in the same way.
                for (int i = 0; i < width; ++i)
                    columns[i] = 5 + i / 3;
                const int32_t rows[] = {8};
                RowKernelParams job{width, 1, target.data(), 0, test.targetBits};
                if (test.under >= 0)
                    job.targetCoverage = under.data();
                job.source.first = source.data();
                job.sourceBits = test.sourceBits;
                job.opacity = static_cast<uint8_t>(test.opacity);
                if (test.mask >= 0 && isUniform)
                    job.mask.fill = test.mask;
                else if (test.mask >= 0)
                    job.mask.first = mask.data();
                if (isScaled) {
                    job.columns = columns.data();
                    job.rows = rows;
                    job.sourceLeft = job.maskLeft = 5;
                    job.sourceTop = job.maskTop = 8;
                }
                EXPECT_EQ(DrawRows(job), test.isDrawn);
                EXPECT_EQ(target, result);
                EXPECT_EQ(under, Bytes(width, test.resultUnder));
            }
}
INSTANTIATE_TEST_SUITE_P(Formats, RowKernels, testing::ValuesIn(kCases));

// An opacity of 10 does not weaken palette colours, and a mask is refused even where it covers the
// pixel whole.
TEST(RowKernelsOfPalettes, TakeColoursButNoMask) {
    Bytes source{7}, target{9, 9, 9}, mask{255};
    RowKernelParams job{1, 1, target.data(), 0, kPixel24};
    job.source.first = source.data();
    job.sourceBits = kPixel8;
    job.palette = &kPalette;
    job.opacity = 10;
    EXPECT_TRUE(DrawRows(job));
    EXPECT_EQ(target, (Bytes{1, 2, 3}));
    job.mask.first = mask.data();
    EXPECT_FALSE(DrawRows(job));
}

} // namespace
