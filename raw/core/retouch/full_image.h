// Private to raw/. The full image for those who choose or compare colours anywhere in it.
#pragma once

#include "raw/core/context/context.h"
#include "raw/stages/pixels.h"

namespace raw {

using VisibleImage = PixelView<const uint16_t>;

// Finishes what lies under a rectangle of the picture, so that what is read there does not depend on what was
// developed before, and gives the visible part of the whole. Its pixels have the context's aspect.
void GetFinishedImage(RawImageInfo& info, AbortCallback abort, Rect read, VisibleImage& image);

} // namespace raw
