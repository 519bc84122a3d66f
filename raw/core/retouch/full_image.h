// Private to raw/. The full image for those who choose or compare colours anywhere in it.
#pragma once

#include "raw/core/context/context.h"
#include "raw/stages/pixels.h"

namespace raw {

using VisibleImage = PixelView<const uint16_t>;

// Finishes all of it, so that what is read does not depend on what was developed before, and
// gives its visible part. Its pixels have the context's aspect.
int32_t GetFinishedImage(RawImageInfo& info, ParamRecord& record, VisibleImage& image);

} // namespace raw
