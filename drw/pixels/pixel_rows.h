// Private: the loops over runs of pixels, made once for every pixel format.
#pragma once

#include "drw/pixels/coverage_run.h"
#include "drw/pixels/pixel_formats.h"

#include <span>

struct PixelRowOperations {
    int32_t bytesPerPixel;
    void (*write)(uint8_t* pixels, int32_t count, uint32_t color);
    void (*blend)(uint8_t* pixels, int32_t count, uint32_t color, int32_t weight);
    // Every pixel with its own weight; 0 leaves it alone. colorStep is 1, or 0 for one colour throughout.
    void (*blendEach)(uint8_t* pixels, int32_t count, const uint32_t* colors, int32_t colorStep,
                      const uint8_t* weights);
    // A row of a shape in one colour without a mask. The alpha byte counts.
    void (*paintSolid)(uint8_t* row, std::span<const CoverageRun> runs, uint32_t color);
};

// Null for a format that can't be drawn on.
const PixelRowOperations* OperationsOf(int32_t format);
