// Private to raw/. Thumbnails with the camera's own values, made from rawSamples without a demosaic. Each
// gives all records their defaults and leaves its picture as the info's thumbnail. Without
// samples they fail with kIspBadArgument.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"

namespace raw {

// Upright, at the size of the scaled image. The samples are used up.
void RenderPreviewThumbnail(RawImageInfo& info);

// These two lie as the sensor does: RotateImage8 by the info's rotation turns them upright. The first has
// a longer side of 160 to 319; the second is 640 wide, unless the picture is too small for that or no mosaic.
void RenderQuickThumbnail(RawImageInfo& info);
void RenderThumbnail640(RawImageInfo& info);

// The visible samples, halved `shift` times.
void CfaBinDownscale(const RawContext& context, PixelBlock out, int32_t shift);

// Gives the record a preview of its own size, in preview mode; its next development makes the usual one
// again.
void NewThumbnailPreview(RawContext& context, ParamRecord& record, Size size);
// The preview's samples through white balance and the colour matrix.
void BalanceThumbnailPreview(RawContext& context, ParamRecord& record);

} // namespace raw
