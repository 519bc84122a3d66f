// Private: all eyes of a picture: red regions in a view of half the size, an eye fitted to each, and the
// classifier's word on it.
#pragma once

#include "tools/redeye/base/pictures.h"

#include <span>

namespace redeye {

// Writes up to kMostEyes, those that stand out most first, and answers how many. The copy is rearranged
// meanwhile. Raises std::bad_alloc when the work area is exhausted.
int AutoDetectEyes(void* workArea, const YccPicture& copy, std::span<Eye> eyes);

} // namespace redeye
