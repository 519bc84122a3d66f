#include "raw/core/retouch/full_image.h"

namespace raw {

int32_t GetFinishedImage(RawImageInfo& info, ParamRecord&, VisibleImage& image) {
    const RawContext& context = *info.context;
    if (!context.fullImageReady)
        return kIspBadArgument;
    const VisibleImage full{context.fullImage.data(), context.fullWidth, context.fullHeight};
    image = {full.At(context.visibleLeft, context.visibleTop), context.orientedWidth / context.fullAspectX,
             context.orientedHeight / context.fullAspectY, full.step, full.rowSamples};
    return kIspOk;
}

} // namespace raw
