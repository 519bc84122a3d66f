/*
 * Measures how dark a picture is and lifts it by gains that differ from pixel to pixel. A
 * histogram of log luminance gives one key for the whole picture and a mean, and the mean sets the
 * pivot around which the map lifts or lowers. The map compares each pixel with its surroundings,
 * which come from blending a pyramid of ever smaller planes. DelightApply joins key and strength
 * into a gain table and uses the map as index into it, so one analysis can serve several strengths
 * and regions.
 */
#include "raw/core/delight/analysis.h"

#include "platform/locks.h"
#include "raw/core/context/pixel_walk.h"
#include "raw/stages/fill_light.h"
#include "raw/stages/machine.h"

#include <cmath>
#include <numeric>

namespace raw {
namespace {

constexpr int32_t kLevelCount = 256;
constexpr int32_t kBrightMean = 128; // a picture whose mean bin is this or more needs no lifting
constexpr int32_t kFirstLitBin = 52;
constexpr int32_t kLowPerMille = 10, kHighPerMille = 10; // of the pixels, left out at each end
constexpr double kSmallestKey = 0.1;
constexpr int32_t kPivotLevel = 97;
constexpr int32_t kContrastFloor = 64, kTabledContrast = 6144;
constexpr int32_t kDetailGain = 344'064; // over half the contrast
constexpr int32_t kOwnWeight = 922;      // of kFixedOne, where the smallest level is blended in
constexpr int32_t kOwnWeightDecay = 75;  // percent, from level to level
constexpr double kFactorPerStrength = 0.02;

// The histogram's bin for each level.
constexpr uint8_t kBins[kLevelCount + 1] = {
    0,   0,   0,   1,   2,   3,   4,   6,   7,   9,   11,  12,  14,  16,  17,  19,  20,  22,  23,  25,
    26,  27,  29,  30,  31,  32,  34,  35,  36,  37,  38,  39,  41,  42,  43,  44,  45,  46,  47,  48,
    49,  50,  51,  52,  53,  54,  55,  56,  57,  58,  59,  60,  60,  61,  62,  63,  64,  65,  66,  67,
    67,  68,  69,  70,  71,  72,  72,  73,  74,  75,  76,  76,  77,  78,  79,  80,  80,  81,  82,  83,
    83,  84,  85,  86,  86,  87,  88,  88,  89,  90,  91,  91,  92,  93,  93,  94,  95,  96,  96,  97,
    98,  98,  99,  100, 100, 101, 102, 102, 103, 104, 104, 105, 106, 106, 107, 108, 108, 109, 109, 110,
    111, 111, 112, 113, 113, 114, 114, 115, 116, 116, 117, 118, 118, 119, 119, 120, 121, 121, 122, 122,
    123, 124, 124, 125, 125, 126, 126, 127, 128, 128, 129, 129, 130, 130, 131, 132, 132, 133, 133, 134,
    134, 135, 135, 136, 137, 137, 138, 138, 139, 139, 140, 140, 141, 141, 142, 143, 143, 144, 144, 145,
    145, 146, 146, 146, 147, 147, 148, 148, 149, 149, 149, 150, 150, 151, 151, 152, 152, 152, 153, 153,
    154, 154, 154, 155, 155, 156, 156, 156, 157, 157, 158, 158, 158, 159, 159, 159, 160, 160, 161, 161,
    161, 162, 162, 163, 163, 163, 164, 164, 164, 165, 165, 165, 166, 166, 167, 167, 167, 168, 168, 168,
    169, 169, 169, 170, 170, 170, 171, 171, 171, 172, 172, 172, 173, 173, 173, 174, 174};

using Histogram = std::array<int64_t, kLevelCount>;

// 0..kLevelCount
int32_t LevelOf(const uint16_t* pixel) {
    // The weights add up to 128, which the shift by 7 takes out again.
    const int32_t luminance =
        (13 * pixel[kBlueChannel] + 83 * pixel[kGreenChannel] + 32 * pixel[kRedChannel]) >> 7;
    // Rounds to the nearest multiple of 64, so the top can reach level 256; tables by level
    // therefore need one entry more than kLevelCount.
    return (ClampSample(luminance) + 32) >> 6;
}

// With kFixedOne, for each level.
std::array<int32_t, kLevelCount + 1> LogTable() {
    std::array<int32_t, kLevelCount + 1> logs;
    // The extra top level shares the logarithm of level 255, and adding 1 keeps level 0 finite, at
    // 0.
    for (int32_t level = 0; level <= kLevelCount; ++level)
        logs[level] = static_cast<int32_t>(kFixedOne * std::log(1.0 + std::min(level, kLevelCount - 1)));
    return logs;
}

// A row counts into its own array and takes the lock once to add it, instead of once for each
// pixel.
Histogram DelightHistogram(Pixels image) {
    Histogram counts{};
    Mutex lock;
    ForEachRow(image.height, [&](int32_t y) {
        std::array<int32_t, kLevelCount + 1> ofLevels{};
        for (int32_t x = 0; x < image.width; ++x)
            ++ofLevels[LevelOf(image.At(x, y))];
        const Guard guard(lock);
        for (int32_t level = 0; level <= kLevelCount; ++level)
            counts[kBins[level]] += ofLevels[level];
    });
    return counts;
}

// The bin in which, coming from one end, that share of the pixels is reached.
int32_t HistogramPercentile(const Histogram& counts, int64_t total, int32_t perMille, bool fromTop) {
    // With 1000 pixels and 10 per mille, 10 are missing; bins of 4, 5 and 3 leave 6, 1 and -2, so
    // the third bin is the answer. Below 50 pixels the share rounds to 0 and the end bin comes
    // back, even if it is empty.
    int64_t missing = (total * perMille + 500) / 1000;
    int32_t passed = 0;
    const auto bin = [&] { return fromTop ? kLevelCount - 1 - passed : passed; };
    while (passed < kLevelCount - 1 && (missing -= counts[bin()]) > 0)
        ++passed;
    return bin();
}

struct PictureKey {
    double key;
    int32_t meanLog; // with kFixedOne
};

// The share of dark pixels, weighted by how far the mean lies below the middle of the range.
PictureKey DelightComputeKey(Pixels image) {
    const Histogram counts = DelightHistogram(image);
    // An empty picture would otherwise divide by zero.
    const int64_t total = std::max<int64_t>(image.Count(), 1);
    const auto logs = LogTable();
    int64_t logSum = 0;
    for (int32_t bin = 0; bin < kLevelCount; ++bin)
        logSum += logs[bin] * counts[bin] >> 10;
    const double meanLog = double(logSum) / total;
    // Undoing the logarithm of the average gives a geometric mean of bin + 1, which a few very
    // bright pixels move less than they would a plain mean.
    const auto mean = static_cast<int32_t>(std::exp(meanLog) + 0.5);

    const int32_t low = HistogramPercentile(counts, total, kLowPerMille, false);
    const int32_t high = HistogramPercentile(counts, total, kHighPerMille, true);
    // Stays 0 for a picture that is bright on average or has hardly any dark pixels; the key then
    // falls back to kSmallestKey.
    int32_t percent = 0;
    if (mean < kBrightMean && low < kFirstLitBin) {
        // Counts from `low` up to, but without, kFirstLitBin; the condition above keeps that range
        // from running backwards.
        const int64_t dark = std::accumulate(&counts[low], &counts[kFirstLitBin], int64_t{0});
        const double darkPercent = std::trunc(100.0 * dark / total + 0.5);
        // With low 10, high 200, mean 60 and 40 percent dark pixels, the exponent is 90 / 191, the
        // factor about 1.386 and the result 55, so the key is 0.55.
        percent = Truncated(std::exp2(double(high - 2 * mean + low) / (high - low + 1)) * darkPercent + 0.5,
                            0, 100);
    }
    return {std::max(percent * 0.01, kSmallestKey), static_cast<int32_t>(kFixedOne * meanLog + 0.5)};
}

struct Plane {
    explicit Plane(Size extent) : size(extent), values(kProcessor.Allocate<int16_t>(PixelCount(size))) {}

