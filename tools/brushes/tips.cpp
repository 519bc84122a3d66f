/*
 * Makes brush tips, which are square patches of one channel that start at (0, 0). Discs are filled
 * row by row, soft tips follow a bell curve, and hard tips are large discs scaled down to get
 * smooth edges. The scaling works on one direction at a time and turns the block in each pass, so
 * two passes handle both directions and restore the orientation.
 */
#include "tools/brushes/tips.h"

#include "platform/numbers.h"

#include <cmath>

namespace tools::brushes {
namespace {

constexpr int32_t kLargestRadius = 30000; // no layer is wider than such a tip
constexpr int32_t kOversampling = 4;      // of the hard tip
// Weights are whole numbers in units of 1/65536.
constexpr int32_t kWeightBits = 16;
constexpr int32_t kWholeWeight = 1 << kWeightBits;

// The deviation of the bell, as a share of the radius.
constexpr struct {
    int32_t upToRadius;
    // Sorted by radius, because the first row that fits is taken: radius 10 gets 0.35 and so a
    // deviation of 3.5.
    double share;
} kSpreads[] = {{2, 0.5}, {12, 0.35}, {20, 0.32}, {30, 0.30}, {kLargestRadius, 0.28}};

// The side is odd, so that there is a middle pixel: radius 3 gives 7. Larger radii are refused
// before any memory is asked for.
int32_t SideOf(int32_t radius) {
    if (radius > kLargestRadius)
        throw std::bad_alloc();
    return 2 * radius + 1;
}

Patch Square(int32_t side, uint8_t value = 0) {
    return Patch({0, 0, side, side}, 1, value);
}

// Each row reaches as far as the circle does: with radius 5, the row at y = 3 has a half of 4 and
// fills 9 pixels. The center must be at least `radius` from every side of the square.
void FillDisc(Patch& square, int32_t center, int32_t radius, uint8_t value) {
    for (int32_t y = -radius; y <= radius; y++) {
        const int32_t half = ToInt(std::sqrt(1.0 * radius * radius - 1.0 * y * y));
        std::fill_n(square.At(center - half, center + y), 2 * half + 1, value);
    }
}

// ---- Resampling

double MitchellWeight(double x) {
    // The two cubics meet at 1/18 where x is 1, and the weight is 0 from 2 on. Between 1 and 2 it
    // can be slightly negative, as at 1.5, which sharpens edges.
    x = std::abs(x);
    if (x < 1)
        return (21 * x * x * x - 36 * x * x + 16) / 18;
    return x < 2 ? (-7 * x * x * x + 36 * x * x - 60 * x + 32) / 18 : 0;
}

struct Tap {
    int32_t index, weight;
};

// What one sample of a resampled line is made of. The line is mirrored at its ends.
std::vector<Tap> TapsOf(int32_t index, int32_t oldSize, int32_t newSize, bool alignsCorners) {
    const double factor = static_cast<double>(newSize) / oldSize;
    // The lower bound of 1 avoids a division by zero for a line of one sample. Aligned corners map
    // last onto last: from 5 to 9 samples the factor is 2, and index 8 reads at 4.
    const double cornerFactor = static_cast<double>(std::max(newSize - 1, 1)) / std::max(oldSize - 1, 1);
    // When shrinking, the curve is stretched so that no old sample is skipped: a factor of 1/4
    // widens the support from 2 to 8.
    const double scale = std::min(factor, 1.0), support = 2 / scale;
    const double center = index / (alignsCorners ? cornerFactor : factor);
    const int32_t first = center < support ? FloorToInt(center - support) : CeilToInt(center - support);
    const int32_t last = ToInt(center + support);
    std::vector<Tap> taps;
    int32_t rest = kWholeWeight;
    for (int32_t j = first; j <= last; j++) {
        // The last tap takes what is left, so the weights add up to exactly 65536 and an even area
        // keeps its level despite rounding.
        const int32_t weight =
            j == last ? rest : ToInt(MitchellWeight((center - j) * scale) * scale * kWholeWeight + 0.5);
        const int32_t mirrored = j < 0 ? -j : j >= oldSize ? 2 * oldSize - j - 1 : j;
        // On very short lines the mirrored index can still be outside: with 2 samples, -3 becomes
        // 3 and is held at 1.
        taps.push_back({std::clamp(mirrored, 0, oldSize - 1), weight});
        rest -= weight;
    }
    return taps;
}

// Gives the rows another length and lays them down as columns: twice over, that resamples both ways.
Patch ResampleAndTurn(const Patch& from, int32_t length, bool alignsCorners) {
    // Width and height change places: a block of 10 by 6 with length 20 becomes 6 by 20.
    Patch to({0, 0, HeightOf(from.rect), length}, from.channels);
    for (int32_t i = 0; i < length; i++) {
        const std::vector<Tap> taps = TapsOf(i, WidthOf(from.rect), length, alignsCorners);
        for (int32_t row = 0; row < HeightOf(from.rect); row++)
            for (int32_t c = 0; c < from.channels; c++) {
                const uint8_t* samples = from.At(from.rect.left, from.rect.top + row) + c;
                // Half a unit, so that the shift below rounds to nearest. Negative weights can
                // carry the sum past either end, hence the clamp.
                int32_t sum = kWholeWeight / 2;
                for (const Tap& tap : taps)
                    sum += tap.weight * samples[tap.index * from.channels];
                to.At(row, i)[c] = static_cast<uint8_t>(std::clamp<int32_t>(sum >> kWeightBits, 0, kOpaque));
            }
    }
    return to;
}

} // namespace

Patch ResampleBlock(const Patch& block, SIZE size, bool alignsCorners) {
    if ((block.channels != 1 && block.channels != kColorChannels) || IsEmpty(block.rect) ||
        IsEmpty(RectAt({}, size)))
        return {};
    return ResampleAndTurn(ResampleAndTurn(block, size.cx, alignsCorners), size.cy, alignsCorners);
}

Tip MakeDiscTip(int32_t value, int32_t radius, uint8_t background, bool keep, int32_t margin) {
    radius = std::max(radius, 0);
    // The margin is a border of background around the disc: radius 3 and margin 1 give a side of
    // 9.
    const int32_t center = radius + std::max(margin, 0);
    Patch tip = Square(SideOf(center), background);
    FillDisc(tip, center, radius,
             static_cast<uint8_t>(std::min<int32_t>(keep ? value : kOpaque - value, kOpaque)));
    return std::make_shared<Patch>(std::move(tip));
}

Tip MakeSoftTip(int32_t radius, int32_t peak) {
    if (radius <= 0)
        return MakeDiscTip(peak / 2, 0);
    Patch tip = Square(SideOf(radius));
    // The search always finds a row, because SideOf has already refused any radius beyond the last
    // one.
    const double deviation =
        radius * std::ranges::find_if(kSpreads, [&](auto row) { return radius <= row.upToRadius; })->share;
    // The bell is symmetric, so one quarter is computed and written to all four.
    for (int32_t y = 0; y <= radius; y++)
        for (int32_t x = 0; x <= radius; x++) {
            const double level = peak * std::exp(-(x * x + y * y) / (2 * deviation * deviation));
            *tip.At(radius - x, radius - y) = *tip.At(radius + x, radius - y) =
                *tip.At(radius - x, radius + y) = *tip.At(radius + x, radius + y) =
                    static_cast<uint8_t>(std::clamp<int32_t>(ToInt(level), 0, kOpaque));
        }
    return std::make_shared<Patch>(std::move(tip));
}

Tip MakeHardTip(int32_t radius) {
    if (radius <= 0)
        return MakeDiscTip(kOpaque, 0);
    // For radius 3 the small side is 7 and its middle pixel 3. The large square has side 28, with
    // the disc around 12, four times that middle.
    const int32_t side = SideOf(radius), reach = kOversampling * radius;
    Patch large = Square(kOversampling * side);
    FillDisc(large, reach, reach, kOpaque);
    return std::make_shared<Patch>(ResampleBlock(large, {side, side}));
}

Tip MakeTipFromRecord(const TipMaskRecord* record) {
    // A record that cannot be used gives a null tip, which callers must expect.
    if (!record || !record->data || record->bitsPerPixel != kPixel8 || IsEmpty(record->rect))
        return nullptr;
    Patch tip({0, 0, WidthOf(record->rect), HeightOf(record->rect)}, 1);
    // Rows are copied one at a time since the record's stride may differ from the packed width.
    for (int32_t y = 0; y < tip.rect.bottom; y++)
        std::copy_n(record->data + ptrdiff_t{record->stride} * y, tip.Stride(), tip.At(0, y));
    return std::make_shared<Patch>(std::move(tip));
}

} // namespace tools::brushes
