// The parameters of the tools that work with a small picture of the host's. Each is b of kToolSetParams, with
// the control as a; the pixels are copied. Part of tools/tools.h.
#pragma once

#include "viewpane/viewpane.h"

// kClassCropTool: a box is dragged out, and of the current layer only the stamp's shape in that box remains.
// It puts a floating layer down and drops the selection, also with a mere click. When nothing would remain,
// the layer stays and the host hears kNotifyRectDone.
struct CropToolParams {
    int32_t isCentred; // the drag starts in the middle of the box
    int32_t keepsStampRatio;
    int32_t transparency;         // 0 to 255
    const LayerBitsRecord* stamp; // 8 bits: 255 inside the shape, 0 outside
};

// kClassStampFillTool: the same, but the shape is painted over the layer.
struct StampFillParams {
    CropToolParams shape;
    COLORREF color;
};

enum class PatternTiling : int32_t { kPlain = 0, kBrick = 1, kMirrored = 2 };

// kClassPatternFillTool: a click anywhere covers the current layer or its floating layer, as far as it is
// selected, with copies that start at its corner.
struct PatternParams {
    PatternTiling tiling;
    int32_t strength;               // percent
    int32_t screensLuminance;       // only lightens by the pattern's grey
    const LayerBitsRecord* pattern; // 24 bits
};
