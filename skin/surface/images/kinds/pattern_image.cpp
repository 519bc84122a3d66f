#include "skin/surface/images/kinds/pattern_image.h"

Word PatternImage::Handle(const Call& call) {
    const SkinImage& image = *SkinImage::Of(self);
    switch (call.message) {
    case kImageLock: {
        const PixelAccess* access = call.B(kImageLock);
        if (!access)
            return 0;
        if (image.isColor)
            return access->extra && LockPattern(*access);
        *access->span = {nullptr, 0, IsInside(*access->point) ? inside : outside, image.size};
        return 1;
    }
    case kImageUnlock:
        if (const SpanExtra* extra = call.B(kImageUnlock))
            Send(pixels, kPixelsUnlock, 0, extra->access);
        return 1;
    case kImageFit:
        if (const SIZE* wanted = call.B(kImageFit); wanted && !image.isColor) {
            rectangle = *wanted;
            return 1;
        }
        return 0;
    case kImageGetValue:
        if (uint32_t* out = call.B(kImageGetValue); out && !image.isColor)
            *out = inside;
        return 1;
    case kImageSetValue:
        if (!image.isColor)
            inside = call.A(kImageSetValue);
        return 0;
    case kImageRun: {
        const POINT* point = call.A(kImageRun);
        int32_t* length = call.B(kImageRun);
        if (!point || !length)
            return 0;
        *length = kEndlessRun;
        if (image.isColor)
            return RunKind::kPixels;
        if (point->y >= 0 && point->y < rectangle.cy) {
            if (point->x < 0)
                *length = -point->x;
            else if (point->x < rectangle.cx)
                *length = rectangle.cx - point->x;
        }
        return KindOfValue(IsInside(*point) ? inside : outside, false);
    }
    case kImageRows: {
        const RunQuery* query = call.B(kImageRows);
        if (!query)
            return 0;
        const POINT at = *query->point;
        *query->out = {query->width, at.y < 0 ? -at.y : kEndlessRun};
        if (image.isColor)
            *query->point = {Wrapped(at.x, image.size.cx), Wrapped(at.y, image.size.cy)};
        else if (IsInside(at))
            query->out->rows = rectangle.cy - at.y;
        return 1;
    }
    case kImageSetContent: {
        const void* content = call.B(kImageSetContent);
        if (!content)
            return 0;
        if (!image.isColor) {
            inside = *static_cast<const uint32_t*>(content);
            return 1;
        }
        ImageLock target(self, kWritePixels);
        if (!target)
            return 0;
        CopyRows(target->pixels, stride, content, call.A(kImageSetContent), 3 * image.size.cx, image.size.cy);
        return 1;
    }
    }
    return call.Base();
}

bool PatternImage::LockPattern(const PixelAccess& access) {
    const SIZE size = SkinImage::Of(self)->size;
    if (size.cx <= 0 || size.cy <= 0)
        return false;
    const bool writes = access.access != kReadPixels;
    if (!pixels) {
        if (!writes)
            return false;
        stride = RowBytes(size.cx, true);
        bytes = static_cast<size_t>(stride) * size.cy;
    }
    uint8_t* start = LockPixels(pixels, bytes, access.access);
    if (!start)
        return false;
    access.extra->access = access.access;
    POINT at = {};
    if (!writes) {
        at = {Wrapped(access.point->x, size.cx), Wrapped(access.point->y, size.cy)};
        access.extra->tileOffset = at;
        access.extra->tileSize = size;
    }
    *access.span = {start + 3 * at.x + at.y * static_cast<ptrdiff_t>(stride), stride, 0, size};
    return true;
}
