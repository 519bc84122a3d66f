/*
 * Derives exposure, shadows, brightness and contrast from how luminance is spread over the
 * preview. A measurement stores its results in the record beside the active values, and a separate
 * step copies them over. Stored results outlast the measurement, so a switch turned on later takes
 * them up without a new histogram.
 */
#include "raw/stages/auto_tone.h"

#include "raw/core/context/buffer.h"

#include <cmath>
#include <numeric>
#include <vector>

namespace raw {
namespace {

constexpr double kMiddleGray = 0.18;
constexpr double kRenderedMiddleGray = 0.39; // what the default tone curve makes of it
constexpr double kUnclippedShare = 0.99, kBlackShare = 0.001, kTailShare = 0.1;
constexpr double kLargestGain = 16;
constexpr double kLargestBlack = 0.02, kLargestBrightness = 0.5, kLeastContrast = 0.9,
                 kLargestContrast = 1.25;
constexpr double kExponentPerBrightness = 1.4;
constexpr double kViewingGamma = 2.2;
constexpr double kWantedSpread = 0.6; // between the two tails, as the eye sees it

class PreviewHistogram {
public:
    explicit PreviewHistogram(PixelBlock preview) : atOrBelow_(kSampleCount) {
        for (size_t i = 0; i < preview.Count(); ++i)
            ++atOrBelow_[ClampSample(PixelLuminance(preview.samples + i * kSamplesPerPixel))];
        // Running totals never fall, so Level can search them by halving.
        std::partial_sum(atOrBelow_.begin(), atOrBelow_.end(), atOrBelow_.begin());
    }

    // The luminance that this share of the pixels does not exceed; strictly between 0 and 1.
    double Level(double share) const {
        // The last total counts all pixels, so a share up to 1 is always reached. The added half
        // bin keeps levels off 0 and 1, even for an empty preview; the callers' divisions and
        // logarithms need that.
        const auto found = std::lower_bound(atOrBelow_.begin(), atOrBelow_.end(), share * atOrBelow_.back());
        return (found - atOrBelow_.begin() + 0.5) / kSampleCount;
    }

private:
    std::vector<uint32_t> atOrBelow_;
};

void MeasureExposure(const PreviewHistogram& histogram, RecordValues& record) {
    // A median of 0.09 asks for a gain of 2, but if the 99% level is 0.8, the second term holds it
    // to 1.25.
    const double gain = std::min(kMiddleGray / histogram.Level(0.5), 1 / histogram.Level(kUnclippedShare));
    record.autoExposureGain = static_cast<float>(std::clamp(gain, 1 / kLargestGain, kLargestGain));
}

void MeasureTone(const PreviewHistogram& histogram, RecordValues& record) {
    const double median = histogram.Level(0.5);
    record.autoShadowsValue =
        static_cast<float>(std::min({histogram.Level(kBlackShare), median / 4, kLargestBlack}));

    // The preview has been through the tone curve, if the picture has one. Brightness is a power of the
    // distance from white.
    const double exponent =
        std::log(1 - std::clamp(median, kMiddleGray, kRenderedMiddleGray)) / std::log(1 - median);
    // Medians from 0.18 to 0.39 give exponent 1 and no change. A median of 0.15 gives about 1.22,
    // so brightness 0.16; a median of 0.5 gives about 0.71, so -0.29.
    const double brightness = (exponent >= 1 ? exponent - 1 : 1 - 1 / exponent) / kExponentPerBrightness;
    record.autoBrightnessValue =
        static_cast<float>(std::clamp(brightness, -kLargestBrightness, kLargestBrightness));

    const auto seen = [&](double share) { return std::pow(histogram.Level(share), 1 / kViewingGamma); };
    // Both tails can fall in one bin, and the floor keeps the division finite. A spread of 0.5
    // gives contrast 1.2; 0.3 would give 2 and is cut to 1.25.
    const double spread = std::max(seen(1 - kTailShare) - seen(kTailShare), kNegligible);
    record.autoContrastValue =
        static_cast<float>(std::clamp(kWantedSpread / spread, kLeastContrast, kLargestContrast));
}

void MeasureIfDirty(PixelBlock preview, RecordValues& record, DirtyFlag flag,
                    void (*measure)(const PreviewHistogram&, RecordValues&)) {
    if (record.IsDirty(flag)) {
        measure(PreviewHistogram(preview), record);
        record.Clear(flag);
    }
}

// Flags are raised only if the active value changes, so repeated calls leave the tables valid.
void Adopt(RecordValues& record, bool automatic, float found, float& active, uint32_t stale) {
    if (automatic && std::exchange(active, found) != found)
        record.Raise(stale | kGroupsDirty);
}

} // namespace

void ComputeAutoExposure(PixelBlock preview, RecordValues& record) {
    MeasureIfDirty(preview, record, kAutoExposureDirty, MeasureExposure);
    Adopt(record, record.autoExposure, record.autoExposureGain, record.exposureGain, kExposureDirty);
}

void ComputeAutoTone(PixelBlock preview, RecordValues& record) {
    MeasureIfDirty(preview, record, kAutoToneDirty, MeasureTone);
    Adopt(record, record.autoShadows, record.autoShadowsValue, record.shadows, kToneDirty | kCurveDirty);
    Adopt(record, record.autoBrightness, record.autoBrightnessValue, record.brightness,
          kToneDirty | kCurveDirty);
    Adopt(record, record.autoContrast, record.autoContrastValue, record.contrast,
          kContrastDirty | kCurveDirty | kLevelsDirty);
}

} // namespace raw
