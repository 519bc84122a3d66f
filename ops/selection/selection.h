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
EXPORTED_C ZelLayer* zopSelectOperation(ZelLayer* current, ZelLayer* other, int32_t combination);

// A copy, cut down to what is selected.
EXPORTED_C ZelLayer* zopSelectBounding(ZelLayer* selection);

// ---- Reshaping a selection. Sizes are in pixels, and limited to their ranges.

// By 1 to 100 in every direction, also diagonally; partial values add up. Stores a code only on failure.
EXPORTED_C ZelLayer* zopSelectExpand(ZelLayer* selection, const int32_t* growth, FilterProgress* progress,
                                     int32_t* error);

// A band, 1 to 200 wide, that straddles the outline. Leaves the progress record at its second half.
EXPORTED_C ZelLayer* zopSelectBorder(ZelLayer* selection, const int32_t* width, FilterProgress* progress,
                                     int32_t* error);

// Selects what has more selected than not within a radius of 1 to 100.
EXPORTED_C ZelLayer* zopSelectSmooth(ZelLayer* selection, const int32_t* radius, FilterProgress* progress,
                                     int32_t* error);

// Has no work: it reads nothing and answers null.
EXPORTED_C ZelLayer* zopRemoveHoles(ZelLayer* selection, FilterProgress* progress, int32_t* error);

// ---- Painting along a selection, and soft edges. Grey and 24 bits.

enum StrokePosition : int32_t { kStrokeCentred = 0, kStrokeInside = 1, kStrokeOutside = 2 };

struct StrokeParams {
    int32_t width;    // limited to 1..120 pixels
    int32_t position; // limited to the StrokePositions
    COLORREF color;
    int32_t opacity; // 1 to 99 percent; any other is 100
    ZelLayer* selection;
};

// The layer does not grow. The stroke adds to its mask, unless its coverage is locked.
EXPORTED_C ZelLayer* zopSelectStroke(ZelLayer* layer, const StrokeParams* params, FilterProgress* progress,
                                     int32_t* error);

// A Gaussian blur whose deviation is the radius, at least 1, with black all around the layer. The mask is
// blurred too, unless the coverage is locked. No layer gives kFilterFormat, no radius kFilterFailed.
EXPORTED_C ZelLayer* zopFeather(ZelLayer* layer, const int32_t* radius, FilterProgress* progress,
                                int32_t* error);

// The same pixels with a mask that fades, over so many pixels, towards the layer's border and the edges of
// its old mask. Does not store kFilterFailed.
EXPORTED_C ZelLayer* zopSoftEdge(ZelLayer* layer, const int32_t* width, FilterProgress* progress,
                                 int32_t* error);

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
EXPORTED_C ZelLayer* zopCreateShadow(ZelLayer* layer, const CreateShadowParams* params,
                                     FilterProgress* progress, int32_t* error);

// The layer merged over its shadow.
EXPORTED_C ZelLayer* zopAddShadow(ZelLayer* layer, const AddShadowParams* params, FilterProgress* progress,
                                  int32_t* error);
