// Blurs, sharpening and noise. Values out of range are limited unless noted. Part of ops/ops.h.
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
EXPORTED_C ZelLayer* zopAverage(ZelLayer* layer, const int32_t* size, FilterProgress* progress,
                                int32_t* error);
EXPORTED_C ZelLayer* zopBlur(ZelLayer* layer, const BlurParams* params, FilterProgress* progress,
                             int32_t* error);

// An unsharp mask. Stores only kFilterArgument and kFilterFormat.
EXPORTED_C ZelLayer* zopSharpen(ZelLayer* layer, const SharpenParams* params, FilterProgress* progress,
                                int32_t* error);

// ---- More for these three formats, with the same treatment of the mask

// A bell over 2 to 32 pixels.
EXPORTED_C ZelLayer* zopGaussianBlur(ZelLayer* layer, const int32_t* size, FilterProgress* progress,
                                     int32_t* error);
// Averages 3 x 3 pixels where there is no edge.
EXPORTED_C ZelLayer* zopDespeckle(ZelLayer* layer, FilterProgress* progress, int32_t* error);
// Direction 0 sharpens along rows, any other along columns.
EXPORTED_C ZelLayer* zopDirSharpen(ZelLayer* layer, const int32_t* direction, FilterProgress* progress,
                                   int32_t* error);

// ---- For grey and 24 bits

struct GaussianBlur2Params {
    int32_t unused[2];
    double radius; // the bell covers 3 (radius - 1) pixels, 2 to 128
};

struct CustomFilterParams {
    int32_t divisor;    // 1 to 999
    int32_t offset;     // 0 to 999
    int32_t kernel[25]; // five rows, from the top
};

struct MotionParams {
    int32_t length;    // 2 to 32 pixels; others are refused
    int32_t direction; // 1 to 8: down right, down, down left, right, left, up right, up, up left
};

// A narrower bell than zopGaussianBlur's. It filters the mask too, but not under a coverage lock.
EXPORTED_C ZelLayer* zopGaussianBlur2(ZelLayer* layer, const GaussianBlur2Params* params,
                                      FilterProgress* progress, int32_t* error);
// Radius 2 to 32.
EXPORTED_C ZelLayer* zopMedian(ZelLayer* layer, const int32_t* radius, FilterProgress* progress,
                               int32_t* error);
EXPORTED_C ZelLayer* zopCustomFilters(ZelLayer* layer, const CustomFilterParams* params,
                                      FilterProgress* progress, int32_t* error);
EXPORTED_C ZelLayer* zopMotion(ZelLayer* layer, const MotionParams* params, FilterProgress* progress,
                               int32_t* error);
// Makes each pixel lighter or darker by chance; amount 1 to 100.
EXPORTED_C ZelLayer* zopFilmGrain(ZelLayer* layer, const int32_t* amount, FilterProgress* progress,
                                  int32_t* error);
// Gives 1 to 100 percent of the pixels random colours; other amounts are refused.
EXPORTED_C ZelLayer* zopAddNoise(ZelLayer* layer, const int32_t* amount, FilterProgress* progress,
                                 int32_t* error);
// Measures the noise by itself. It neither reports nor hears a cancel.
EXPORTED_C ZelLayer* zopNoiseReduction(ZelLayer* layer, FilterProgress* progress, int32_t* error);

// ---- For colour only

struct ScratchRemovalParams {
    int32_t threshold; // 0 to 128
    int32_t radius;    // 1 to 100
};

struct SmartBlurParams {
    int32_t threshold; // 1 to 1000: how strong an edge must be to stay
    int32_t radius;    // 1 to 1000
};

// 24 bits. Pixels that stray too far from the middle value of their neighbourhood take that value.
EXPORTED_C ZelLayer* zopScratchRemoval(ZelLayer* layer, const ScratchRemovalParams* params,
                                       FilterProgress* progress, int32_t* error);
// 24 and 48 bits. Evens out brightness between edges.
EXPORTED_C ZelLayer* zopSmartBlur(ZelLayer* layer, const SmartBlurParams* params, FilterProgress* progress,
                                  int32_t* error);
