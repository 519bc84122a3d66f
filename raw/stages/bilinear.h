// Private to raw/. The quick demosaic: FillBilinear for every pixel, in vector code and on all cores.
#pragma once

#include "raw/stages/mosaic.h"

namespace raw {

void InterpolateBilinearly(const Mosaic& mosaic);

} // namespace raw
