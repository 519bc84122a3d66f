/*
 * Bends each channel by the master amount and then by its own, through tables that are built for
 * each call with a nonzero amount.
 */
#include "raw/core/tone/tone_curve.h"

#include "raw/core/parameters/setting.h"
#include "raw/core/tone/channel_maps.h"

namespace raw {
namespace {

// A parabola that still rises at the largest amounts.
int32_t Bent(int32_t sample, int32_t amount) {
    // The product needs 64 bits: 8192 * 8191 * 100 is about 6.7 billion. Amount 100 lifts 8192 by
    // 4095 to 12287.
    const int64_t lift = int64_t{sample} * (kMaxSample - sample) * kSignedPercent.Limit(amount);
    return sample + static_cast<int32_t>(lift / (kMaxSample * kSignedPercent.high));
}

} // namespace

std::vector<uint16_t> BuildToneCurveTables(const ToneCurveAmounts& amounts) {
    std::vector<uint16_t> tables(kSamplesPerPixel * kSampleCount);
    for (int c = 0; c < kSamplesPerPixel; ++c)
        for (int32_t sample = 0; sample < kSampleCount; ++sample)
            tables[c * kSampleCount + sample] =
                ClampSample(Bent(Bent(sample, amounts[kIspMaster]), amounts[kIspBlue - c]));
    return tables;
}

void ToneCurveStage(PixelBlock image, const ToneCurveAmounts& amounts) {
    if (amounts == ToneCurveAmounts{})
        return;
    const std::vector<uint16_t> tables = BuildToneCurveTables(amounts);
    ApplyChannelMaps({&tables[0], &tables[kSampleCount], &tables[2 * kSampleCount]}, image);
}

} // namespace raw
