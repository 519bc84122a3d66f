// Private: means over windows, at the same cost for every size. Windows end at the image's edges. Source and
// destination are of one kind and size, and may be the same pixels.
#pragma once

#include "tools/kernels/kernel_image.h"

namespace tools {

// How far a window reaches from its pixel.
struct BoxExtents {
    int32_t left, top, right, bottom;
};

// Rounds down. Refuses a window that is one pixel wide or high.
bool BoxFilter(const KernelImage& source, const KernelImage& destination, BoxExtents extents);

// Three windows of this side, close to a Gaussian. Up to 1 it copies.
bool TripleBoxBlur(const KernelImage& source, const KernelImage& destination, int32_t size);

enum class BlendResult { kDone = 0, kNoMemory = 1, kBadImage = 2, kBlurFailed = 3, kMismatch = 4 };

// `work` becomes the image where the blurred mask is set, and the blurred image elsewhere or without a mask.
// Both are in colour, and different pixels.
BlendResult BlendWithMask(const KernelImage& image, const KernelImage& work, const KernelImage* mask,
                          int32_t size, int32_t maskSize);

} // namespace tools
