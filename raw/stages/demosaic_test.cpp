/*
 * Draws synthetic pictures, keeps of each pixel the one sample its filter would see, and compares
 * what Demosaic makes of them with the picture drawn. Most tests go through all four Bayer
 * layouts, since each puts the colours at other places. Develop turns the outcome into a status
 * code; with an info it also passes on the record's abort callback. Tests that pass an info
 * prepare the context's block states first, except where their absence is the point.
 */
#include "raw/stages/demosaic.h"

#include "raw/stages/test_image.h"
#include "raw/test_picture.h"

#include <cmath>

namespace raw {
namespace {

constexpr uint32_t kPatterns[] = {0x16161616, 0x49494949, 0x61616161, 0x94949494};
using DemosaicTest = PictureTest;

template <typename Draw>
TestImage MosaicOf(Size size, uint32_t pattern, Draw draw) {
    // The two missing channels start at 0, so a channel left unfilled shows up in the comparisons.
    return TestImage(size.width, size.height, [&](int32_t x, int32_t y) {
        TestColor pixel{};
        const int32_t own = FilterColor(pattern, y, x);
        pixel[own] = draw(x, y)[own];
        return pixel;
    });
}

int32_t Develop(TestImage& image, int32_t method, uint32_t pattern, RawImageInfo* info = nullptr) {
    return Guarded([&] {
        // A pixel is three samples of two bytes, so rows lie without gaps at 6 bytes a pixel.
        Demosaic(image.data(), image.width, image.height, image.width * 6, method, pattern, info,
                 info ? GetCurrentRecord(info)->recordAbort : AbortCallback{});
    });
}

// The mean and the greatest distance between a pixel's channels.
std::pair<double, int32_t> Fringes(const TestImage& image) {
    double sum = 0;
    int32_t worst = 0;
    for (int32_t y = 0; y < image.height; ++y)
        for (int32_t x = 0; x < image.width; ++x) {
            // A grey pixel has equal channels, so for a grey picture this distance is purely false
            // colour.
            const auto [low, high] = std::ranges::minmax(image.At(x, y));
            sum += high - low;
            worst = std::max(worst, high - low);
        }
    return {sum / (image.width * image.height), worst};
}

// Grey from 2000 to 10000, with a ring about every 7.9 pixels (2 pi / 0.8) around 40, 30. Fine
// enough to upset a plain mean, in every direction.
TestColor Rings(int32_t x, int32_t y) {
    return Gray(static_cast<int32_t>(6000 + 4000 * std::cos(std::hypot(x - 40, y - 30) * 0.8)));
}

TEST_F(DemosaicTest, APlainColorComesBackExactlyUpToTheEdges) {
    const auto plain = [](int32_t, int32_t) { return TestColor{900, 16383, 5000}; };
    for (uint32_t pattern : kPatterns)
        for (int32_t method : {0, 1, 13})
            for (Size size : {Size{2, 2}, Size{253, 7}}) {
                // 2 x 2 is the smallest size accepted, where each pixel lies at a corner; 253 x 7
                // has odd sides, so the pattern ends halfway.
                TestImage image = MosaicOf(size, pattern, plain);
                ASSERT_EQ(Develop(image, method, pattern), kIspOk);
                EXPECT_EQ(image.samples, TestImage(size.width, size.height, plain).samples);
            }
}

TEST_F(DemosaicTest, GrayEdgesAndFineLinesGetNoColor) {
    for (uint32_t pattern : kPatterns)
        for (bool upright : {false, true})
            for (int32_t period : {3, 4, 5, 22}) {
                // period / 2 is a whole number: 3 gives one bright line and two dark ones, 5 gives
                // two and three, 22 gives eleven of each.
                const auto lines = [&](int32_t x, int32_t y) {
                    return Gray((upright ? x : y) % period < period / 2 ? 14000 : 1000);
                };
                TestImage image = MosaicOf({41, 41}, pattern, lines);
                ASSERT_EQ(Develop(image, 13, pattern), kIspOk);
                EXPECT_EQ(Fringes(image).second, 0) << pattern << " " << upright << " " << period;
            }
}

TEST_F(DemosaicTest, GrayRingsKeepAFractionOfTheBilinearFringes) {
    for (uint32_t pattern : kPatterns) {
        // Both start from the same mosaic, so only the method differs.
        TestImage quick = MosaicOf({80, 60}, pattern, Rings), good = quick;
        Develop(quick, 0, pattern);
        Develop(good, 13, pattern);
        EXPECT_LT(Fringes(good).first, Fringes(quick).first / 4);
        EXPECT_LT(Fringes(good).first, kSampleCount / 100);
    }
}

// Under a red or a blue filter it can't be told from a speck of that colour, so up to half of that stays.
TEST_F(DemosaicTest, AGraySpeckStaysNearlyGray) {
    for (uint32_t pattern : kPatterns) {
        TestImage image = MosaicOf(
            {20, 20}, pattern, [](int32_t x, int32_t y) { return Gray(x == 10 && y == 10 ? 5000 : 3000); });
        Develop(image, 13, pattern);
        // The speck stands 2000 above its surroundings, so 1000 is the half that may stay.
        EXPECT_LE(Fringes(image).second, 1000) << pattern;
    }
}

TEST_F(DemosaicTest, ASmallRedOrBlueDetailGetsNoWhiteDots) {
    constexpr int32_t kDark = 500;
    for (uint32_t pattern : kPatterns)
        for (int32_t channel : {kRedChannel, kBlueChannel}) {
            TestImage image = MosaicOf({30, 30}, pattern, [&](int32_t x, int32_t y) {
                TestColor color = Gray(kDark);
                // A disc with a soft edge: the full 9000 up to 4 pixels from the middle, 4500 at 5
                // and nothing from 6 on.
                color[channel] +=
                    static_cast<int32_t>(9000 * std::clamp((6 - std::hypot(x - 15, y - 15)) / 2, 0.0, 1.0));
                return color;
            });
            Develop(image, 13, pattern);
            int32_t greenest = 0;
            for (int32_t y = 0; y < image.height; ++y)
                for (int32_t x = 0; x < image.width; ++x)
                    greenest = std::max(greenest, image.At(x, y)[kGreenChannel]);
            // Green is kDark everywhere in the drawing, so anything above it was carried over from
            // the coloured disc.
            EXPECT_LE(greenest, kDark + 100) << pattern << " " << channel;
        }
}

TEST_F(DemosaicTest, BlocksLeaveNoSeamAndMayComeInAnyOrder) {
    const uint32_t pattern = kPatterns[1];
    TestImage whole = MosaicOf({270, 262}, pattern, Rings), pieces = whole;
    Develop(whole, 13, pattern);
    // The lower right part of the same rings, cut out at 240, 240. Both offsets are even, so the
    // filters fall on the same places.
    TestImage middle =
        MosaicOf({30, 22}, pattern, [](int32_t x, int32_t y) { return Rings(x + 240, y + 240); });
    Develop(middle, 13, pattern);
    // The first 7 rows and columns are left out, as they feel the cut edge, which the whole
    // picture doesn't have. The right and bottom edges are the same in both (240 + 30 = 270, 240 +
    // 22 = 262) and are compared.
    for (int32_t y = 7; y < 22; ++y)
        for (int32_t x = 7; x < 30; ++x)
            ASSERT_EQ(middle.At(x, y), whole.At(x + 240, y + 240));

    // The whole picture was made without a context and so without the repair of stuck samples;
    // skipping it here keeps the two comparable.
    Context().preFilterDone = true;
    ASSERT_TRUE(Context().blockStates.Allocate(4));
    // Fills the missing channels with other values first. The blocks must replace them without
    // having read them, and no block may count as done afterwards.
    Develop(pieces, 0, pattern, &info);
    for (int32_t block : {3, 0, 2, 1}) {
        // Holds before each round, the last one too, because at least one block still has its
        // bilinear values.
        EXPECT_NE(pieces.samples, whole.samples);
        Context().blockStates[block] = kBlockWanted;
        // Stops the call before its first block, so the block must still be due when the callback
        // is taken away.
        Record().recordAbort.function = [](void*) { return 1; };
        EXPECT_EQ(Develop(pieces, 13, pattern, &info), kIspAborted);
        Record().recordAbort = {};
        ASSERT_EQ(Develop(pieces, 13, pattern, &info), kIspOk);
        EXPECT_EQ(Context().blockStates[block], kBlockWanted | kBlockDone);
    }
    EXPECT_EQ(pieces.samples, whole.samples);
}

TEST_F(DemosaicTest, OnlySamplesFarBeyondTheirNeighborsAreCutBack) {
    TestImage image = MosaicOf({40, 12}, kPatterns[0], [](int32_t x, int32_t y) {
        // 16000 near a corner and 0 inside are far off 5000 and must go; 7048 is only 2048 above
        // it and must stay.
        return Gray(x == 1 && y == 1 ? 16000 : x == 15 && y == 6 ? 0 : x == 30 && y == 6 ? 7048 : 5000);
    });
    ASSERT_TRUE(Context().blockStates.Allocate(1));
    Context().blockStates[0] = kBlockWanted;
    ASSERT_EQ(Develop(image, 13, kPatterns[0], &info), kIspOk);
    EXPECT_EQ(image.At(1, 1), Gray(5000));
    EXPECT_EQ(image.At(15, 6), Gray(5000));
    EXPECT_EQ(image.At(30, 6)[kRedChannel], 7048);
}

TEST_F(DemosaicTest, RefusesWhatItDoesNotKnow) {
    TestImage image = MosaicOf({8, 8}, kPatterns[0], Rings);
    // One beyond kLastDemosaicMethod.
    EXPECT_EQ(Develop(image, 14, kPatterns[0]), kIspBadArgument);
    // Repeats like a Bayer pattern, but is none of the four layouts.
    EXPECT_EQ(Develop(image, 13, 0xe1e1e1e1), kIspBadArgument);
    EXPECT_EQ(Develop(image, 13, kPatterns[0], &info), kIspBadArgument); // no block states
    EXPECT_EQ(Develop(image, 13, 0), kIspOk);
}

} // namespace
} // namespace raw
