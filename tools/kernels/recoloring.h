// Private: kernels that give each pixel a colour that depends on its own alone. They fill the destination
// from a source of other pixels; an image of one byte a pixel is copied.
#pragma once

#include "platform/parallel.h"
#include "tools/kernels/kernel_image.h"
#include "tools/kernels/kernel_operations.h"

#include <algorithm>

namespace tools {

// The parameters are within their ranges. Above level 0 the smallest step of a channel is a larger one.
void ChannelMapKernel(const KernelImage& source, const KernelImage& destination,
                      const ChannelMapParams& params, int32_t level);
void ShiftNearColor(const KernelImage& source, const KernelImage& destination,
                    const ColorSimilarityParams& params);
void KeepNearColor(const KernelImage& source, const KernelImage& destination,
                   const ColorSimilarityLumaParams& params);

struct KernelPixel {
    uint8_t blue, green, red;
};

// `recolor` makes a KernelPixel of another, on any core.
template <class Recolor>
void RecolorPixels(const KernelImage& source, const KernelImage& destination, const Recolor& recolor) {
    ParallelFor(destination.height, [&](int y) {
        const uint8_t* from = source.Row(y);
        uint8_t* to = destination.Row(y);
        if (destination.kind != KernelKind::kColor) {
            std::copy_n(from, destination.width, to);
            return;
        }
        for (const uint8_t* end = from + destination.RowSize(); from < end; from += 3, to += 3) {
            const KernelPixel pixel = recolor(KernelPixel{from[0], from[1], from[2]});
            to[0] = pixel.blue, to[1] = pixel.green, to[2] = pixel.red;
        }
    });
}

} // namespace tools
