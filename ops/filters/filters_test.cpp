/*
 * Runs filters on small layers of noise, flat colour or a few samples and compares what comes out.
 * The expected values are worked out by hand or come from a slow, plain version of the same
 * filter, such as Ranked or the loop in the motion test. After and Kernel shorten the calls. The
 * random filters need SeedRandom before each call, since they go on from wherever the generator
 * stands. The table at the end puts the operations through the shared EveryOperation suite with
 * ordinary, extreme and refused parameters.
 */
#include "ops/filters/filters.h"
#include "ops/frame/random.h"
#include "ops/test_operations.h"

namespace {

constexpr uint32_t kBytes = kGrey8 | kColor24;

// Params is deduced from the operation alone, which is what lets callers write the parameters as a
// bare number or a braced list like {0, 1}.
template <class Params>
Image After(OperationWith<const Params> operation, ZelLayer* layer,
            const std::type_identity_t<Params>& params) {
    return ImageOf(operation(layer, &params, nullptr, nullptr));
}

// Sorts each whole window, so it is slow but plain. The rank counts from 1: with radius 2 there
// are 25 samples and rank 13 is their median.
Image Ranked(const Image& source, int32_t radius, int32_t rank) {
    return Image(source.width, source.height, source.bits, [&](int32_t x, int32_t y, int32_t channel) {
        Samples window;
        for (int32_t dy = -radius; dy <= radius; ++dy)
            for (int32_t dx = -radius; dx <= radius; ++dx)
                window.push_back(source(x + dx, y + dy, channel));
        std::ranges::sort(window);
        return window[rank - 1];
    });
}

// Taps that aren't named keep weight 0.
CustomFilterParams Kernel(int32_t divisor, int32_t offset,
                          std::initializer_list<std::pair<int32_t, int32_t>> weights) {
    CustomFilterParams params{divisor, offset, {}};
    for (const auto& [tap, weight] : weights)
        params.kernel[tap] = weight;
    return params;
}

} // namespace

TEST(GaussianBlur, KeepsFlatLayersFlatAndDoesNotShowItsBlocks) {
    for (int32_t bits : {8, 24, 48}) {
        const Image white(30, 20, bits, [&](int32_t, int32_t, int32_t) { return bits == 48 ? 65535 : 255; }),
            noise(NoiseLayer({0, 0, 50, 40}, bits));
        // Weights that add up to slightly more or less than one would show here as a white that is
        // off by one or wraps around.
        for (int32_t size = 2; size <= 32; ++size)
            EXPECT_EQ(After(zopGaussianBlur, white.ToLayer(), size), white) << size;
        // The same noise in a layer made with {256, 256} must blur to the same image, or seams
        // would show.
        EXPECT_EQ(After(zopGaussianBlur, noise.ToLayer(), 9),
                  After(zopGaussianBlur, noise.ToLayer({}, {256, 256}), 9));
    }
    const OwnedLayer speck = RowLayer(8, {0, 0, 200, 0, 0});
    // With an even size the extra tap lies before the pixel, so the speck leaks to its right only:
    // 24 of 200.
    EXPECT_THAT(After(zopGaussianBlur, speck, 2).samples, ElementsAre(0, 0, 176, 24, 0));
    EXPECT_THAT(After(zopGaussianBlur, speck, 3).samples, ElementsAre(0, 21, 157, 21, 0));
    // Radius 2 gives three taps as well, from (2 - 1) * 3, but this bell is lower at its ends: 6
    // leaks to each side instead of 21.
    EXPECT_THAT(After(zopGaussianBlur2, speck, {{}, 2}).samples, ElementsAre(0, 6, 189, 6, 0));
}

