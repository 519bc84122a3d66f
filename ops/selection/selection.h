// Selections, shadows and frames. Part of ops/ops.h.
#pragma once

#include "ops/frame/frame.h"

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
