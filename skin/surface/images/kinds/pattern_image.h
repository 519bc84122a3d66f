// Private: a colour pattern that repeats in both directions, or, as alpha, a rectangle of one value within
// another.
#pragma once

#include "skin/surface/images/kinds/pixel_buffer.h"
#include "skin/surface/images/skin_image.h"

struct PatternImage : ZelClass<PatternImage, kClassPatternImage, kClassImage> {
    OwnObject pixels; // colour only
    int32_t stride = 0;
    size_t bytes = 0;
    SIZE rectangle = {}; // alpha only
    uint32_t inside = 255;
    uint32_t outside = 0;

    Word Handle(const Call& call);

private:
    bool LockPattern(const PixelAccess& access);
    bool IsInside(POINT point) const { return Contains({0, 0, rectangle.cx, rectangle.cy}, point); }
};
