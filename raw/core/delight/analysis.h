// Private to raw/. What Delight finds out about a picture, and how it lifts the picture by that.
#pragma once

#include "raw/core/context/buffer.h"
#include "raw/stages/pixels.h"

#include <vector>

namespace raw {

struct DelightAnalysis {
    Size size;
    Buffer<int16_t> toneMap; // an index into a gain table for each pixel: positive in dark surroundings
    double key = 0;          // how much lifting the picture needs, 0.1..1
};

// Of encoded samples.
DelightAnalysis DelightBuildAnalysis(Pixels image);
// The image is the part of the analysed picture that starts at left, top; one that sticks out is
// kIspBadArgument.
void DelightApply(Pixels image, int32_t left, int32_t top, const DelightAnalysis& analysis, int32_t strength);

} // namespace raw
