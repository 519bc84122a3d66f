#include "raw/core/detail/denoising.h"

#include "raw/core/context/switches.h"

namespace raw {
namespace {

constexpr int32_t kNoColor = kSampleCount / 2;
constexpr int32_t kOne = 1 << 15;
constexpr size_t kRowAlignment = 8; // samples
constexpr int32_t kSmallestSide = 9;
constexpr int32_t kLuminanceGroup = 0, kChromaGroup = 1, kReduction = 2;

} // namespace

bool YccImage::Allocate(Size size) {
    const size_t rowSamples =
        (size_t(size.width) * kSamplesPerPixel + kRowAlignment - 1) & ~(kRowAlignment - 1);
    if (!samples_.Reserve(rowSamples * size.height))
        return false;
    pixels_ = {samples_.data(), size.width, size.height, kSamplesPerPixel, rowSamples};
    return true;
}

bool YccImage::ConvertFrom(Pixels source) {
    if (!Allocate(source.Extent()))
        return false;
    RunKernel(source.Extent(), [&](int32_t x, int32_t y) {
        const uint16_t* from = source.At(x, y);
        const int32_t blue = ClampSample(from[kBlueChannel]), red = ClampSample(from[kRedChannel]);
        const int32_t luminance = (19234 * ClampSample(from[kGreenChannel]) + 9798 * red + 3736 * blue) >> 15;
        uint16_t* to = pixels_.At(x, y);
        to[0] = static_cast<uint16_t>(luminance);
        to[1] = ClampSample((((blue - luminance) * 18492 + kOne / 2) >> 15) + kNoColor);
        to[2] = ClampSample((((red - luminance) * 23372 + kOne / 2) >> 15) + kNoColor);
    });
    return true;
}

void YccImage::ConvertTo(Pixels destination, int32_t x0, int32_t y0) const {
    RunKernel(destination.Extent(), [&](int32_t x, int32_t y) {
        const uint16_t* from = pixels_.At(x + x0, y + y0);
        const int64_t luminance = from[0], cb = from[1], cr = from[2];
        uint16_t* to = destination.At(x, y);
        to[kBlueChannel] = ClampSample(((luminance - 14524) * kOne + 58098 * cb) >> 15);
        to[kGreenChannel] = ClampSample((luminance * kOne - 11272 * cb - 23396 * cr + 284'016'640) >> 15);
        to[kRedChannel] = ClampSample(((luminance - 11493) * kOne + 45974 * cr) >> 15);
    });
}

DenoiseImage YccImage::Record() const {
    DenoiseImage image{};
    image.width = pixels_.width;
    image.height = pixels_.height;
    image.format = kDenoiseYCbCr444Wide;
    image.stride = static_cast<intptr_t>(pixels_.rowSamples * sizeof(uint16_t));
    image.pixels = pixels_.data;
    return image;
}

int32_t StatusOfDenoiser(int32_t result) {
    if (result == 0)
        return kIspOk;
    return result == kDenoiseOutOfMemory ? kIspOutOfMemory : kIspBadArgument;
}

int32_t DenoiseStage(Pixels source, Pixels destination, int32_t x0, int32_t y0, NoiseLevels levels,
                     int32_t shift, DenoiseHandle* handle, YccImage converted, YccImage denoised) {
    if (!converted.ConvertFrom(source))
        return kIspOutOfMemory;
    NRX_SetDenoiserType(handle, switches.noiseType);
    NRX_SetTunerLevel(handle, levels.luminance >> shift, kLuminanceGroup, kReduction);
    NRX_SetTunerLevel(handle, levels.chroma >> shift, kChromaGroup, kReduction);
    if (source.width < kSmallestSide || source.height < kSmallestSide) {
        converted.ConvertTo(destination, x0, y0);
        return kIspOk;
    }
    // Not in place: the denoiser would then stop after every row of tiles to put its neighbours aside.
    if (!denoised.Allocate(source.Extent()))
        return kIspOutOfMemory;
    const int32_t result =
        DenoiseInArea(handle, converted.Record(), denoised.Record(),
                      {x0, y0, x0 + destination.width, y0 + destination.height, kDenoiseTileSide});
    (result == 0 ? denoised : converted).ConvertTo(destination, x0, y0);
    return StatusOfDenoiser(result);
}

} // namespace raw
