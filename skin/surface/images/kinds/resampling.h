// Private: images in another size, with weights of 1/255 between the two nearest pixels each way.
#pragma once

#include "platform/types.h"

struct PixelRows {
    uint8_t* pixels;
    ptrdiff_t stride;
    SIZE size;
};

// Sizes are above 0. Colour has 3 bytes a pixel, else there is 1.
void Resample(const PixelRows& source, const PixelRows& target, bool isColor);
