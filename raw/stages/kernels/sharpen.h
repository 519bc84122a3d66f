// Private to raw/. The three passes of the unsharp mask, on the processor and on the device alike.
#pragma once

#include "raw/stages/pixels.h"

#include <cstdlib>

namespace raw {

constexpr int32_t kBlurReach = 2; // of the usual blur
constexpr int32_t kLargestBlurReach = 10;
constexpr int32_t kBlurWeightBits = 12;

struct Sharpening {
    int64_t strength;  // in 256ths
    int64_t threshold; // finer detail is left alone
    // The blur, from its middle outwards; both sides together make 1 << kBlurWeightBits.
    std::array<int32_t, kLargestBlurReach + 1> weights = {1536, 1024, 256};
    int32_t reach = kBlurReach;

    bool HasRoom(int32_t place, int32_t count) const { return place >= reach && place < count - reach; }

    int32_t Blurred(const uint16_t* middle, ptrdiff_t step) const {
        int32_t sum = weights[0] * *middle;
        for (int32_t k = 1; k <= reach; ++k)
            sum += weights[k] * (middle[-k * step] + middle[k * step]);
        return sum >> kBlurWeightBits;
    }
};

// The usual blur, to the same bit.
inline int32_t Binomial(const uint16_t* middle, ptrdiff_t step) {
    return (middle[-2 * step] + 4 * middle[-step] + 6 * *middle + 4 * middle[step] + middle[2 * step]) >> 4;
}

inline void StoreLuminance(int32_t x, int32_t y, const Pixels& image, const Pixels& luminance) {
    *luminance.At(x, y) = static_cast<uint16_t>(PixelLuminance(image.At(x, y)));
}

inline void BlurLuminanceRow(int32_t x, int32_t y, const Pixels& luminance, const Pixels& rowBlur,
                             const Sharpening& sharpening) {
    if (sharpening.HasRoom(x, luminance.width))
        *rowBlur.At(x, y) = static_cast<uint16_t>(sharpening.Blurred(luminance.At(x, y), 1));
}

// Column and row are the destination's, which lies at x0, y0 in the source.
inline void SharpenPixel(int32_t column, int32_t row, const Pixels& source, const Pixels& luminance,
                         const Pixels& rowBlur, const Pixels& destination, int32_t x0, int32_t y0,
                         const Sharpening& sharpening) {
    const int32_t x = column + x0, y = row + y0;
    int32_t detail = 0;
    if (sharpening.HasRoom(x, source.width) && sharpening.HasRoom(y, source.height))
        detail = *luminance.At(x, y) - sharpening.Blurred(rowBlur.At(x, y), source.width);
    const int64_t change = std::abs(detail) > sharpening.threshold ? (detail * sharpening.strength) >> 8 : 0;
    for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
        destination.At(column, row)[channel] = ClampSample(source.At(x, y)[channel] + change);
}

} // namespace raw
