/*
 * Computes lookup tables that carry an exposure gain, joining a straight part to a parabola so
 * that highlights bend towards white. BuildContextToneTables splits the file's exposure: a gain of
 * 1 or more works through the clip ramp, a smaller one through the compression curve.
 */
#include "raw/core/context/tone_tables.h"

#include "raw/core/color/sdk_tables.h"
#include "raw/core/context/pixel_walk.h"
#include "raw/gpu/tables.h"

#include <cmath>

namespace raw {
namespace {

constexpr double kBlackPoint = 0.005;
constexpr double kLargestBlackShare = 0.99;

// Above a gain of about 198, white would come down to the black point of 0.005; holding black at
// 99 percent of white keeps the divisor positive.
void FillClipRamp(Buffer<uint16_t>& ramp, double gain) {
    const double white = 1 / std::max(gain, 1.0);
    const double black = std::min(white * kLargestBlackShare, kBlackPoint);
    const int32_t first = RoundedSample(black * kMaxSample);
    for (int32_t i = first; i < kSampleCount; ++i)
        ramp[i] = RoundedSample((i - first) / (white - black));
}

} // namespace

// The coefficients make value and slope meet the line at x = 1/4. Gain 0.5 gives a = 8/9 and b = c
// = 1/18, so the parabola starts at 0.125, which is 0.5 / 4, and ends at 1.
void FillCompression(uint16_t* curve, double gain) {
    const double a = (1 - gain) * 16 / 9;
    const double b = gain - a / 2;
    const double c = 1 - a - b;
    for (int32_t i = 0; i < kSampleCount; ++i) {
        const double x = static_cast<double>(i) / kMaxSample;
        curve[i] = RoundedSample(i < kSampleCount / 4 ? i * gain : (a * x * x + b * x + c) * kMaxSample);
    }
}

void FillRollOff(uint16_t* curve, double gain) {
    constexpr double kLargestGain = 2;
    // The table covers twice the sample range, so a larger gain would put white beyond its end.
    gain = std::min(gain, kLargestGain);
    const double p = (1 - gain) / 9, q = (17 * gain - 8) / 9, r = 1 - q - p;
    const double white = gain * kMaxSample + 0.5;
    const auto knee = static_cast<int32_t>(white / 4);
    for (int32_t i = 0; i < kBoostedCount; ++i) {
        const double x = std::min(i / white, 1.0);
        curve[i] = i < knee ? ClampSample(i) : RoundedSample((r * x * x + q * x + p) * kMaxSample);
    }
}

void BuildContextToneTables(RawContext& context) {
    Buffer<uint16_t> tone, exposure, ramp;
    EnsureSdkStarted();
    if (!tone.Allocate(kSampleCount) || !exposure.Allocate(kSampleCount) || !ramp.Allocate(kSampleCount))
        throw std::bad_alloc();

    const double gain = std::pow(2.0, context.contextExposure);
    if (gain < 1)
        FillCompression(exposure.data(), gain);
    for (int32_t i = 0; i < kSampleCount; ++i)
        tone[i] = Sdk().defaultToneCurve[gain < 1 ? exposure[i] : i];
    FillClipRamp(ramp, gain);

    // The members are replaced after the allocations and fills, so running out of memory above
    // leaves them as they were.
    context.contextToneCurve = std::move(tone);
    context.contextExposureCurve = std::move(exposure);
    context.clipRampTable = std::move(ramp);
    GpuUploadContextTable(context);
}

} // namespace raw
