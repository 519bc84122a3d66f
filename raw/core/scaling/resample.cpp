/*
 * Scales pictures of interleaved samples in two passes, one along each side, and copies crops. For
 * each side a filter is worked out beforehand, with whole-number weights for each output place;
 * FilterAcross and FilterDown add up samples by these weights and shift the weight bits away.
 * ResampleBgr24 goes across first and keeps 8 bits between the passes. ScaleMitchell goes down
 * first, keeps 16 bits, and makes the output rows in parallel.
 */
#include "raw/core/scaling/resample.h"

#include "platform/parallel.h"
#include "raw/core/context/buffer.h"

#include <cmath>
#include <limits>
#include <vector>

namespace raw {
namespace {

// The sums have 32 bits, which limits the weights: 65535 times 1 << 14 is about 1.07 billion, half
// of what fits. The other half leaves room for positive weights that add up to more than one
// beside negative ones.
constexpr int kThumbnailBits = 10, kFourTapBits = 8, kWideBits = 14;
constexpr double kWideRatio = 2; // from here on the filter is stretched

struct Tap {
    int32_t index, weight;
};
using Taps = std::vector<Tap>;

// For each output place along one side, the source places that make it.
struct Filter {
    std::vector<Taps> taps;
    int bits; // of the weights
};

// The cast cuts towards zero, so positive shares are rounded to the nearest, while -12.8 becomes
// -12.
int32_t Weight(double share, int bits) {
    return static_cast<int32_t>(std::ldexp(share, bits) + 0.5);
}

// The cubic B-spline as a sum of cut-off cubes: 2/3 at 0, 1/6 at 1 and -1, and 0 from 2 on. It is
// not negative anywhere, so it blurs but does not overshoot.
double BSpline(double x) {
    const auto cube = [](double t) { return t > 0 ? t * t * t : 0; };
    return (cube(x + 2) - 4 * cube(x + 1) + 6 * cube(x) - 4 * cube(x - 1)) / 6;
}

// Two cubic pieces that meet at 1/18 where x is 1 and end at 0 where it is 2. The outer one dips
// below zero, to about -0.035 at 1.5, which keeps edges sharp and makes Saturated necessary.
double Mitchell(double x) {
    x = std::abs(x);
    if (x < 1)
        return x * x * (7 * x - 12) / 6 + 8.0 / 9;
    return x < 2 ? (32.0 / 3 - x * ((7.0 / 3 * x - 12) * x + 20)) / 6 : 0;
}

Filter ThumbnailFilter(int32_t from, int32_t to, ResampleMode mode) {
    Filter filter{std::vector<Taps>(to), kThumbnailBits};
    for (int32_t i = 0; i < to; ++i) {
        // Pixel centres are matched: from 4 to 2, the output places 0 and 1 lie at 0.5 and 2.5.
        // When enlarging, the first ones would fall below 0 and are held there.
        const double place = std::max((i + 0.5) * from / to - 0.5, 0.0);
        const auto base = static_cast<int32_t>(place);
        if (mode == ResampleMode::kBilinear) {
            // The first weight is what the second leaves of 1024, so the pair sums exactly to one;
            // place 0.5 gives 512 and 512.
            const int32_t next = Weight(place - base, filter.bits);
            filter.taps[i] = {{base, (1 << filter.bits) - next}, {std::min(base + 1, from - 1), next}};
            continue;
        }
        for (int32_t tap = base - 1; tap <= base + 2; ++tap)
            filter.taps[i].push_back(
                {std::clamp(tap, 0, from - 1), Weight(BSpline(tap - place), filter.bits)});
    }
    return filter;
}

// A tap outside counts for the pixel at the edge, so that the weights always sum to one.
Filter MitchellFilter(int32_t from, int32_t to, int wideBits) {
    const double ratio = static_cast<double>(from) / to;
    const bool wide = ratio >= kWideRatio;
    // A stretched filter covers more pixels, so that none is skipped when shrinking: from 800 to
    // 200 the ratio is 4, the reach 8, and 16 taps make a pixel. The squeeze maps their distances
    // back to the kernel's range of 2 and scales the weights down to match.
    const int32_t reach = wide ? static_cast<int32_t>(2 * ratio) : 2;
    const double squeeze = wide ? 1 / ratio : 1;
    Filter filter{std::vector<Taps>(to), wide ? wideBits : kFourTapBits};
    double place = ratio / 2 - 0.5;
    for (Taps& taps : filter.taps) {
        const auto base = static_cast<int32_t>(place);
        int32_t rest = 1 << filter.bits;
        for (int32_t tap = base - reach + 1; tap <= base + reach; ++tap) {
            // The last tap takes what the others have left, and with it their rounding errors. It
            // lies at the kernel's end, where its own share is small.
            const int32_t weight =
                tap == base + reach ? rest : Weight(Mitchell((tap - place) * squeeze) * squeeze, filter.bits);
            taps.push_back({std::clamp(tap, 0, from - 1), weight});
            rest -= weight;
        }
        place += ratio;
    }
    return filter;
}

template <typename Sample>
Sample Saturated(int32_t value) {
    return static_cast<Sample>(std::clamp<int32_t>(value, 0, std::numeric_limits<Sample>::max()));
}

template <typename In, typename Out>
void FilterAcross(const In* in, Out* out, const Filter& filter, int shift) {
    for (const Taps& taps : filter.taps) {
        int32_t sums[kSamplesPerPixel] = {};
        for (const Tap& tap : taps)
            for (int c = 0; c < kSamplesPerPixel; ++c)
                sums[c] += in[size_t(tap.index) * kSamplesPerPixel + c] * tap.weight;
        for (int32_t sum : sums)
            *out++ = Saturated<Out>(sum >> shift);
    }
}

template <typename In, typename Out>
void FilterDown(const In* firstRow, ptrdiff_t step, Out* out, size_t count, const Taps& taps, int shift) {
    // Whole rows are added up one after another, so each source row is read in sequence. The count
    // is in samples, not pixels, and a negative step walks the rows upwards.
    std::vector<int32_t> sums(count);
    for (const Tap& tap : taps) {
        const In* row = firstRow + step * tap.index;
        for (size_t i = 0; i < count; ++i)
            sums[i] += row[i] * tap.weight;
    }
    for (size_t i = 0; i < count; ++i)
        out[i] = Saturated<Out>(sums[i] >> shift);
}

// The filters divide by the output size and clamp to the last source pixel, so neither size may be
// empty.
bool CanScale(const void* source, const void* destination, Size from, Size to) {
    return source && destination && !from.Whole().IsEmpty() && !to.Whole().IsEmpty();
}

// Between the two passes a line has 16 bits, whatever the picture has.
template <typename Sample>
void ScaleMitchell(const Sample* source, Sample* destination, Size from, size_t fromRowBytes, Size to,
                   size_t toRowBytes) {
    if (!CanScale(source, destination, from, to))
        throw CodedError(kIspBadArgument);
    // An 8-bit sample keeps 8 more bits between the passes: 255 becomes 65280 in the line, and the
    // second pass shifts them away again. Four-tap weights have just 8 bits, so the first shift is
    // then 0.
    constexpr int kExtraBits = sizeof(Sample) == 1 ? 8 : 0;
    const ptrdiff_t fromStep = fromRowBytes / sizeof(Sample), toStep = toRowBytes / sizeof(Sample);
    const Filter across = MitchellFilter(from.width, to.width, kWideBits);
    const Filter down = MitchellFilter(from.height, to.height, kExtraBits ? kWideBits + 1 : kWideBits);
    ParallelFor(to.height, [&](int y) {
        std::vector<uint16_t> line(size_t(from.width) * kSamplesPerPixel);
        // Both pictures are walked from their last row up, so the result is not flipped. Each call
        // has its own line and writes one output row, and the filters are only read, so the rows
        // can be made in any order.
        FilterDown(source + fromStep * (from.height - 1), -fromStep, line.data(), line.size(), down.taps[y],
                   down.bits - kExtraBits);
        FilterAcross(line.data(), destination + toStep * (to.height - 1 - y), across,
                     across.bits + kExtraBits);
    });
}

} // namespace

void ResampleBgr24(const uint8_t* source, uint8_t* destination, Size from, Size to, ResampleMode mode) {
    if (!CanScale(source, destination, from, to))
        throw CodedError(kIspBadArgument);
    const Filter across = ThumbnailFilter(from.width, to.width, mode);
    const Filter down = ThumbnailFilter(from.height, to.height, mode);
    const size_t count = size_t(to.width) * kSamplesPerPixel;
    // Holds the source's full height at the new width, without row padding, hence the step of
    // count below.
    std::vector<uint8_t> narrow(count * from.height);
    for (int32_t y = 0; y < from.height; ++y)
        FilterAcross(source + PaddedRowBytes(from.width) * y, &narrow[count * y], across, across.bits);
    for (int32_t y = 0; y < to.height; ++y)
        FilterDown(narrow.data(), count, destination + PaddedRowBytes(to.width) * y, count, down.taps[y],
                   down.bits);
}

void CropCopyBgr24(const uint8_t* source, uint8_t* destination, Size from, Rect crop) {
    if (!source || !destination)
        throw CodedError(kIspBadArgument);
    // The destination's rows are as long as the cut crop, not the one asked for: -10 to 30 becomes
    // 0 to 30, with rows of 90 bytes before padding.
    crop = {std::max(crop.left, 0), std::min(crop.right, from.width), std::max(crop.top, 0),
            std::min(crop.bottom, from.height)};
    // The test for an empty crop stands before the copy, where a negative width would turn into a
    // huge size_t. Nothing is written then.
    for (int32_t y = crop.top; y < crop.bottom && !crop.IsEmpty(); ++y)
        std::copy_n(source + PaddedRowBytes(from.width) * y + size_t(crop.left) * kSamplesPerPixel,
                    size_t(crop.Width()) * kSamplesPerPixel,
                    destination + PaddedRowBytes(crop.Width()) * (y - crop.top));
}

void ScaleBgr24Mitchell(const uint8_t* source, uint8_t* destination, Size from, Size to) {
    ScaleMitchell(source, destination, from, PaddedRowBytes(from.width), to, PaddedRowBytes(to.width));
}

void ScaleRgb48Mitchell(const uint16_t* source, uint16_t* destination, Size from, size_t fromRowBytes,
                        Size to, size_t toRowBytes) {
    ScaleMitchell(source, destination, from, fromRowBytes, to, toRowBytes);
}

} // namespace raw
