// Private to raw/. The uncompressed preview that some files hold, developed by the recipe that their camera's
// own software left in them.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"

namespace raw {

// The recipe's crop, scaled to cover the box, as the info's thumbnail. The current record keeps the recipe's
// values.
void RenderRecipeThumbnail(RawImageInfo& info, const DppMapInfo& recipe, Size box);

// A rectangle of the context's embeddedRgbImage, bilinearly.
void ResampleEmbeddedRgb(const RawContext& context, Rect rect, PixelBlock out);

} // namespace raw
