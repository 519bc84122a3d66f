// Private. What the effects of this folder share.
#pragma once

#include "ops/frame/operation.h"
#include "ops/frame/random.h"

namespace ops {

constexpr uint32_t kPaintFormats = kGrey8 | kColor24;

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

enum class Mirror { kAboutEdgePixel, kBeyondEdgePixel };

// The truncated means over squares that start side / 2 before their pixels. The layer's edges are mirrored.
OwnedLayer MirroredBoxMeans(HANDLE layer, int32_t side, Mirror mirror, const Progress& progress);

} // namespace ops
