// Private to raw/. Selective changes of hue, saturation and value: the context's style map, then the
// record's picture-style entries.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"

#include <span>

namespace raw {

// Works out how far each entry reaches before its neighbours take over.
void PreparePictureStyles(std::span<PictureStyleEntry> entries);

// In place, on the processor.
void PictureStyleStage(const RawContext& context, std::span<PictureStyleEntry> entries, PixelBlock image);

} // namespace raw
