/*
 * Brings the full image up to date and only then takes a view of its visible part, which borrows
 * the context's memory.
 */
#include "raw/core/retouch/full_image.h"

#include "raw/core/pipeline/demosaic_step.h"

namespace raw {

void GetFinishedImage(RawImageInfo& info, AbortCallback abort, Rect read, VisibleImage& image) {
    const RawContext& context = *info.context;
    context.fullImageReady ? FinishImageUnder(info, abort, read) : RunDemosaicStep(info, abort);
    const VisibleImage full{context.fullImage.data(), context.fullWidth, context.fullHeight};
    // The oriented size includes the aspect: 6000 across with an aspect of 2 is 3000 pixels here.
    image = {full.At(context.visibleLeft, context.visibleTop), context.orientedWidth / context.fullAspectX,
             context.orientedHeight / context.fullAspectY, full.step, full.rowSamples};
}

} // namespace raw
