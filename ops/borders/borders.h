// Frames along the border of a layer, lit from the upper left. Grey and 24 bits; a value out of its range is
// refused. Part of ops/ops.h.
#pragma once

#include "ops/frame/frame.h"

struct ClearFrameParams {
    int32_t width;     // of the outer band, at least 1; narrower where the layer is too small
    int32_t bevel;     // 1 to 15
    int32_t intensity; // at most 100 percent; below 0 light and shade change places
};

// A rounded frame as of glass: it only brightens and darkens.
EXPORTED_C ZelLayer* zopClearFrame(ZelLayer* layer, const ClearFrameParams* params, FilterProgress* progress,
                                   int32_t* error);

// Both are 1 to 100, and divide the sum of the layer's width and height.
struct InnerFrameParams {
    int32_t bandDivisor;
    int32_t insetDivisor;
};

// A raised band, inset from the border. The whole layer is softened along its rows. Leaves the progress
// record at its second half.
EXPORTED_C ZelLayer* zopInnerFrame(ZelLayer* layer, const InnerFrameParams* params, FilterProgress* progress,
                                   int32_t* error);

enum SolidFrameMode : uint8_t { kSolidFrameFading = 0, kSolidFrameFlat = 1 };

struct SolidFrameParams {
    int32_t horizontalWidth;  // of the left and right bands, at least 1
    int32_t verticalWidth;    // of the top and bottom bands, at least 1
    uint8_t opacity;          // 1 to 100 percent
    uint8_t mode;             // any but a SolidFrameMode gives kFilterFormat
    uint8_t red, green, blue; // grey layers get a dark grey instead
};

// A coloured frame with mitred corners.
EXPORTED_C ZelLayer* zopSolidFrame(ZelLayer* layer, const SolidFrameParams* params, FilterProgress* progress,
                                   int32_t* error);
