// Private to raw/. Launches the kernels of colour, tone, sharpening, loading and output.
//
// Images and tables given by address are in device memory. Tables given otherwise are the host's and travel
// for the one call; a routine that needs such temporaries throws std::bad_alloc before it changes an image.
#pragma once

#include "raw/gpu/modules/device_image.h"
#include "raw/stages/kernels/color.h"
#include "raw/stages/kernels/hue.h"
#include "raw/stages/kernels/sharpen.h"
#include "raw/stages/kernels/tone.h"

#include <span>

namespace raw {

// Each pixel is the mean of a block of 2^level over the binning (1 or 2) along each axis, gain included.
void LaunchThumbReduce(Pixels source, int32_t binningX, int32_t binningY, int32_t top, int32_t left,
                       Pixels destination, int32_t level);
// The window at top, left.
void LaunchSubImage(Pixels destination, Pixels source, int32_t top, int32_t left);

// Takes the gain along.
void LaunchScaleColors(Pixels source, Pixels destination, const FixedMatrix& matrix, const ClipLevels& clip);
void LaunchExposure(Pixels image, Pixels source, const ExposureTables& tables);
void LaunchTableMap(Pixels image, const uint16_t* table);
void LaunchColorSpace(Pixels image, const uint16_t* encode, const FixedMatrix& matrix, ColorSpaceMode mode);
void LaunchHueSaturation(Pixels source, Pixels destination, int32_t hue,
                         std::span<const Buffer<int32_t>, 3> tables);
void LaunchCurves(Pixels image, const LevelTables& tables);
// The tables of blue, green and red, one behind the other.
void LaunchToneCurve(Pixels image, std::span<const uint16_t> tables);
void LaunchMonoMix(Pixels image, const GrayWeights& weights);
void LaunchSepia(Pixels image,
                 std::span<const std::array<uint8_t, kCurvePointCount>, kSamplesPerPixel> tables);
void LaunchColorAdjust(Pixels image, const ColorAmounts& amounts);
// The destination lies at x0, y0 in the source, which stays as it is.
void LaunchUnsharpMask(Pixels source, Pixels destination, int32_t x0, int32_t y0,
                       const Sharpening& sharpening);

// Decodes a tile of the host's samples into the image at x, y.
void LaunchSubHdr(Pixels image, PixelView<const uint8_t> tile, int32_t x, int32_t y, const uint16_t* decode);
void LaunchSubHdr(Pixels image, PixelView<const uint16_t> tile, int32_t x, int32_t y, const uint16_t* decode);

// A finished 8-bit picture, whose bottom row is first; the source goes to x, y counted from its top.
struct Output24 {
    PixelView<uint8_t> picture;
    int32_t x = 0, y = 0;
};
void LaunchOutput24Copy(Pixels source, const Output24& output);
void LaunchOutput24Convert(Pixels source, const Output24& output, const uint16_t* decode,
                           const uint16_t* encode, const FixedMatrix& matrix);

} // namespace raw