    int16_t& At(int32_t x, int32_t y) { return values[size_t(y) * size.width + x]; }
    int32_t At(int32_t x, int32_t y) const { return values[size_t(y) * size.width + x]; }
    const int16_t* Row(int32_t y) const { return &values[size_t(y) * size.width]; }

    Size size;
    Buffer<int16_t> values;
};

template <typename ValueAt>
Plane PlaneOf(Size size, ValueAt valueAt) {
    Plane plane(size);
    // The value is cut to 16 bits, so it has to fit. Logarithms stay below 5700 and contrasts
    // below 5800.
    RunKernel(size, [&](int32_t x, int32_t y) { plane.At(x, y) = static_cast<int16_t>(valueAt(x, y)); });
    return plane;
}

// Odd sizes round up. At width 5 the third column averages source columns 3 and 4 again, and at
// height 5 the last row is counted twice. The width must be at least 2, or `left` would be
// negative.
Plane PyramidDownsample(const Plane& source) {
    const Size size = source.size;
    return PlaneOf({(size.width + 1) >> 1, (size.height + 1) >> 1}, [&](int32_t x, int32_t y) {
        const int32_t left = std::min(2 * x, size.width - 2), lower = std::min(2 * y + 1, size.height - 1);
        return (source.At(left, 2 * y) + source.At(left + 1, 2 * y) + source.At(left, lower) +
                source.At(left + 1, lower)) >>
               2;
    });
}

// Each value of the smaller level is smoothed with its eight neighbours, and serves two of the row. `down`
// has room for the smaller row and two more values, `shares` for twice that row.
VECTOR_CODE void BlendRow(const Plane& small, int32_t y, int32_t ownWeight, int32_t width, int16_t* row,
                          int32_t* __restrict down, int32_t* __restrict shares) {
    const int32_t count = small.size.width;
    const int16_t *above = small.Row(std::max(y - 1, 0)), *middle = small.Row(y),
                  *below = small.Row(std::min(y + 1, small.size.height - 1));
    // The 1-2-1 smoothing runs down the columns first, then along the row. Results sit one place
    // to the right, to leave room for a border value at each end.
    for (ptrdiff_t x = 0; x < count; ++x)
        down[x + 1] = (above[x] + 2 * middle[x] + below[x]) >> 2;
    // Repeating the edge values spares the next loop a special case at the ends.
    down[0] = down[1];
    down[count + 1] = down[count];
    for (ptrdiff_t x = 0; x < count; ++x)
        shares[2 * x] = shares[2 * x + 1] =
            ((down[x] + 2 * down[x + 1] + down[x + 2]) >> 2) * (kFixedOne - ownWeight);
    // The two weights add up to kFixedOne. With 922 for itself, a value of 2000 over a smoothed
    // 1000 becomes (2000 * 922 + 1000 * 102) >> 10 = 1900.
    for (ptrdiff_t x = 0; x < width; ++x)
        row[x] = static_cast<int16_t>((row[x] * ownWeight + shares[x]) >> 10);
}

void PyramidUpsampleBlend(const Plane& small, Plane& large, int32_t ownWeight) {
    ForEachRowOf(large.size, [&](int32_t y) {
        // The scratch rows belong to one call, so rows do not write into each other's.
        std::vector<int32_t> down(small.size.width + 2), shares(2 * small.size.width);
        BlendRow(small, y >> 1, ownWeight, large.size.width, &large.At(0, y), down.data(), shares.data());
    });
}

// Blends all smaller levels into the plane. Gives the weight that the next larger level keeps of itself.
int32_t DelightSmoothPyramid(Plane& plane) {
    // Ends the recursion, and keeps PyramidDownsample from a plane that is too narrow for it.
    if (plane.size.width < 2 || plane.size.height < 2)
        return kOwnWeight;
    Plane smaller = PyramidDownsample(plane);
    // The smaller plane must be finished before it is blended in, so that the coarsest levels
    // reach this one through it. Going up, the own weights are 922, 692, 519 and so on: larger
    // planes keep less of themselves.
    const int32_t ownWeight = DelightSmoothPyramid(smaller);
    PyramidUpsampleBlend(smaller, plane, ownWeight);
    return (ownWeight * kOwnWeightDecay + 50) / 100;
}

// Works like an absolute value with a soft floor: no detail gives 32 * sqrt(64) = 256, and a
// detail of 512 gives 572. The floor limits how strongly flat areas, and the noise in them, are
// raised later.
int32_t ContrastOf(int32_t detail) {
    const int32_t square = detail * detail >> 10;
    const int32_t counted = square < kTabledContrast ? square & ~1 : std::min(square, INT16_MAX);
    return static_cast<int32_t>(32 * std::sqrt(double(counted + kContrastFloor)));
}

// The darker a pixel, the more it is lifted; but its detail is added again, the more the flatter its
// surroundings.
Buffer<int16_t> DelightBuildMap(Pixels image, int32_t meanLog) {
    const auto table = LogTable();
    const Plane logs =
        PlaneOf(image.Extent(), [&](int32_t x, int32_t y) { return table[LevelOf(image.At(x, y))]; });
    // The smoothing works in place, so it gets a copy; the unsmoothed logarithms are needed again
    // for the detail.
    Plane base = PlaneOf(logs.size, [&](int32_t x, int32_t y) { return logs.At(x, y); });
    DelightSmoothPyramid(base);
    Plane contrast = PlaneOf(image.Extent(),
                             [&](int32_t x, int32_t y) { return ContrastOf(logs.At(x, y) - base.At(x, y)); });
    DelightSmoothPyramid(contrast);

    // Halfway between the picture's mean and a fixed level. A mean of 3000 gives 3000 + ((4695 +
    // 1024 - 3000) >> 1) = 4359.
    const int32_t pivot = meanLog + ((table[kPivotLevel] + kFixedOne - meanLog) >> 1);
    RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
        const int32_t own = logs.At(x, y), half = std::max(contrast.At(x, y) >> 1, 1);
        // At a half contrast of 336 the gain is exactly 1024, the pixel's own value cancels out
        // below and the map follows the surroundings alone. Flat surroundings, with 128, give 2688
        // and so strengthen detail; busier ones than 336 weaken it.
        const int32_t gain = std::min((kDetailGain + half / 2) / half, INT16_MAX);
        // The base plane becomes the map; a pixel reads just its own old value, so overwriting
        // does not disturb the others. Values under the pivot come out positive where there is no
        // detail: 2000 against 4359 gives 1179.
        base.At(x, y) = static_cast<int16_t>(((gain * (own - base.At(x, y)) >> 10) - own + pivot) >> 1);
    });
    // The buffer is a member of a local, which a plain return would not move.
    return std::move(base.values);
}

} // namespace

