// Private to raw/. A mosaic of four colours (kFourColorMosaic) becomes three samples a pixel, in three steps
// over rawSamples.
#pragma once

#include "raw/core/context/context.h"
#include "raw/stages/pixels.h"

namespace raw {

constexpr int32_t kFourColors = 4;

// All three steps; the samples are then balanced and demosaiced. A failure keeps the mosaic.
void ConvertFourColors(RawContext& context);

// Balances the mosaic into four samples a pixel, three of them 0. Also settles the decoder's preMul.
void FourColorScale(RawContext& context, Buffer<uint16_t>& scaled);
// Fills in the missing colours along the smoothest directions (a variable number of gradients).
void FourColorInterpolate(Pixels image, uint32_t pattern);
// Gives blue, green and red.
Buffer<uint16_t> FourColorToRgb(Pixels image, const decltype(RawDecoderState::rgbCam)& toRgb);

// Within `border` pixels of the edge, each missing colour becomes the mean of the neighbours that have it.
// The image's step is the number of colours.
void BorderInterpolate(Pixels image, uint32_t pattern, int32_t border);

} // namespace raw
