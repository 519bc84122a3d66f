// Blurs, sharpening, noise and distortions. Values out of range are limited unless noted. Part of ops/ops.h.
#pragma once

#include "ops/frame/frame.h"

// ---- Box filters, for grey, 24 and 48 bits. They filter the mask too, but not under a coverage lock and not
// that of a 48-bit layer.

struct BlurParams {
    int32_t centreWeight; // 0, 2, 3 or 7; others are refused
    int32_t size;         // 1 to 100; others are refused
};

struct SharpenParams {
    int32_t amount;    // 1 to 500 percent
    int32_t size;      // 2 to 32 pixels
    int32_t threshold; // 0 to 255
};

// The mean of a square of 2 to 1000 pixels a side.
EXPORTED_C HANDLE zopAverage(HANDLE layer, const int32_t* size, FilterProgress* progress, int32_t* error);
EXPORTED_C HANDLE zopBlur(HANDLE layer, const BlurParams* params, FilterProgress* progress, int32_t* error);

// An unsharp mask. Stores only kFilterArgument and kFilterFormat.
EXPORTED_C HANDLE zopSharpen(HANDLE layer, const SharpenParams* params, FilterProgress* progress,
                             int32_t* error);
