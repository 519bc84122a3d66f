#include "skin/surface/images/skin_image.h"

#include <algorithm>

Word SkinImage::Handle(const Call& call) {
    switch (call.message) {
    case kImageSetSize:
        if (const SIZE* wanted = call.b)
            size = *wanted;
        return call.b != 0;
    case kImageGetSize:
        if (SIZE* out = call.b)
            *out = size;
        return call.b != 0;
    case kImageSetColor:
        isColor = call.a != 0;
        return 1;
    case kImageIsColor:
        return isColor;
    case kImageGetVisible:
        if (RECT* out = call.b)
            *out = visible;
        return call.b != 0;
    case kImageSetVisible:
        if (const RECT* wanted = call.b)
            visible = *wanted;
        return call.b != 0;
    case kImageTakesCanvasSize:
        return 1;
    case kImageLockVisible:
        return LockVisible(call);
    case kImageVisibleRun:
        if (const POINT* point = call.a; point && call.b)
            return CutRun(visible, *point, call.b, [&](int32_t* length) {
                return static_cast<RunKind>(static_cast<intptr_t>(Send(self, kImageRun, call.a, length)));
            });
        return 0;
    case kImageVisibleRows:
        if (const RunQuery* query = call.b)
            return CutRows(visible, *query, [&] { return Send(self, kImageRows, 0, call.b); });
        return 0;
    }
    return 0;
}

Word SkinImage::LockVisible(const Call& call) {
    const PixelAccess* access = call.b;
    if (!access || !IsCut(visible))
        return Send(self, kImageLock, 0, call.b);
    const POINT point = *access->point;
    PixelSpan& span = *access->span;
    if (Contains(visible, point)) {
        const Word answer = Send(self, kImageLock, 0, call.b);
        span.size = {std::min(span.size.cx, visible.right), std::min(span.size.cy, visible.bottom)};
        return answer;
    }
    *access->extra = {};
    span = {nullptr, 0, 0, {kEndlessCutRun, kEndlessRun}};
    if (point.y < visible.top)
        span.size.cy = visible.top - point.y;
    else if (point.y < visible.bottom)
        span.size = {point.x < visible.left ? visible.left - point.x : kEndlessCutRun,
                     visible.bottom - point.y};
    return 1;
}
