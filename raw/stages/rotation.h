// Private to raw/. Turns a picture about its middle, clockwise for a positive angle. With switches.isScale it
// is enlarged to fill its frame. The margins are those of the unturned picture on the destination's canvas.
// A missing image is kIspBadArgument.
#pragma once

#include "raw/stages/machine.h"
#include "raw/stages/remap.h"

namespace raw {

// The source is a window of the picture, the destination one of the canvas; all is at the view's scale.
void RotateRegion(const Window& source, const Window& destination, Size picture, int32_t marginX,
                  int32_t marginY, double radians, Machine machine = kProcessor);

// For finished 8-bit pictures, whose bottom row is first. rowSamples is the length of a row in bytes.
void RotateImage16(PixelView<const uint8_t> source, PixelView<uint8_t> destination, int32_t marginX,
                   int32_t marginY, double radians);

} // namespace raw
