#include "raw/core/tone/foveon_tone.h"

#include "raw/core/context/effective_values.h"
#include "raw/stages/fill_light.h"

#include <cmath>

namespace raw {

void ApplyFillLightAndToneCurve(const RawContext& context, const RecordValues& record, Pixels image,
                                const int16_t* gainPlane, const int16_t* table) {
    constexpr int64_t kUnitCubed = int64_t{kUnitGain} * kUnitGain * kUnitGain;
    const bool fills = gainPlane && table && std::abs(GetEffectiveFillLight(record)) > kNegligible;
    const uint16_t* curve =
        (context.styleToneMode > 0 ? context.styleToneTable : context.contextToneCurve).data();
    RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
        const int64_t gain = fills ? table[gainPlane[size_t(y) * image.width + x]] : kUnitGain;
        uint16_t* pixel = image.At(x, y);
        for (int32_t c = 0; c < kSamplesPerPixel; ++c)
            pixel[c] = curve[ClampSample(pixel[c] * gain * gain * gain / kUnitCubed)];
    });
}

} // namespace raw
