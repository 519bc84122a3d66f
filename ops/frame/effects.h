// Private. What the effects of drawing/ and painting/ share.
#pragma once

#include "ops/frame/operation.h"
#include "ops/frame/random.h"

namespace ops {

constexpr uint32_t kEffectFormats = kGrey8 | kColor24;

// Calls work.operator()<1 or 3>(), by the samples of a pixel.
template <class Work>
void WithSamples(const Pixels& pixels, Work work) {
    if (pixels.pixelSize == 1)
        work.template operator()<1>();
    else
        work.template operator()<kChannels>();
}

inline void CopyPixel(const uint8_t* from, uint8_t* to, int32_t samples) {
    for (int32_t i = 0; i < samples; ++i)
        to[i] = from[i];
}

// The pixel goes half the way to the colour.
inline void Soften(const uint8_t* color, uint8_t* pixel, int32_t samples) {
    for (int32_t i = 0; i < samples; ++i)
        pixel[i] = static_cast<uint8_t>((color[i] + pixel[i]) >> 1);
}

inline int32_t SumOfSamples(const uint8_t* pixel, int32_t samples) {
    return samples == 1 ? pixel[0] : pixel[kBlue] + pixel[kGreen] + pixel[kRed];
}

// A number drawn evenly from `spread` around the value, limited to a byte.
inline uint8_t Jittered(int32_t value, int32_t spread) {
    return Clamped(
        static_cast<int32_t>(NextRandom() * double{1.0f / kRandomMax} * spread + value - spread / 2));
}

// Each sample of the target becomes the darker or lighter of itself and the one at its place in the other,
// which covers the target.
enum class Keep { kDarker, kLighter };
void KeepExtremes(const Pixels& target, const Pixels& other, Keep keep);

// The means of the channels, truncated; 0 without pixels.
void StoreMean(const Pixels& pixels, uint8_t* mean);

} // namespace ops
