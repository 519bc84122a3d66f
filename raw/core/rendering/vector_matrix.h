// Private to raw/. The vector body of the two stages that multiply every pixel by a matrix.
//
// It sums in 32 bits and gives the pixels of ScaleColor and of the plain EncodeColor to the bit. Sums of 16
// bits would be a little faster, but their rounding tints dark greys.
#pragma once

#include "raw/stages/kernels/color.h"

namespace raw {

// The processor has vectors, switches.vectorBodies allows them, and no sum can overflow.
bool SuitsVectorBody(const FixedMatrix& matrix);

// `source` may be the image itself. With a table, each result is looked up in it.
void MultiplyByMatrix(const uint16_t* source, PixelBlock image, const FixedMatrix& matrix,
                      const ClipLevels& clip, const uint16_t* table = nullptr);

} // namespace raw
