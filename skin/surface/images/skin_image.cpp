#include "skin/surface/images/skin_image.h"

#include <algorithm>

Word SkinImage::Handle(const Call& call) {
    switch (call.message) {
    case kImageSetSize:
        if (const SIZE* wanted = call.B(kImageSetSize))
            size = *wanted;
        return call.B(kImageSetSize) != nullptr;
    case kImageGetSize:
        if (SIZE* out = call.B(kImageGetSize))
            *out = size;
        return call.B(kImageGetSize) != nullptr;
    case kImageSetColor:
        isColor = call.A(kImageSetColor);
        return 1;
    case kImageIsColor:
        return isColor;
    case kImageGetVisible:
        if (RECT* out = call.B(kImageGetVisible))
            *out = visible;
        return call.B(kImageGetVisible) != nullptr;
    case kImageSetVisible:
        if (const RECT* wanted = call.B(kImageSetVisible))
            visible = *wanted;
        return call.B(kImageSetVisible) != nullptr;
    case kImageTakesCanvasSize:
        return 1;
    case kImageLockVisible:
        return LockVisible(call.B(kImageLockVisible));
    case kImageVisibleRun:
        if (const POINT* point = call.A(kImageVisibleRun))
            if (int32_t* length = call.B(kImageVisibleRun))
                return CutRun(visible, *point, length,
                              [&](int32_t* own) { return Send(self, kImageRun, point, own); });
        return 0;
    case kImageVisibleRows:
        if (const RunQuery* query = call.B(kImageVisibleRows))
            return CutRows(visible, *query, [&] { return Send(self, kImageRows, 0, query); });
        return 0;
    }
    return 0;
}

bool SkinImage::LockVisible(const PixelAccess* access) {
    if (!access || !IsCut(visible))
        return Send(self, kImageLock, 0, access);
    const POINT point = *access->point;
    PixelSpan& span = *access->span;
    if (Contains(visible, point)) {
        const bool isLocked = Send(self, kImageLock, 0, access);
        span.size = {std::min(span.size.cx, visible.right), std::min(span.size.cy, visible.bottom)};
        return isLocked;
    }
    *access->extra = {};
    span = {nullptr, 0, 0, {kEndlessCutRun, kEndlessRun}};
    if (point.y < visible.top)
        span.size.cy = visible.top - point.y;
    else if (point.y < visible.bottom)
        span.size = {point.x < visible.left ? visible.left - point.x : kEndlessCutRun,
                     visible.bottom - point.y};
    return true;
}
