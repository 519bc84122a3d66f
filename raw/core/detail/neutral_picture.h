// Private to raw/. The picture as the analyses of noise and Delight see it: whole, at full size, with default
// values and without the camera's own denoising, sharpening and contrast. What they find is kept for all
// records, so it must not depend on the values that one of them had just then.
#pragma once

#include "raw/core/context/context.h"
#include "raw/stages/pixels.h"

#include <functional>

namespace raw {

// Develops it and gives it to `analyse`. Of the record, only the callbacks and the camera's base values
// count.
void AnalyseNeutralPicture(RawImageInfo& info, const ParamRecord& record,
                           const std::function<void(Pixels)>& analyse);

} // namespace raw
