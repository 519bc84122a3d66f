/*
 * Smooths colour noise in place, first over 3 x 3 and then over 5 x 5 neighbourhoods. FilterPass
 * keeps a ring of horizontally summed rows and hands each pixel the sum of its surroundings. The
 * lambdas in PanasonicChromaFilter turn that sum into an estimate, and Pull moves the pixel part
 * of the way there. The second pass works on the result of the first, and both use one ring that
 * each fills afresh.
 */
#include "raw/core/sensor/chroma_filter.h"

namespace raw {
namespace {

constexpr int32_t kFineLimit = 128, kCoarseLimit = 256; // larger differences are detail
// The coarse sums are 25/4 of a mean (five taps across, a quarter, five taps down), so the offset
// added to them is scaled alike: 120 becomes 750.
constexpr int64_t kBrightnessOffset = 120, kSumOffset = kBrightnessOffset * 25 / 4;
constexpr int64_t kRatioOne = 65536;
constexpr int32_t kFineKernel[] = {1, 2, 1}, kCoarseKernel[] = {1, 1, 1, 1, 1};
constexpr int32_t kRingRows = std::size(kCoarseKernel), kFewestRows = 4;

using Sums = std::array<int64_t, kSamplesPerPixel>;

// Moves a pixel towards an estimate, less a part of what all channels have in common.
void Pull(uint16_t* pixel, Sums estimate, int32_t limit) {
    for (int c = 0; c < kSamplesPerPixel; ++c) {
        const int64_t difference = estimate[c] - pixel[c];
        // The pull is strongest at half the limit and gone at the limit: with a limit of 128, a
        // difference of 64 gives 64 * 64 / 128 = 32, and one of 128 gives 0.
        estimate[c] = difference * std::max<int64_t>(limit - std::abs(difference), 0) / limit;
    }
    const int64_t common = (estimate[0] + estimate[1] + estimate[2]) >> 3;
    for (int c = 0; c < kSamplesPerPixel; ++c)
        pixel[c] = ClampSample(pixel[c] + estimate[c] - common);
}

// Gives `mend` each pixel with a quarter of the weighted sum of its surroundings, as they were before.
template <int32_t kTaps, typename Mend>
void FilterPass(PixelBlock image, const int32_t (&kernel)[kTaps], int32_t* ring, Mend mend) {
    constexpr int32_t kReach = kTaps / 2;
    const auto [width, height] = image.size;
    const size_t rowSamples = size_t(width) * kSamplesPerPixel;
    const auto slot = [&](int32_t y) { return ring + (y + kTaps) % kTaps * rowSamples; };
    const auto smooth = [&, width = width](int32_t y, int32_t* out) {
        for (int32_t x = 0; x < width; ++x) {
            // Near the sides the window stops at the edge instead of shrinking, so with five taps
            // x = 0 and x = 1 both use columns 0 to 4. The width must be at least kTaps.
            const uint16_t* in = image.samples + y * rowSamples +
                                 (std::clamp(x, kReach, width - 1 - kReach) - kReach) * kSamplesPerPixel;
            for (int c = 0; c < kSamplesPerPixel; ++c) {
                int32_t sum = 2;
                for (int k = 0; k < kTaps; ++k)
                    sum += kernel[k] * in[k * kSamplesPerPixel + c];
                *out++ = sum / 4;
            }
        }
    };
    // The rows above the picture repeat row 0.
    for (int32_t y = -kReach; y < kReach; ++y)
        smooth(std::max(y, 0), slot(y));
    for (int32_t y = 0; y < height; ++y) {
        // Rows enter the ring before mend overwrites them, so the sums see unchanged samples. Past
        // the bottom, row y stands in, as it is not mended yet.
        smooth(y + kReach < height ? y + kReach : y, slot(y + kReach));
        for (size_t i = 0; i < rowSamples; i += kSamplesPerPixel) {
            Sums sums{};
            for (int k = 0; k < kTaps; ++k)
                for (int c = 0; c < kSamplesPerPixel; ++c)
                    sums[c] += kernel[k] * slot(y - kReach + k)[i + c];
            mend(image.samples + y * rowSamples + i, sums);
        }
    }
}

} // namespace

void PanasonicChromaFilter(PixelBlock image) {
    if (image.size.width < kRingRows || image.size.height < kFewestRows)
        return;
    Buffer<int32_t> ring;
    if (!ring.Allocate(size_t(image.size.width) * kSamplesPerPixel * kRingRows))
        throw std::bad_alloc();
    FilterPass(image, kFineKernel, ring.data(), [](uint16_t* pixel, const Sums& sums) {
        Pull(pixel, {sums[0] / 4, sums[1] / 4, sums[2] / 4}, kFineLimit);
    });
    // The colour of the surroundings at the pixel's own brightness.
    FilterPass(image, kCoarseKernel, ring.data(), [](uint16_t* pixel, Sums sums) {
        // A flat gray of 1000 gives sums of 6250 and a total of 18750. The ratio is 3120 * 65536 /
        // 19500, cut to 10485, which brings 6250 back to 1000, so flat areas do not drift.
        const int64_t total = sums[0] + sums[1] + sums[2],
                      light = pixel[0] + pixel[1] + pixel[2] + kBrightnessOffset;
        const int64_t ratio =
            total > 0 ? light * kRatioOne / (total + kSumOffset) : light * (kRatioOne / kSumOffset);
        for (int64_t& sum : sums)
            sum = (sum * ratio + kRatioOne / 2) / kRatioOne;
        Pull(pixel, sums, kCoarseLimit);
    });
}

void ApplyPanasonicFilter(RawContext& context, PixelBlock image) {
    if (context.demosaicDone)
        return;
    PanasonicChromaFilter(
        image.samples ? image
                      : PixelBlock{context.fullImage.data(), {context.fullWidth, context.fullHeight}});
}

} // namespace raw
