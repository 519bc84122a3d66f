// Private to raw/. The plainest pass: every sample through the table of its channel.
#pragma once

#include "raw/stages/kernels/tone.h"

namespace raw {

inline void ApplyChannelMaps(const ChannelMaps& maps, PixelBlock image) {
    ForEachRun(image.Count(), [&](size_t first, size_t end) {
        // A sample above white is too rare to be worth a comparison of its own.
        const auto [blue, green, red] = maps;
        uint16_t *pixel = image.samples + first * kSamplesPerPixel,
                 *last = image.samples + end * kSamplesPerPixel;
        for (; pixel < last; pixel += kSamplesPerPixel) {
            size_t b = pixel[0], g = pixel[1], r = pixel[2];
            if ((b | g | r) > kMaxSample) [[unlikely]] {
                b = ClampSample(b);
                g = ClampSample(g);
                r = ClampSample(r);
            }
            pixel[0] = blue[b];
            pixel[1] = green[g];
            pixel[2] = red[r];
        }
    });
}

inline void ApplyTable(const uint16_t* table, PixelBlock image) {
    ApplyChannelMaps({table, table, table}, image);
}

} // namespace raw
