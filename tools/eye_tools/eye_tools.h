// The tools that mend red eyes by hand, and b of their kToolSetParams. They change only pictures of 24 bits.
// The two brushes paint like those of tools/brushes/brushes.h. Part of tools/tools.h.
#pragma once

#include "outside/zelbase/zelbase.h"

using RedEyeToolCallback = int (*)(ZelObject tool, uint32_t code, intptr_t a, intptr_t b, intptr_t user);

// b the RECT that will be searched, in layer coordinates. An answer other than 0 makes the repair no step.
constexpr uint32_t kRedEyeNotifyStart = 3010;
constexpr uint32_t kRedEyeNotifyDone = 3011; // a as the answer to kToolApply

// kClassRedEyePointTool repairs the eye under a press. Its kToolApply, b RECT in layer coordinates, repairs
// one in that rectangle without a step or a redraw -> 1, 0 when it finds none, less for a rectangle of no
// use.
struct RedEyeToolParams {
    int32_t windowWidth = 0, windowHeight = 0; // to search in; with both up to 10 it follows the layer's size
    RedEyeToolCallback callback = nullptr;
    intptr_t user = 0;
};

// kClassRedEyeBrushTool takes the red out of reddish pixels, as far as its soft tip covers them.
struct RedEyeBrushParams {
    int32_t radius = 2;
};

// kClassRedEyeMaskBrushTool does so in full, and marks those pixels in a mask. It paints only after it has
// got parameters. Its kToolApply takes the same record, and takes the red out of the current layer wherever a
// visible layer of `marks` is marked, without a step or a redraw.
struct RedEyeMaskBrushParams {
    int32_t radius = 2;
    int32_t isAcknowledged = 0; // the tool writes 1
    ZelObject mask = nullptr;   // layer element, which gets a new layer of 8 bits with each stroke
    ZelObject marks = nullptr;  // picture element
};
