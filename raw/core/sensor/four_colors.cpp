/*
 * Turns a mosaic of four colours into balanced blue, green and red samples. ConvertFourColors
 * scales the mosaic into a buffer with four samples a pixel, has the gaps interpolated there, and
 * mixes the four into three with the camera's matrix. The decoder's preMul carries the chosen
 * white balance out of the scaling step and stays set even if a later step throws. The context's
 * samples, layout and flags change only at the end.
 */
#include "raw/core/sensor/four_colors.h"

#include "raw/core/context/pixel_walk.h"

namespace raw {
namespace {

using FourMultipliers = std::array<double, kFourColors>;

// The white reference block if it shows all four colours, else the camera's word.
FourMultipliers MeasureMultipliers(const RawDecoderState& decoder) {
    FourMultipliers sums{}, counts{};
    for (int32_t row = 0; row < std::ssize(decoder.whiteBlock); ++row)
        for (int32_t column = 0; column < std::ssize(decoder.whiteBlock[row]); ++column) {
            const int32_t color = FilterColor(decoder.filters, row, column);
            // Values under black count as 0, so a dark block leaves a sum of 0 and leads to the
            // fallback below instead of a division by zero.
            sums[color] += std::max<int64_t>(int64_t{decoder.whiteBlock[row][column]} - decoder.black, 0);
            ++counts[color];
        }
    if (std::ranges::count(sums, 0.0) > 0)
        return decoder.cameraMul[0] != 0 && decoder.cameraMul[2] != 0 ? decoder.cameraMul : decoder.preMul;
    // Count over sum is the inverse of the mean: means of 500, 1000, 250 and 1000 above black
    // become 2, 1, 4 and 1 after Normalized.
    for (int32_t color = 0; color < kFourColors; ++color)
        counts[color] /= sums[color];
    return counts;
}

// The smallest becomes 1. A fourth that is unknown is a second green; any other unknown one counts as 1.
FourMultipliers Normalized(FourMultipliers multipliers) {
    if (multipliers[3] <= 0)
        multipliers[3] = multipliers[1];
    // It stays 0 if no multiplier is positive; then each becomes 1 and nothing is divided by it.
    // For example 4, 2, 8, 0 becomes 4, 2, 8, 2 and then 2, 1, 4, 1.
    double smallest = 0;
    for (const double multiplier : multipliers)
        if (multiplier > 0 && (smallest == 0 || multiplier < smallest))
            smallest = multiplier;
    for (double& multiplier : multipliers)
        multiplier = multiplier > 0 ? multiplier / smallest : 1;
    return multipliers;
}

int32_t ToFixed(double value) {
    // The added half rounds positive values to the nearest step. Truncation towards zero then
    // moves a negative one up.
    return Truncated(value * kFixedOne + 0.5, INT32_MIN, INT32_MAX);
}

} // namespace

void FourColorScale(RawContext& context, Buffer<uint16_t>& scaled) {
    RawDecoderState& decoder = context.decoder;
    if (!scaled.Allocate(size_t(context.rawWidth) * context.rawHeight * kFourColors))
        throw std::bad_alloc();
    // Comes after the allocation, so that running out of memory leaves preMul as it was.
    decoder.preMul = Normalized(MeasureMultipliers(decoder));
    std::array<int64_t, kFourColors> factors;
    for (int32_t color = 0; color < kFourColors; ++color)
        factors[color] =
            ToFixed(static_cast<float>(decoder.preMul[color] * kMaxSample / std::max(decoder.maximum, 1)));

    const Pixels image = {scaled.data(), context.rawWidth, context.rawHeight, kFourColors};
    RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
        const int32_t color = FilterColor(decoder.filters, y, x);
        // Signed and wide, because a sample below black goes negative here and is clamped only
        // after scaling.
        const int64_t sample = context.rawSamples[size_t(y) * image.width + x];
        image.At(x, y)[color] = ClampSample((sample - decoder.black) * factors[color] / kFixedOne);
    });
}

Buffer<uint16_t> FourColorToRgb(Pixels image, const decltype(RawDecoderState::rgbCam)& toRgb) {
    Buffer<uint16_t> samples;
    if (!samples.Allocate(image.Count() * kSamplesPerPixel))
        throw std::bad_alloc();
    std::array<std::array<int64_t, kFourColors>, kSamplesPerPixel> weights; // blue, green, red
    // The matrix rows run red, green, blue, so they are read from the last to the first.
    for (int32_t c = 0; c < kSamplesPerPixel; ++c)
        std::ranges::transform(toRgb[kRedChannel - c], weights[c].begin(), ToFixed);

    const Pixels result = {samples.data(), image.width, image.height};
    RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
        for (int32_t c = 0; c < kSamplesPerPixel; ++c) {
            int64_t sum = 0;
            for (int32_t color = 0; color < kFourColors; ++color)
                sum += weights[c][color] * image.At(x, y)[color];
            result.At(x, y)[c] = ClampSample(sum / kFixedOne);
        }
    });
    return samples;
}

void ConvertFourColors(RawContext& context) {
    if (!context.rawSamples)
        throw CodedError(kIspBadArgument);
    Buffer<uint16_t> scaled;
    FourColorScale(context, scaled);
    const Pixels image = {scaled.data(), context.rawWidth, context.rawHeight, kFourColors};
    FourColorInterpolate(image, context.decoder.filters);
    // The last step that can throw. It builds its result in a buffer of its own, so until this
    // assignment the context still holds the mosaic. The layout and flags follow, so that they
    // never describe samples that are not there yet.
    context.rawSamples = FourColorToRgb(image, context.decoder.rgbCam);
    context.sampleLayout = kThreeSamples;
    context.filterPattern = context.fullFilterPattern = 0;
    context.wbScaleDone = context.demosaicDone = context.preFilterDone = true;
}

} // namespace raw
