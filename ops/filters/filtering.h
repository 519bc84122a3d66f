// Private. What the blurs and the sharpening filters have in common.
#pragma once

#include "ops/frame/operation.h"

namespace ops {

constexpr uint32_t kFilterFormats = kGrey8 | kColor24 | kColor48;

// The mask is filtered with the pixels, but not under a coverage lock and not that of a 48-bit layer.
inline Masking FilterMasking(ZelLayer* layer) {
    return DepthOf(layer) == kPixel48 ? Masking::kCopy : MaskingByLock(layer);
}

} // namespace ops
