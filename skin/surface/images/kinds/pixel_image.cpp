#include "skin/surface/images/kinds/pixel_image.h"

ObjectRef NewPixelImage(SIZE size, bool isColor) {
    ObjectRef image = ObjectRef::New(kClassPixelImage);
    Send(image, kImageSetColor, isColor);
    Send(image, kImageSetSize, 0, &size);
    return image;
}

Word PixelImage::Handle(const Call& call) {
    switch (call.message) {
    case kImageLock:
        if (const PixelAccess* access = call.B(kImageLock))
            return Lock(*access);
        return 0;
    case kImageUnlock:
        if (const SpanExtra* extra = call.B(kImageUnlock))
            Send(pixels, kPixelsUnlock, 0, extra->access);
        return 1;
    case kImageSetFill:
        fill = call.A(kImageSetFill);
        return 1;
    case kImageTakesCanvasSize:
        return 0;
    case kImageRun: {
        const POINT* point = call.A(kImageRun);
        int32_t* length = call.B(kImageRun);
        if (!point || !length)
            return 0;
        const SkinImage& image = *SkinImage::Of(self);
        if (point->x >= 0 && point->x < image.size.cx) {
            *length = image.size.cx - point->x;
            return RunKind::kPixels;
        }
        *length = point->x < 0 ? -point->x : kEndlessRun;
        return KindOfValue(fill, image.isColor);
    }
    case kImageRows:
        if (const RunQuery* query = call.B(kImageRows)) {
            const int32_t height = SkinImage::Of(self)->size.cy;
            const int32_t y = query->point->y;
            *query->out = {query->width, y < 0 ? -y : y < height ? height - y : kEndlessRun};
            return 1;
        }
        return 0;
    case kImageSetContent:
        return SetContent(call.A(kImageSetContent), call.B(kImageSetContent));
    }
    return call.Base();
}

bool PixelImage::Lock(const PixelAccess& access) {
    const SkinImage& image = *SkinImage::Of(self);
    if (!pixels) {
        stride = RowBytes(image.size.cx, image.isColor);
        bytes = static_cast<size_t>(stride) * image.size.cy;
    }
    const POINT at = *access.point;
    uint8_t* start = nullptr;
    if (at.x >= 0 && at.x < image.size.cx && at.y >= 0 && at.y < image.size.cy)
        start = LockPixels(pixels, bytes, access.access);
    *access.span = {nullptr, 0, fill, image.size};
    if (start) {
        access.span->pixels = start + at.x * (image.isColor ? 3 : 1) + at.y * static_cast<ptrdiff_t>(stride);
        access.span->stride = stride;
    }
    access.extra->access = access.access;
    return true;
}

bool PixelImage::SetContent(ptrdiff_t sourceStride, const void* source) {
    if (!source)
        return false;
    ImageLock target(self, kWritePixels);
    if (!target)
        return false;
    const SkinImage& image = *SkinImage::Of(self);
    CopyRows(target->pixels, stride, source, sourceStride, image.size.cx * (image.isColor ? 3 : 1),
             image.size.cy);
    return true;
}