TEST(RankFilters, TakeTheirRankOfEveryWindow) {
    for (int32_t bits : {8, 24}) {
        const OwnedLayer layer = NoiseLayer({3, 3, 48, 33}, bits);
        // Radius 1 is raised to 2, hence the window of 25 samples. Radius 9 has 19 * 19 = 361
        // samples, with the median at 181.
        EXPECT_EQ(After(zopMedian, layer, 1), Ranked(Image(layer), 2, 13));
        EXPECT_EQ(After(zopMedian, layer, 9), Ranked(Image(layer), 9, 181));
    }
    const OwnedLayer noise = NoiseLayer({0, 0, 45, 30}, 24);
    // Threshold 0 keeps a pixel only if it equals the ranked value, so the result is the ranked
    // image itself. Rank 4 of 9 is one below the median.
    EXPECT_EQ(After(zopScratchRemoval, noise, {0, 1}), Ranked(Image(noise), 1, 4));
    // The limit itself still counts as near: 30 - 9 = 21 stays, while 31 - 9 = 22 is replaced.
    EXPECT_THAT(
        After(zopScratchRemoval, RowLayer(24, {9, 9, 9, 30, 9, 9, 9, 9, 9, 9, 9, 31, 9, 9, 9}), {21, 1})
            .samples,
        ElementsAre(9, 9, 9, 30, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9));
}

TEST(SmallKernels, KnownValues) {
    const Image speck(5, 5, 8, [](int32_t x, int32_t y, int32_t) { return x == 2 && y == 2 ? 255 : 0; });
    // 28 is 255 / 9 rounded down.
    EXPECT_EQ(ImageOf(zopDespeckle(speck.ToLayer(), nullptr, nullptr))(2, 2), 28);
    EXPECT_THAT(SamplesOf(zopDespeckle(RowLayer(8, {0, 0, 255, 255}), nullptr, nullptr)),
                ElementsAre(0, 0, 255, 255));
    const OwnedLayer step = RowLayer(8, {100, 100, 200, 200});
    // Direction 0 pushes the two samples at the step apart by 50, half their difference. Direction
    // 1 leaves this single row as it is.
    EXPECT_THAT(After(zopDirSharpen, step, 0).samples, ElementsAre(100, 50, 250, 200));
    EXPECT_THAT(After(zopDirSharpen, step, 1).samples, ElementsAre(100, 100, 200, 200));
    // Tap 12 is the pixel itself, and a divisor of 0 must act like 1.
    EXPECT_THAT(After(zopCustomFilters, step, Kernel(0, 0, {{12, 1}})).samples,
                ElementsAre(100, 100, 200, 200));
    // Tap 11 is the left neighbour. At the step (100 - 200) / 8 is cut to -12, and the offset of
    // 20 makes it 8.
    EXPECT_THAT(After(zopCustomFilters, step, Kernel(8, 20, {{11, 1}, {12, -1}})).samples,
                ElementsAre(20, 20, 8, 20));
    // 100 * INT32_MAX doesn't fit in 32 bits, yet the result has to end at white and not wrap
    // around.
    EXPECT_THAT(After(zopCustomFilters, step, Kernel(1, 0, {{0, INT32_MAX}})).samples, testing::Each(255));
}

TEST(MotionBlur, IsTheMeanOfARunInEachDirection) {
    constexpr POINT kSteps[] = {{1, 1}, {0, 1}, {-1, 1}, {1, 0}, {-1, 0}, {1, -1}, {0, -1}, {-1, -1}};
    // Both sides are at least 32, because zopMotion shortens runs that are longer than the layer's
    // width or height.
    const Image source(NoiseLayer({0, 0, 40, 33}, 24));
    for (int32_t length = 2; length <= 32; ++length) {
        // The table has the order of the filter's directions, which count from 1. Over the 31
        // lengths each direction comes up at least three times.
        const POINT step = kSteps[length % 8];
        const Image expected(40, 33, 24, [&](int32_t x, int32_t y, int32_t channel) {
            int32_t sum = 0;
            for (int32_t k = 0; k < length; ++k)
                sum += source(x + k * step.x, y + k * step.y, channel);
            return sum / length;
        });
        EXPECT_EQ(After(zopMotion, source.ToLayer(), {length, length % 8 + 1}), expected) << length;
    }
}

TEST(Noise, FollowsTheRandomNumbers) {
    const OwnedLayer grey = RowLayer(8, {100, 100, 100});
    SeedRandom(1); // 41, 18467, 6334, 26500, 19169
    // The offsets are 50 - 41 = 9, 50 - 67 = -17 and 50 - 34 = 16, one number for each pixel.
    EXPECT_THAT(After(zopFilmGrain, grey, 100).samples, ElementsAre(109, 83, 116));
    SeedRandom(1);
    // 41 is below the limit, so the first pixel takes the next number, cut to a byte. 6334 and
    // 26500 are above it and leave their pixels alone.
    EXPECT_THAT(After(zopAddNoise, grey, 10).samples, ElementsAre(18467 & 255, 100, 100));
}

