/*
 * Counts an image's samples, or its pixels' luminance, into bins for display. The logarithmic
 * histogram first counts each sample value, so that the logarithm is taken once per value and not
 * once per sample, then moves and smooths the bins.
 */
#include "raw/core/pipeline/histograms.h"

#include "raw/stages/pixels.h"

#include <cmath>
#include <vector>

namespace raw {
namespace {

using Bins = std::array<uint64_t, kIspHistogramSize>;

constexpr int32_t kLastBin = kIspHistogramSize - 1;
constexpr double kBinsPerStop = 12;
constexpr int32_t kSamplesPerBin = kSampleCount / kIspHistogramSize;
constexpr int32_t kSmoothingReach = 2;

// A gain of 2 moves the bins up by 12, a gain of 0.5 down by 12, and 1 leaves them in place.
int32_t ExposureShift(float gain) {
    const int32_t bins = Truncated(kBinsPerStop * std::abs(std::log2(gain)) + 0.5, 0, kLastBin);
    return gain > 1 ? bins : -bins;
}

// Weights of 1, 2, 2, 2, 1 over 8, read from a copy so that smoothed bins don't feed their
// neighbours. `end` must stay two below the size.
void Smooth(Bins& bins, int32_t end) {
    const Bins before = bins;
    for (int32_t i = kSmoothingReach; i < end; ++i)
        bins[i] = (before[i - 2] + 2 * (before[i - 1] + before[i] + before[i + 1]) + before[i + 2]) / 8;
}

} // namespace

void BuildLogHistogram(const RecordValues& record, uint32_t* histogram, PixelBlock image) {
    if (!histogram)
        return;
    std::vector<uint32_t> counts(kSampleCount);
    for (size_t i = 0; i < image.Count() * kSamplesPerPixel; ++i)
        ++counts[ClampSample(image.samples[i])];

    Bins bins{};
    const int32_t shift = ExposureShift(record.exposureGain);
    for (int32_t sample = 0; sample < kSampleCount; ++sample) {
        // The 1 avoids the logarithm of 0: sample 0 falls in bin 0, and the largest sample is held
        // to the last bin.
        const int32_t bin =
            Truncated(std::log(sample + 1) * kIspHistogramSize / std::log(kSampleCount) + 0.5, 0, kLastBin);
        bins[std::clamp(bin + shift, 0, kLastBin)] += counts[sample];
    }
    // The dark half is a comb, since few samples fall there.
    Smooth(bins, kIspHistogramSize - kSmoothingReach);
    Smooth(bins, kIspHistogramSize / 2);
    std::ranges::copy(bins, histogram);
}

void BuildLumaHistogram(uint32_t* histogram, PixelBlock image) {
    if (!histogram)
        return;
    std::fill_n(histogram, kIspHistogramSize, 0);
    for (size_t i = 0; i < image.Count(); ++i)
        ++histogram[std::min(PixelLuminance(image.samples + i * kSamplesPerPixel) / kSamplesPerBin,
                             kLastBin)];
}

} // namespace raw
