// Private: an image that has pixels, and one value everywhere around them.
#pragma once

#include "skin/surface/images/kinds/pixel_buffer.h"
#include "skin/surface/images/skin_image.h"

struct PixelImage : ZelClass<PixelImage, kClassPixelImage, kClassImage> {
    OwnObject pixels;
    uint32_t fill = 0;
    // Settled by the size and the planes at the first lock.
    int32_t stride = 0;
    size_t bytes = 0;

    Word Handle(const Call& call);

private:
    bool Lock(const PixelAccess& access);
    bool SetContent(ptrdiff_t sourceStride, const void* source);
};

// A new image that can be drawn into.
ObjectRef NewPixelImage(SIZE size, bool isColor);
