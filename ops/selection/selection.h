// Selections, soft edges and shadows. Part of ops/ops.h.
//
// A selection is a layer of 8 bits that says how far each pixel is selected, from 0 to 255. Its rectangle
// places it in the picture; outside it nothing is selected.
#pragma once

#include "ops/frame/frame.h"

// ---- Combining selections. Null means that nothing is selected, or that the call has failed.

enum MaskCombination : int32_t {
    kMasksReplace = 0,   // answers `other` itself
    kMasksAdd = 1,       // over both rectangles; without `current`, `other` itself
    kMasksSubtract = 2,  // cut down to what is left, unless the rectangles do not meet
    kMasksIntersect = 3, // over what the rectangles share
};

// Both stay the caller's.
EXPORTED_C HANDLE zopSelectOperation(HANDLE current, HANDLE other, int32_t combination);

// A copy, cut down to what is selected.
EXPORTED_C HANDLE zopSelectBounding(HANDLE selection);

// ---- Shadows. Both store a code only on failure.

struct AddShadowParams {
    uint8_t red, green, blue;
    int32_t xOffset, yOffset; // to the right and down
    int32_t blur;             // pixels
    int32_t opacity;          // percent
};

struct CreateShadowParams {
    uint8_t red, green;
    int32_t blue; // only the low byte counts
    int32_t xOffset, yOffset;
    int32_t blur;
    int32_t opacity;
};

// The shadow alone, placed where it falls.
EXPORTED_C HANDLE zopCreateShadow(HANDLE layer, const CreateShadowParams* params, FilterProgress* progress,
                                  int32_t* error);

// The layer merged over its shadow.
EXPORTED_C HANDLE zopAddShadow(HANDLE layer, const AddShadowParams* params, FilterProgress* progress,
                               int32_t* error);
