#include "skin/surface/images/kinds/scaled_image.h"

#include "skin/surface/images/composing/layer_drawing.h"
#include "skin/surface/images/kinds/pixel_image.h"
#include "skin/surface/images/kinds/resampling.h"

Word ScaledImage::Handle(const Call& call) {
    switch (call.message) {
    case kImageLock:
        if (shown)
            return Send(shown, call.message, call.a, call.b);
        if (const PixelAccess* access = call.B(kImageLock))
            *access->span = {nullptr, 0, 0, {kEndlessRun, kEndlessRun}};
        return 1;
    case kImageUnlock:
        return shown ? Send(shown, call.message, call.a, call.b) : Word(1);
    case kImageRun:
        if (shown)
            return Send(shown, call.message, call.a, call.b);
        if (int32_t* length = call.B(kImageRun))
            *length = kEndlessRun;
        return RunKind::kConstant;
    case kImageRows:
        if (shown)
            return Send(shown, call.message, call.a, call.b);
        if (const RunQuery* query = call.B(kImageRows))
            *query->out = {kEndlessRun, kEndlessRun};
        return 1;
    case kImageFit: {
        const SIZE* wanted = call.B(kImageFit);
        if (!wanted || !shown || wanted->cx <= 0 || wanted->cy <= 0 ||
            (wanted->cx == shownSize.cx && wanted->cy == shownSize.cy))
            return 0;
        shown = Resampled(*wanted);
        shownSize = *wanted;
        return 1;
    }
    case kImageResample: {
        const SIZE* wanted = call.B(kImageResample);
        if (!wanted || !shown || wanted->cx <= 0 || wanted->cy <= 0)
            return 0;
        source = Resampled(*wanted);
        return 1;
    }
    case kImageSetContent:
        return SetContent(call.A(kImageSetContent), call.B(kImageSetContent));
    }
    return call.Base();
}

ObjectRef ScaledImage::Resampled(SIZE size) const {
    const bool isColor = SkinImage::Of(self)->isColor;
    ObjectRef result = NewPixelImage(size, isColor);
    ImageLock from(source, kReadPixels);
    ImageLock to(result, kWritePixels);
    if (to && from)
        Resample({from->pixels, from->stride, from->size}, {to->pixels, to->stride, size}, isColor);
    return result;
}

bool ScaledImage::SetContent(ptrdiff_t stride, const void* data) {
    ObjectRef content = NewPixelImage(SizeOfImage(self), SkinImage::Of(self)->isColor);
    source = {};
    if (!Send(content, kImageSetContent, stride, data))
        return false;
    source = content;
    shown = content;
    shownSize = {}; // to be made for whatever size is asked for next
    return true;
}
