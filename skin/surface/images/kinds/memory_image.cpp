/*
 * Keeps a picture in memory that is allocated at the first lock, and hands out pointers into it
 * with a negative stride, so that callers still step downwards from row to row.
 */
#include "skin/surface/images/kinds/memory_image.h"

#include <new>

Word MemoryImage::Handle(const Call& call) {
    const SkinImage& image = *SkinImage::Of(self);
    switch (call.message) {
    case kImageLock: {
        const PixelAccess* access = call.B(kImageLock);
        if (!access)
            return 0;
        if (!pixels) {
            stride = RowBytes(image.size.cx, image.isColor);
            pixels.reset(new (std::nothrow) uint8_t[static_cast<size_t>(stride) * image.size.cy]());
        }
        if (!pixels)
            return 0;
        // The top row lies last in memory: with a height of 40, row 4 is found at 40 - 1 - 4 = 35.
        const POINT at = *access->point;
        *access->span = {pixels.get() + (image.size.cy - 1 - at.y) * static_cast<ptrdiff_t>(stride) +
                             at.x * (image.isColor ? 3 : 1),
                         -stride, 0, image.size};
        return 1;
    }
    case kImageUnlock:
        return 1;
    case kImageRun:
        if (int32_t* length = call.B(kImageRun))
            *length = image.size.cx;
        return RunKind::kPixels;
    case kImageRows:
        // The wrapped point is written back because a lock uses its point as it is, without
        // wrapping.
        if (const RunQuery* query = call.B(kImageRows)) {
            *query->out = {image.size.cx, image.size.cy};
            *query->point = {Wrapped(query->point->x, image.size.cx),
                             Wrapped(query->point->y, image.size.cy)};
        }
        return 1;
    }
    return call.Base();
}
