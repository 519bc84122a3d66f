// Private: an image of one value, as large as whoever shows it wants.
#pragma once

#include "skin/surface/images/skin_image.h"

struct SolidImage : ZelClass<SolidImage, kClassSolidImage, kClassImage> {
    uint32_t value = 0;

    Word Handle(const Call& call);
};
