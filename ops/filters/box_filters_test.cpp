/*
 * Checks averaging, blurring and sharpening against slow models that work out every sample from
 * its whole window. BoxMeans is the model of the means, and Sharpened builds on it. Noise layers
 * must match the models exactly, while a few short rows have results worked out by hand. Further
 * tests cover a very wide layer and the treatment of the mask, and a table enters the three
 * operations in the shared EveryOperation suite.
 */
#include "ops/filters/filters.h"
#include "ops/test_operations.h"

namespace {

constexpr uint32_t kFormats = kGrey8 | kColor24 | kColor48;

// The slow way, window by window.
Image BoxMeans(const Image& source, int32_t size, int32_t centreWeight = 0) {
    // Sums of 16-bit samples lose their 6 low bits, and the model has to lose them at the same
    // places to match exactly.
    const int32_t kept = source.IsWide() ? ~63 : ~0;
    const auto pass = [&](const Image& from, int32_t dx, int32_t dy, int32_t weight) {
        return Image(from.width, from.height, from.bits, [&](int32_t x, int32_t y, int32_t channel) {
            int32_t sum = weight * (from(x, y, channel) & kept);
            // An even window has its extra sample before the pixel: size 2 covers -1 and 0, size 3
            // covers -1 to 1.
            for (int32_t i = -size / 2; i < size - size / 2; ++i)
                sum += from(x + i * dx, y + i * dy, channel);
            return ((sum & kept) + (size + weight) / 2) / (size + weight);
        });
    };
    // The weight belongs to the second pass alone, the one down the columns.
    return pass(pass(source, 1, 0, 0), 0, 1, centreWeight);
}

Image Sharpened(const Image& source, SharpenParams params) {
    const Image means = BoxMeans(source, params.size);
    // Differences of 16-bit samples count in steps of 64. One 8-bit level is 256, or 4 steps,
    // hence the threshold times 4.
    const int32_t step = source.IsWide() ? 64 : 1, threshold = params.threshold * (source.IsWide() ? 4 : 1);
    return Image(source.width, source.height, source.bits, [&](int32_t x, int32_t y, int32_t channel) {
        const int32_t sample = source(x, y, channel), difference = sample - means(x, y, channel);
        // A negative difference counts one less before the division: -10 gives 9 steps, 10 gives
        // 10.
        const int32_t steps = (difference < 0 ? -difference - 1 : difference) / step;
        const int32_t push = steps < threshold ? 0 : (50 + step * steps * params.amount) / 100;
        return std::clamp(difference < 0 ? sample - push : sample + push, 0, source.IsWide() ? 65535 : 255);
    });
}

} // namespace

TEST(BoxFilters, GiveTheMeansOfTheirWindowsAcrossBlocks) {
    for (int32_t bits : {8, 24, 48}) {
        const OwnedLayer layer = NoiseLayer({5, 5, 55, 65}, bits);
        // Size 1000 reaches far beyond all sides of the layer.
        for (int32_t size : {2, 3, 8, 31, 1000})
            EXPECT_EQ(ImageOf(zopAverage(layer, &size, nullptr, nullptr)), BoxMeans(Image(layer), size))
                << size;
        for (BlurParams params : {BlurParams{7, 1}, {2, 4}, {3, 100}})
            EXPECT_EQ(ImageOf(zopBlur(layer, &params, nullptr, nullptr)),
                      BoxMeans(Image(layer), params.size, params.centreWeight));
        for (SharpenParams params : {SharpenParams{30, 3, 0}, {500, 32, 0}, {100, 2, 40}})
            EXPECT_EQ(ImageOf(zopSharpen(layer, &params, nullptr, nullptr)), Sharpened(Image(layer), params));
    }
}

TEST(BoxFilters, KnownValues) {
    const int32_t three = 3;
    EXPECT_THAT(SamplesOf(zopAverage(RowLayer(8, {10, 20, 30}), &three, nullptr, nullptr)),
                ElementsAre(13, 20, 27));
    // Shows the lost bits: 3000 is cut to 2944 and gives 981, then 2943 is cut to 2880 and gives
    // 960.
    EXPECT_THAT(SamplesOf(zopAverage(RowLayer(48, {1000, 1000, 1000}), &three, nullptr, nullptr)),
                ElementsAre(960, 960, 960));
    const SharpenParams whole{100, 3, 0};
    // The means are 100, 110, 120 and 130. The second sample is 10 below its mean and drops by 9,
    // the third is 10 above and rises by 10.
    EXPECT_THAT(SamplesOf(zopSharpen(RowLayer(8, {100, 100, 130, 130}), &whole, nullptr, nullptr)),
                ElementsAre(100, 91, 140, 130));
}

TEST(BoxFilters, SharpenAWidePanoramaWithoutSeams) {
    const OwnedLayer layer = NoiseLayer({0, 0, 50000, 6}, kPixel24, 1, {256, 4});
    const SharpenParams params{30, 3, 0};
    // EXPECT_EQ would print both images on a failure, all 300000 pixels of each.
    EXPECT_TRUE(ImageOf(zopSharpen(layer, &params, nullptr, nullptr)) == Sharpened(Image(layer), params));
}

TEST(BoxFilters, FilterTheMaskUnlessItIsLockedOrTheLayerIsDeep) {
    const int32_t size = 5;
    // The mask must come out filtered in the first case and unchanged in the other two.
    for (auto [bits, lock, isFiltered] : {std::tuple{24, 0, true}, {24, 1, false}, {48, 0, false}}) {
        const OwnedLayer layer = WithNoiseMask(NoiseLayer({0, 0, 30, 30}, bits));
        Expect(SetPropertyOf(layer, kLayerCoverageLock, lock));
        const Image mask(MaskOf(layer));
        const OwnedLayer result = Made(zopAverage(layer, &size, nullptr, nullptr));
        EXPECT_EQ(Image(MaskOf(result)), isFiltered ? BoxMeans(mask, size) : mask);
    }
}

INSTANTIATE_TEST_SUITE_P(
    BoxFilters, EveryOperation,
    testing::ValuesIn(std::vector<OperationRow>{
        RowOf("Average", kFormats, zopAverage, 9).Limits(zopAverage, {INT32_MIN, INT32_MAX}),
        RowOf("Blur", kFormats, zopBlur, {3, 5}).Refuses(zopBlur, {{1, 5}, {0, 0}, {0, 101}}),
        RowOf("Sharpen", kFormats, zopSharpen, {150, 5, 0})
            .Limits(zopSharpen, {{INT32_MIN, INT32_MIN, INT32_MIN}, {INT32_MAX, INT32_MAX, INT32_MAX}})
            .With(&OperationRow::stores, Stores::kRefusals),
    }),
    NameOfRow);
