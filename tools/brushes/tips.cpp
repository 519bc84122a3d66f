#include "tools/brushes/tips.h"

#include "platform/numbers.h"

#include <cmath>

namespace tools::brushes {
namespace {

constexpr int32_t kLargestRadius = 30000; // no layer is wider than such a tip
constexpr int32_t kOversampling = 4;      // of the hard tip
constexpr int32_t kWeightBits = 16;
constexpr int32_t kWholeWeight = 1 << kWeightBits;

// The deviation of the bell, as a share of the radius.
constexpr struct {
    int32_t upToRadius;
    double share;
} kSpreads[] = {{2, 0.5}, {12, 0.35}, {20, 0.32}, {30, 0.30}, {kLargestRadius, 0.28}};

int32_t SideOf(int32_t radius) {
    if (radius > kLargestRadius)
        throw std::bad_alloc();
    return 2 * radius + 1;
}

Patch Square(int32_t side, int32_t value = 0) {
    return Patch({0, 0, side, side}, 1, static_cast<uint8_t>(std::clamp<int32_t>(value, 0, kOpaque)));
}

// ---- Reducing

double MitchellWeight(double x) {
    x = std::abs(x);
    if (x < 1)
        return (21 * x * x * x - 36 * x * x + 16) / 18;
    return x < 2 ? (-7 * x * x * x + 36 * x * x - 60 * x + 32) / 18 : 0;
}

struct Tap {
    int32_t index, weight;
};

// What one sample of a reduced line is made of. The line is mirrored at its ends.
std::vector<Tap> TapsOf(int32_t index, int32_t oldSize, int32_t newSize) {
    const double scale = static_cast<double>(newSize) / oldSize, support = 2 / scale, center = index / scale;
    const int32_t first = center < support ? FloorToInt(center - support) : CeilToInt(center - support);
    const int32_t last = ToInt(center + support);
    std::vector<Tap> taps;
    int32_t rest = kWholeWeight;
    for (int32_t j = first; j <= last; j++) {
        const int32_t weight =
            j == last ? rest : ToInt(MitchellWeight((center - j) * scale) * scale * kWholeWeight + 0.5);
        const int32_t mirrored = j < 0 ? -j : j >= oldSize ? 2 * oldSize - j - 1 : j;
        taps.push_back({std::clamp(mirrored, 0, oldSize - 1), weight});
        rest -= weight;
    }
    return taps;
}

// Makes the rows shorter and lays them down as columns: twice over, that reduces both ways.
Patch ReduceAndTurn(const Patch& from, int32_t length) {
    Patch to({0, 0, HeightOf(from.rect), length}, 1);
    for (int32_t i = 0; i < length; i++) {
        const std::vector<Tap> taps = TapsOf(i, WidthOf(from.rect), length);
        for (int32_t row = 0; row < HeightOf(from.rect); row++) {
            const uint8_t* samples = from.At(0, row);
            int32_t sum = kWholeWeight / 2;
            for (const Tap& tap : taps)
                sum += tap.weight * samples[tap.index];
            *to.At(row, i) = static_cast<uint8_t>(std::clamp<int32_t>(sum >> kWeightBits, 0, kOpaque));
        }
    }
    return to;
}

} // namespace

Tip MakeSoftTip(int32_t radius, int32_t peak) {
    if (radius <= 0)
        return std::make_shared<Patch>(Square(1, peak / 2));
    Patch tip = Square(SideOf(radius));
    const double deviation =
        radius * std::ranges::find_if(kSpreads, [&](auto row) { return radius <= row.upToRadius; })->share;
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
        return std::make_shared<Patch>(Square(1, kOpaque));
    const int32_t side = SideOf(radius), reach = kOversampling * radius;
    Patch large = Square(kOversampling * side);
    for (int32_t y = -reach; y <= reach; y++) {
        const int32_t half = ToInt(std::sqrt(1.0 * reach * reach - 1.0 * y * y));
        std::fill_n(large.At(reach - half, reach + y), 2 * half + 1, kOpaque);
    }
    return std::make_shared<Patch>(ReduceAndTurn(ReduceAndTurn(large, side), side));
}

Tip MakeTipFromRecord(const TipMaskRecord* record) {
    if (!record || !record->data || record->bitsPerPixel != kPixel8 || IsEmpty(record->rect))
        return nullptr;
    Patch tip({0, 0, WidthOf(record->rect), HeightOf(record->rect)}, 1);
    for (int32_t y = 0; y < tip.rect.bottom; y++)
        std::copy_n(record->data + ptrdiff_t{record->stride} * y, tip.Stride(), tip.At(0, y));
    return std::make_shared<Patch>(std::move(tip));
}

} // namespace tools::brushes
