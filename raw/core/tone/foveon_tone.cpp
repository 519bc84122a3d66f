/*
 * Applies a fill light gain per pixel and then the tone curve, in one pass and in place.
 */
#include "raw/core/tone/foveon_tone.h"

#include "raw/stages/fill_light.h"

namespace raw {

void ApplyFillLightAndToneCurve(Pixels image, const int16_t* gainPlane, const int16_t* table,
                                const uint16_t* curve) {
    // Doubling the gain multiplies a sample by 8. Even 16-bit extremes, 2^16 * 2^45, fit in 64
    // bits.
    constexpr int64_t kUnitCubed = int64_t{kUnitGain} * kUnitGain * kUnitGain;
    const bool fills = gainPlane && table;
    RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
        const int64_t gain = fills ? table[gainPlane[size_t(y) * image.width + x]] : kUnitGain;
        uint16_t* pixel = image.At(x, y);
        for (int32_t c = 0; c < kSamplesPerPixel; ++c)
            pixel[c] = curve[ClampSample(pixel[c] * gain * gain * gain / kUnitCubed)];
    });
}

} // namespace raw
