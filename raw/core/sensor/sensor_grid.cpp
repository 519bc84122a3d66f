/*
 * Resamples sensor data onto another grid in two independent ways. FujiRotate45 walks the output,
 * maps each pixel back to a place in fullImage with fixed-point steps and blends the four pixels
 * there, then swaps the new picture in. CfaAreaDownscale lays a block of mosaic samples under each
 * output pixel, placed by Blocks along each axis, and averages each colour by itself.
 */
#include "raw/core/sensor/sensor_grid.h"

#include <cmath>
#include <numbers>

namespace raw {
namespace {

constexpr int32_t kPlaceBits = 16, kFractionOne = 256, kAverageOne = 4096;

// These cameras are known by the width of their pictures.
double DiagonalScale(int32_t width) {
    return width == 4290 || width == 4292 ? 0.99 : width == 2500 || width == 2524 ? 0.98 : 1;
}
bool TurnsBackwards(int32_t width) {
    return width == 3583 || width == 3584 || width == 3592 || width == 4796;
}

// Blocks along one side, with a sample left out now and then to spread the remainder.
struct Blocks {
    int32_t length, period;

    // For 40 blocks of 4 in 170 samples, 10 remain, one for every 4 blocks, so the period is 4.
    // The last block starts at 39 * 4 + 9 = 165 and ends at 169. Rounding the spacing down can
    // skip more samples than remain, so the caller must check where the last block ends.
    Blocks(int32_t blockLength, int32_t count, int32_t available) : length(blockLength), period(kAverageOne) {
        const int64_t remainder = available - int64_t{length} * count;
        const int64_t spacing = remainder > 0 ? count / remainder : count;
        if (spacing < 16)
            period = spacing >= 8 ? 16 : spacing >= 4 ? 8 : spacing >= 2 ? 4 : 2;
        if (remainder <= 0)
            period = INT32_MAX;
    }
    int64_t Start(int32_t index) const { return int64_t{index} * length + index / period; }
    int32_t Pairs() const { return length / 2; }
};

} // namespace

void FujiRotate45(RawContext& context) {
    const int32_t width = context.fullWidth, height = context.fullHeight;
    const size_t rowSamples = size_t(width) * kSamplesPerPixel;
    Buffer<uint16_t> turned;
    if (!turned.Allocate(rowSamples * height))
        throw std::bad_alloc();
    // One output pixel along an axis is 1 / sqrt(2) along both source axes, or 46341 of 65536 at a
    // factor of 1.
    const int64_t step = std::lround(std::ldexp(DiagonalScale(width) / std::numbers::sqrt2, kPlaceBits));
    // The negative sign gives a pure turn; the positive one also mirrors the picture.
    const int64_t downStep = context.decoderColorFlag < 1 || TurnsBackwards(width) ? -step : step;
    // Half a pixel past the middle: a side of 10 gives 5.5.
    const auto center = [](int32_t side) { return (int64_t{side / 2} * 2 + 1) << (kPlaceBits - 1); };
    ParallelFor(height, [&](int row) {
        for (int32_t column = 0; column < width; ++column) {
            const int32_t dx = column - width / 2, dy = row - height / 2;
            const int64_t x = step * (dx + dy) + center(width), y = downStep * (dx - dy) + center(height);
            // The blend also reads the pixel to the right and the row below, so the last column
            // and row cannot be a starting place. Skipped pixels keep what the new buffer holds.
            if (x < 0 || y < 0 || x >> kPlaceBits >= width - 1 || y >> kPlaceBits >= height - 1)
                continue;
            const int64_t fx = x / kFractionOne % kFractionOne, fy = y / kFractionOne % kFractionOne;
            const auto across = [fx](const uint16_t* s) {
                return s[0] * (kFractionOne - fx) + s[kSamplesPerPixel] * fx;
            };
            const uint16_t* from =
                &context.fullImage[(y >> kPlaceBits) * rowSamples + (x >> kPlaceBits) * kSamplesPerPixel];
            // The weights across and down each sum to 256, so the product carries 16 extra bits,
            // which the shift removes.
            for (int c = 0; c < kSamplesPerPixel; ++c)
                turned[row * rowSamples + column * kSamplesPerPixel + c] = static_cast<uint16_t>(
                    (across(from + c) * (kFractionOne - fy) + across(from + c + rowSamples) * fy) >>
                    kPlaceBits);
        }
    });
    context.fullImage = std::move(turned);
}

bool CfaAreaDownscale(const RawContext& context, PixelBlock out, double scale) {
    const int32_t side = Truncated(scale, 0, UINT16_MAX);
    const Blocks columns(side / std::max(context.pixelAspectX, 1), out.size.width, context.visibleWidth);
    const Blocks rows(side / std::max(context.pixelAspectY, 1), out.size.height, context.visibleHeight);
    const int64_t cells = int64_t{columns.Pairs()} * rows.Pairs();
    // A block shorter than two samples holds no complete 2 x 2 cell, so its colours could not be
    // averaged.
    if (cells < 1 || columns.Start(out.size.width - 1) + columns.length > context.visibleWidth ||
        rows.Start(out.size.height - 1) + rows.length > context.visibleHeight)
        return false;
    ForEachPixel(out, [&](uint16_t* pixel) {
        const ptrdiff_t index = (pixel - out.samples) / kSamplesPerPixel;
        const auto left = static_cast<int32_t>(context.leftMargin +
                                               columns.Start(static_cast<int32_t>(index % out.size.width)));
        const auto top = static_cast<int32_t>(context.topMargin +
                                              rows.Start(static_cast<int32_t>(index / out.size.width)));
        int64_t sums[4] = {}; // a pattern word can name a fourth colour
        // An odd last row or column of a block is left out, so each colour has its full share. The
        // pattern is asked at absolute positions, so a block may start on any sample.
        for (int32_t y = top; y < top + 2 * rows.Pairs(); ++y)
            for (int32_t x = left; x < left + 2 * columns.Pairs(); ++x)
                sums[FilterColor(context.filterPattern, y, x)] +=
                    context.rawSamples[size_t(y) * context.rawWidth + x];
        // A 2 x 2 cell holds two greens and one each of blue and red, hence the doubled divisor
        // for channel 1.
        for (int c = 0; c < kSamplesPerPixel; ++c)
            pixel[c] = static_cast<uint16_t>(sums[c] / (c == 1 ? 2 * cells : cells));
    });
    return true;
}

} // namespace raw