DelightAnalysis DelightBuildAnalysis(Pixels image) {
    const PictureKey found = DelightComputeKey(image);
    return {image.Extent(), DelightBuildMap(image, found.meanLog), found.key};
}

void DelightApply(Pixels image, int32_t left, int32_t top, const DelightAnalysis& analysis,
                  int32_t strength) {
    // Checked before any pixel is touched, since the map is indexed below without a check.
    const Rect part = image.Extent().Whole().Moved(left, top);
    if (part != part.Within(analysis.size.Whole()))
        throw CodedError(kIspBadArgument);
    std::vector<int16_t> table(kGainTableSize);
    // Map values can be negative, so index 0 has to lie in the middle of the table.
    int16_t* gains = table.data() + kGainTableSize / 2;
    // Strength 50 applies the key as it is, 100 doubles it and 0 makes it zero.
    BuildGainTable(gains, analysis.key * (strength * kFactorPerStrength));
    RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
        const int32_t gain = gains[analysis.toneMap[size_t(top + y) * analysis.size.width + left + x]];
        uint16_t* pixel = image.At(x, y);
        // One gain for all channels keeps their ratio, and so the hue, until a channel is clamped.
        for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
            pixel[channel] = ClampSample(pixel[channel] * gain / kUnitGain);
    });
}

} // namespace raw
