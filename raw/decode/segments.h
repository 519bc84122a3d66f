// Private to raw/. Decodes the strips or tiles of a raw picture.
#pragma once

#include "raw/decode/levels.h"

namespace raw::dng {

// Writes one segment's share of `samples`, which hold the active area. Segments may be decoded side by side.
void DecodeSegment(const Layout& layout, const Levels& levels, int32_t index, uint16_t* samples);

} // namespace raw::dng
