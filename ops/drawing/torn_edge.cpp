// A rectangle is made small, shaken pixel by pixel, and enlarged again.
#include "ops/drawing/torn_edge.h"

#include "ops/frame/random.h"

#include <cmath>
#include <ctime>

namespace ops {
namespace {

constexpr int32_t kReduction = 7, kWeightBits = 16, kOne = 1 << kWeightBits;

// The Mitchell-Netravali cubic with both parameters at 1/3. Its pieces meet at 1 with the value
// 1/18 and end at 2 with 0. Between 1 and 2 it dips below zero, which is why Resampled has to
// clamp.
double MitchellWeight(double x) {
    constexpr double kEighteenth = 0.05555555555555555;
    const double a = std::abs(x), squared = a * a, cubed = squared * a;
    return a < 1   ? (21 * cubed - 36 * squared + 16) * kEighteenth
           : a < 2 ? (-7 * cubed + 36 * squared - 60 * a + 32) * kEighteenth
                   : 0;
}

// A source pixel and its part in the result, in units of 1/65536.
struct Tap {
    int32_t index, weight;
};
using Taps = std::vector<Tap>;

// For each pixel of a line that is resampled to another length.
std::vector<Taps> TapsOf(int32_t from, int32_t to) {
    // Shrinking widens the filter so that no source pixel is passed over: from 700 to 100 it
    // reaches 14 pixels each way. When enlarging it reaches 2.
    const double scale = double(to) / from, filterScale = std::min(scale, 1.0), support = 2 / filterScale;
    std::vector<Taps> line(to);
    for (int32_t i = 0; i < to; ++i) {
        const double centre = i / scale;
        const auto last = static_cast<int32_t>(std::floor(centre + support));
        int32_t rest = kOne;
        for (auto j = static_cast<int32_t>(std::ceil(centre - support)); j <= last; ++j) {
            // The last tap takes what rounding left over, so the weights add up to exactly kOne
            // and an even area keeps its value.
            const int32_t weight =
                j == last ? rest
                          : static_cast<int32_t>(
                                MitchellWeight((centre - j) * filterScale) * filterScale * kOne + 0.5);
            // Positions outside are mirrored. In a line of 10, -1 becomes 1 and -2 becomes 2,
            // while 10 becomes 9 and 11 becomes 8. The clamp is for lines shorter than the
            // filter's reach.
            line[i].push_back({std::clamp(j < 0       ? -j
                                          : j >= from ? 2 * from - j - 1
                                                      : j,
                                          0, from - 1),
                               weight});
            rest -= weight;
        }
    }
    return line;
}

template <class SampleAt>
uint8_t Resampled(const Taps& taps, SampleAt sampleAt) {
    // Starting at one half makes the shift round to the nearest.
    int32_t sum = kOne / 2;
    for (const Tap& tap : taps)
        sum += tap.weight * sampleAt(tap.index);
    return Clamped(sum >> kWeightBits);
}

// Resamples the rectangle straight from its coordinates, without ever storing it at full size.
// Whether a point lies inside splits into a test of x and one of y, so a single value along the
// row serves a whole column. A layer of 700 x 350 becomes 100 x 50, and no side falls below 1.
PixelBuffer ReducedRectangle(const RECT& bounds, const RECT& inner) {
    PixelBuffer small({0, 0, std::max(bounds.right / kReduction, 1), std::max(bounds.bottom / kReduction, 1)},
                      1);
    const std::vector<Taps> across = TapsOf(bounds.right, small.Width()),
                            down = TapsOf(bounds.bottom, small.Height());
    for (int32_t x = 0; x < small.Width(); ++x) {
        const int32_t inRow =
            Resampled(across[x], [&](int32_t i) { return i >= inner.left && i < inner.right ? 255 : 0; });
        for (int32_t y = 0; y < small.Height(); ++y)
            *small.At(x, y) =
                Resampled(down[y], [&](int32_t i) { return i >= inner.top && i < inner.bottom ? inRow : 0; });
    }
    return small;
}

// Swaps each pixel with a near neighbour picked by chance. The loops use offsets as coordinates,
// so the rectangle must begin at 0, 0.
void Shake(const Pixels& pixels) {
    constexpr int32_t kAngles = 6; // whole radians from -3 on
    double sines[kAngles], cosines[kAngles];
    for (int32_t i = 0; i < kAngles; ++i) {
        sines[i] = std::sin(i - kAngles / 2);
        cosines[i] = std::cos(i - kAngles / 2);
    }
    // Only 256 seeds are possible, and calls within the same second shake alike.
    SeedRandom(std::time(nullptr) & 0xFF);
    const PixelBuffer before(pixels.rect, 1);
    before.CopyFrom(pixels);
    for (int32_t y = 0; y < pixels.Height(); ++y)
        for (int32_t x = 0; x < pixels.Width(); ++x) {
            const int32_t dx = NextRandom() % 3 - 1;
            const int32_t dy = NextRandom() % 3 - 1;
            const int32_t angle = NextRandom() % kAngles;
            // The neighbour is in the same column or the one to the left. As floor rounds down, it
            // is a row lower only for angle 0 with dy 1. With dx 1, dy 1 and angle -3 it is one to
            // the left and one up.
            const POINT other{x - (sines[angle] * dx < 0),
                              y + static_cast<LONG>(std::floor(cosines[angle] * dy))};
            // Both values come from the copy, so a pixel does not travel on through several swaps;
            // where swaps meet, the later one wins.
            if (Contains(pixels.rect, other)) {
                *pixels.At(x, y) = *before.At(other.x, other.y);
                *pixels.At(other.x, other.y) = *before.At(x, y);
            }
        }
}

} // namespace

OwnedLayer TornEdgeMask(ZelLayer* layer, int32_t width, const Progress& progress) {
    const RECT bounds = BoundsOf(layer);
    const PixelBuffer small = ReducedRectangle(bounds, Inflated(bounds, -width, -width));
    Shake(small);

    const std::vector<Taps> across = TapsOf(small.Width(), bounds.right),
                            down = TapsOf(small.Height(), bounds.bottom);
    OwnedLayer mask = Made(NewMaskFor(layer));
    FillBlocks(mask, {progress}, [&](Cell& cell) {
        const auto [left, top, right, bottom] = cell.rect;
        // Starts inside out, so that the first tap sets both ends. If 50 small rows become 350,
        // rows 0 to 63 of the mask need small rows 0 to 11.
        RECT reached{left, small.Height(), right, 0};
        for (int32_t y = top; y < bottom; ++y)
            for (const Tap& tap : down[y]) {
                reached.top = std::min(reached.top, tap.index);
                reached.bottom = std::max(reached.bottom, tap.index + 1);
            }
        const PixelBuffer rows(reached, 1);
        // Enlarges across first and keeps the result, as neighbouring rows of the block share most
        // of these small rows.
        for (int32_t y = reached.top; y < reached.bottom; ++y)
            for (int32_t x = cell.rect.left; x < cell.rect.right; ++x)
                *rows.At(x, y) = Resampled(across[x], [&](int32_t i) { return *small.At(i, y); });
        const Pixels block = cell.Block().View();
        for (int32_t y = top; y < bottom; ++y)
            for (int32_t x = cell.rect.left; x < cell.rect.right; ++x)
                *block.At(x, y) = Resampled(down[y], [&](int32_t i) { return *rows.At(x, i); });
    });
    return mask;
}

} // namespace ops
