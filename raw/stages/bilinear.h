// Private to raw/. The quick demosaic: each missing colour is the mean of its nearest samples.
#pragma once

#include "raw/stages/mosaic.h"

namespace raw {

void InterpolateBilinearly(const Mosaic& mosaic);

} // namespace raw
