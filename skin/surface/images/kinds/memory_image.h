// Private: plain memory as an image, its bottom row first. Points outside wrap around. Windows are painted
// through one of these.
#pragma once

#include "skin/surface/images/skin_image.h"

#include <memory>

struct MemoryImage : ZelClass<MemoryImage, kClassMemoryImage, kClassImage> {
    std::unique_ptr<uint8_t[]> pixels;
    int32_t stride = 0;

    Word Handle(const Call& call);
};
