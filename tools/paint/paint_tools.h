// The paint bucket and the line. Each record is b of kToolSetParams, whose a is the image control. Both paint
// on the current layer, or on its floating layer, and only within the selection. The layer grows to cover the
// picture unless its coverage is locked, and text becomes pixels. Part of tools/tools.h.
#pragma once

#include "platform/types.h"

// For kClassFillTool.
struct FillToolParams {
    uint8_t transparency = 0; // percent
    uint8_t tolerance = 0;    // levels
    COLORREF color = 0;
};

enum class LineDirection : int32_t { kFree = 0, kHorizontal = 1, kVertical = 2 };

// For kClassLineTool.
struct LineParams {
    LineDirection direction = LineDirection::kFree;
    int32_t width = 0;    // pixels of the layer
    int32_t isJagged = 0; // without antialiasing
    uint8_t red = 0, green = 0, blue = 0;
    uint8_t opacity = 0;    // percent
    int32_t shiftSnaps = 0; // to multiples of 45 degrees
};