TEST(Smoothing, TakesNoiseAwayAndKeepsAnEdge) {
    const Image noise(NoiseLayer({0, 0, 257, 130}, 8));
    // Noise of 0 to 15 lies over a step from 60 to 180 between columns 127 and 128.
    const Image noisy(257, 130, 24,
                      [&](int32_t x, int32_t y, int32_t) { return (x < 128 ? 60 : 180) + noise(x, y) / 16; });
    // Adds up the differences down column 50, which is far enough from the step to measure noise
    // alone.
    const auto roughness = [](const Image& image) {
        int32_t sum = 0;
        for (int32_t y = 10; y < 120; ++y)
            sum += std::abs(image(50, y) - image(50, y + 1));
        return sum;
    };
    const OwnedLayer layer = noisy.ToLayer({}, {256, 256});
    for (const Image& smooth :
         {After(zopSmartBlur, layer, {300, 70}), After(zopSmartBlur, layer, {300, 1000}),
          ImageOf(zopNoiseReduction(layer, nullptr, nullptr))}) {
        EXPECT_LT(roughness(smooth), roughness(noisy) * 2 / 3);
        EXPECT_GT(smooth(128, 60) - smooth(127, 60), 100);
    }
    // A layer this small skips the denoiser, so this shows what the colour conversion alone does.
    // Pure red has luma 76 and a red difference of 285, which is clipped to 255 and comes back as
    // 221. Grey survives exactly.
    EXPECT_THAT(SamplesOf(zopNoiseReduction(RowLayer(24, {0, 0, 255, 90, 90, 90}), nullptr, nullptr)),
                ElementsAre(1, 17, 221, 90, 90, 90));
}

// Values under Refuses are just outside what zopAddNoise and zopMotion require: amounts 0 and 101,
// lengths 1 and 33, directions 0 and 9. Filters that clamp their parameters have their extremes
// under Limits instead.
INSTANTIATE_TEST_SUITE_P(
    Filters, EveryOperation,
    testing::ValuesIn(std::vector<OperationRow>{
        RowOf("GaussianBlur", kBytes | kColor48, zopGaussianBlur, 12)
            .Limits(zopGaussianBlur, {INT32_MIN, INT32_MAX}),
        RowOf("GaussianBlur2", kBytes, zopGaussianBlur2, {{}, 8})
            .Limits(zopGaussianBlur2, {{{}, -1e300}, {{}, 1e300}, {{}, NAN}}),
        RowOf("Median", kBytes, zopMedian, 4).Limits(zopMedian, {INT32_MIN, INT32_MAX}),
        RowOf("Despeckle", kBytes | kColor48, zopDespeckle),
        RowOf("DirSharpen", kBytes | kColor48, zopDirSharpen, 0).Limits(zopDirSharpen, {-1}),
        RowOf("CustomFilters", kBytes, zopCustomFilters, Kernel(1, 128, {{6, 2}, {18, -2}}))
            .Limits(zopCustomFilters, {Kernel(INT32_MIN, INT32_MAX, {{0, INT32_MIN}})}),
        RowOf("FilmGrain", kBytes, zopFilmGrain, 60).Limits(zopFilmGrain, {INT32_MIN, INT32_MAX}),
        RowOf("AddNoise", kBytes, zopAddNoise, 15).Refuses(zopAddNoise, {0, 101}),
        RowOf("ScratchRemoval", kColor24, zopScratchRemoval, {20, 3})
            .Limits(zopScratchRemoval, {{INT32_MIN, INT32_MAX}, {INT32_MAX, INT32_MIN}}),
        RowOf("SmartBlur", kColor24 | kColor48, zopSmartBlur, {400, 400})
            .Limits(zopSmartBlur, {{INT32_MIN, INT32_MAX}, {INT32_MAX, INT32_MIN}}),
        RowOf("Motion", kBytes, zopMotion, {20, 1}).Refuses(zopMotion, {{1, 1}, {33, 1}, {5, 0}, {5, 9}}),
        RowOf("NoiseReduction", kBytes, zopNoiseReduction).With(&OperationRow::cancels, false),
    }),
    NameOfRow);
