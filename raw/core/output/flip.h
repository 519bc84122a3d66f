// Private to raw/. Mirrors pictures of three samples a pixel, of any depth, in place.
#pragma once

#include "raw/core/context/pixel_walk.h"

namespace raw {

template <typename Sample>
void MirrorRow(Sample* row, int32_t width) {
    for (size_t x = 0; x < size_t(width) / 2; ++x) {
        Sample* left = row + x * kSamplesPerPixel;
        std::swap_ranges(left, left + kSamplesPerPixel, row + (width - 1 - x) * kSamplesPerPixel);
    }
}

// The mode is an IspFlip.
template <typename Sample>
void FlipRows(Sample* samples, Size size, size_t rowSamples, int32_t mode) {
    const auto row = [&](int32_t y) { return samples + y * rowSamples; };
    if (mode == kIspFlipMirror)
        ForEachRow(size.height, [&](int32_t y) { MirrorRow(row(y), size.width); });
    else if (mode == kIspFlipUpsideDown)
        ForEachRow(size.height / 2,
                   [&](int32_t y) { std::swap_ranges(row(y), row(y + 1), row(size.height - 1 - y)); });
}

} // namespace raw
