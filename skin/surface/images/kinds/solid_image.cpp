#include "skin/surface/images/kinds/solid_image.h"

Word SolidImage::Handle(const Call& call) {
    switch (call.message) {
    case kImageLock:
        if (const PixelAccess* access = call.b)
            *access->span = {nullptr, 0, value, {kEndlessRun, kEndlessRun}};
        return call.b != 0;
    case kImageUnlock:
        return 1;
    case kImageSetFill:
        value = static_cast<uint32_t>(call.a);
        return 1;
    case kImageGetValue:
        if (uint32_t* out = call.b)
            *out = value;
        return call.b != 0;
    case kImageSetValue:
        value = static_cast<uint32_t>(call.a);
        return 0;
    case kImageRun:
        if (int32_t* length = call.b)
            *length = kEndlessRun;
        return KindOfValue(value, SkinImage::Of(self)->isColor);
    case kImageRows:
        if (const RunQuery* query = call.b)
            *query->out = {kEndlessRun, kEndlessRun};
        return 1;
    case kImageSetContent:
        if (const uint32_t* content = call.b)
            value = *content;
        return call.b != 0;
    }
    return call.Base();
}
