// Private. Means over squares, at the same cost for every size. For 8, 16, 24 and 48 bits.
//
// The window of a pixel starts size / 2 before it, and the layer's edge is repeated. Rows are averaged and
// rounded first, then columns; sums of 16-bit samples lose their 6 low bits each time.
#pragma once

#include "ops/frame/block_walk.h"

namespace ops {

struct Box {
    int32_t size;             // 1 to 1000
    int32_t centreWeight = 0; // how often more the pixel's own row counts
};

// The means along rows. The source has the target's rows, and its columns with all that the windows reach.
void BoxMeanRows(const Pixels& source, int32_t size, const Pixels& target);

// `finish` may go on with each block of means, on any core.
OwnedLayer BoxFilter(ZelLayer* layer, Box box, const Progress& progress, Masking masking,
                     const DrawWork& finish = {});

} // namespace ops
