// Private. Blurs with a sampled bell, along rows and then along columns. Its weights add up to exactly one,
// so a flat layer stays flat.
#pragma once

#include "ops/frame/block_walk.h"

namespace ops {

constexpr double kWideBell = -2, kNarrowBell = -3.5;

struct Bell {
    int32_t size;                // at least 2; it begins size / 2 before the pixel
    double exponent = kWideBell; // of its height at the ends
};

// For 8, 24 and 48 bits, with weights of 16 bits. The mask of a 48-bit layer can only be copied.
OwnedLayer BellFilter(ZelLayer* layer, Bell bell, const Progress& progress, Masking masking);

// For 8 and 24 bits, with weights of 20 bits.
OwnedLayer FineBellFilter(ZelLayer* layer, Bell bell, const Progress& progress);

} // namespace ops
