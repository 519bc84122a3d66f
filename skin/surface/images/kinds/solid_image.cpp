#include "skin/surface/images/kinds/solid_image.h"

Word SolidImage::Handle(const Call& call) {
    switch (call.message) {
    case kImageLock:
        if (const PixelAccess* access = call.B(kImageLock))
            *access->span = {nullptr, 0, value, {kEndlessRun, kEndlessRun}};
        return call.B(kImageLock) != nullptr;
    case kImageUnlock:
        return 1;
    case kImageSetFill:
        value = call.A(kImageSetFill);
        return 1;
    case kImageGetValue:
        if (uint32_t* out = call.B(kImageGetValue))
            *out = value;
        return call.B(kImageGetValue) != nullptr;
    case kImageSetValue:
        value = call.A(kImageSetValue);
        return 0;
    case kImageRun:
        if (int32_t* length = call.B(kImageRun))
            *length = kEndlessRun;
        return KindOfValue(value, SkinImage::Of(self)->isColor);
    case kImageRows:
        if (const RunQuery* query = call.B(kImageRows))
            *query->out = {kEndlessRun, kEndlessRun};
        return 1;
    case kImageSetContent:
        if (const void* content = call.B(kImageSetContent))
            value = *static_cast<const uint32_t*>(content);
        return call.B(kImageSetContent) != nullptr;
    }
    return call.Base();
}
