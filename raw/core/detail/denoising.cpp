/*
 * Denoises a picture by way of a luminance and chroma form, so that brightness and colour noise
 * can be reduced by different amounts. The source is converted to YCC, filtered from one buffer
 * into another, and the wanted part converted back. The denoiser's result is raised as an error at
 * the very end, when the destination has been filled.
 */
#include "raw/core/detail/denoising.h"

#include "platform/vector_code.h"
#include "raw/core/context/switches.h"

namespace raw {
namespace {

// Chroma is signed but samples are not, so the middle of the range stands for grey.
constexpr int32_t kNoColor = kSampleCount / 2;
constexpr int32_t kOne = 1 << 15;
constexpr size_t kRowAlignment = 8; // samples
constexpr int32_t kSmallestSide = 9;
constexpr int32_t kLuminanceGroup = 0, kChromaGroup = 1, kReduction = 2;

size_t RowSamples(int32_t width) {
    // Rounds up to a multiple of 8: a width of 5 needs 15 samples and gets 16.
    return (size_t(width) * kSamplesPerPixel + kRowAlignment - 1) & ~(kRowAlignment - 1);
}

// In 32 bits, for vector code.
inline uint16_t Limited(int32_t value) {
    return static_cast<uint16_t>(std::min(std::max(value, 0), kMaxSample));
}

VECTOR_CODE void ConvertBgrToYcc(const uint16_t* __restrict from, int32_t count, uint16_t* __restrict to) {
    for (; count > 0; --count, from += kSamplesPerPixel, to += kSamplesPerPixel) {
        const int32_t blue = Limited(from[kBlueChannel]), red = Limited(from[kRedChannel]);
        // The weights add up to kOne, so a grey pixel keeps its value exactly and both its chroma
        // samples become kNoColor.
        const int32_t luminance = (19234 * Limited(from[kGreenChannel]) + 9798 * red + 3736 * blue) >> 15;
        to[0] = static_cast<uint16_t>(luminance);
        to[1] = Limited((((blue - luminance) * 18492 + kOne / 2) >> 15) + kNoColor);
        to[2] = Limited((((red - luminance) * 23372 + kOne / 2) >> 15) + kNoColor);
    }
}

// Whole multiples of kOne are added behind the shift, so that any 16-bit samples fit 32 bits.
VECTOR_CODE void ConvertYccToBgr(const uint16_t* __restrict from, int32_t count, uint16_t* __restrict to) {
    for (; count > 0; --count, from += kSamplesPerPixel, to += kSamplesPerPixel) {
        const int32_t luminance = from[0], cb = from[1], cr = from[2];
        // The full factor of 58098 times 65535 would overflow; taking kOne off it and adding cb
        // once gives the same result. With cb at 8192 the terms are -14524 + 8192 + 6332 = 0, so
        // blue equals luminance.
        to[kBlueChannel] = Limited(luminance - 14524 + cb + ((58098 - kOne) * cb >> 15));
        to[kGreenChannel] = Limited(luminance + ((284'016'640 - 11272 * cb - 23396 * cr) >> 15));
        to[kRedChannel] = Limited(luminance - 11493 + cr + ((45974 - kOne) * cr >> 15));
    }
}

} // namespace

size_t YccImage::SamplesFor(Size size) {
    return RowSamples(size.width) * size.height;
}

// Wraps the caller's memory, which must hold SamplesFor(size) samples and outlive the use of this
// image.
YccImage::YccImage(uint16_t* samples, Size size)
    : pixels_{samples, size.width, size.height, kSamplesPerPixel, RowSamples(size.width)} {}

void YccImage::ConvertFrom(Pixels source) const {
    ForEachRow(source.height,
               [&](int32_t y) { ConvertBgrToYcc(source.At(0, y), source.width, pixels_.At(0, y)); });
}

void YccImage::ConvertTo(Pixels destination, int32_t x0, int32_t y0) const {
    ForEachRow(destination.height, [&](int32_t y) {
        ConvertYccToBgr(pixels_.At(x0, y0 + y), destination.width, destination.At(0, y));
    });
}

DenoiseImage YccImage::Record() const {
    DenoiseImage image{};
    image.width = pixels_.width;
    image.height = pixels_.height;
    image.format = kDenoiseYCbCr444Wide;
    // The denoiser's record counts the stride in bytes, while rowSamples counts samples.
    image.stride = static_cast<intptr_t>(pixels_.rowSamples * sizeof(uint16_t));
    image.pixels = pixels_.data;
    return image;
}

void RequireDenoiser(int32_t result) {
    if (result != 0)
        Require(result == kDenoiseOutOfMemory ? kIspOutOfMemory : kIspBadArgument);
}

void DenoiseStage(Pixels source, Pixels destination, int32_t x0, int32_t y0, NoiseLevels levels,
                  int32_t shift, DenoiseHandle* handle, YccImage converted, YccImage denoised) {
    // Type and levels are set on each run, so what an earlier run left in the handle does not
    // carry over.
    NRX_SetDenoiserType(handle, switches.noiseType);
    // Each step of `shift` halves the level: 40 becomes 20 at 1 and 10 at 2.
    NRX_SetTunerLevel(handle, levels.luminance >> shift, kLuminanceGroup, kReduction);
    NRX_SetTunerLevel(handle, levels.chroma >> shift, kChromaGroup, kReduction);
    const bool filters = source.width >= kSmallestSide && source.height >= kSmallestSide;
    int32_t result = 0;
    if (filters) {
        // Not in place: the denoiser would then stop after every row of tiles to put its neighbours aside.
        converted.ConvertFrom(source);
        // The area is the destination's place within the source, so pixels around it can serve as
        // neighbours without being written out.
        result = DenoiseInArea(handle, converted.Record(), denoised.Record(),
                               {x0, y0, x0 + destination.width, y0 + destination.height, kDenoiseTileSide});
    }
    // A picture too small to filter, or one that the denoiser failed on, goes through the same
    // conversions unfiltered, so the destination holds a picture in either case.
    if (!filters || result != 0)
        denoised.ConvertFrom(source);
    denoised.ConvertTo(destination, x0, y0);
    // Comes after the copy, because raising the error earlier would leave the destination
    // unwritten.
    RequireDenoiser(result);
}

} // namespace raw
