#include "raw/stages/unsharp_mask.h"

#include "raw/core/context/effective_values.h"
#include "raw/core/context/switches.h"

#include <cstdlib>

namespace raw {
namespace {

constexpr int32_t kReach = 2;
constexpr int32_t kStrengthPerAmount = 10; // in 256ths
constexpr int32_t kAmountWithoutThreshold = 125;

int32_t Binomial(const uint16_t* middle, ptrdiff_t step) {
    return (middle[-2 * step] + 4 * middle[-step] + 6 * *middle + 4 * middle[step] + middle[2 * step]) >> 4;
}

} // namespace

int32_t SharpenAmount(const RawContext& context, const RecordValues& record) {
    const int64_t offset = switches.isDefaultDenoiseSharp ? context.modeSharpness : 0;
    return static_cast<int32_t>(std::clamp<int64_t>(GetEffectiveSharpness(record) + offset, 0, INT32_MAX));
}

bool NeedsSharpen(const RawContext& context, const RecordValues& record) {
    return SharpenAmount(context, record) > 0;
}

int32_t UnsharpMaskStage(Pixels source, Pixels destination, int32_t x0, int32_t y0, int32_t amount,
                         int32_t viewShift) {
    if (!source.data || !destination.data || x0 < 0 || y0 < 0 || destination.width > source.width - x0 ||
        destination.height > source.height - y0)
        return kIspBadArgument;
    Buffer<uint16_t> planes;
    if (!planes.Allocate(2 * source.Count()))
        return kIspOutOfMemory;
    const Pixels luminance{planes.data(), source.width, source.height, 1};
    const Pixels rowBlur{planes.data() + source.Count(), source.width, source.height, 1};
    const int64_t strength = (int64_t{amount} * kStrengthPerAmount) >> viewShift;
    const int64_t threshold = ((int64_t{kAmountWithoutThreshold} - amount) * 2) >> viewShift;
    const auto within = [](int32_t place, int32_t count) {
        return place >= kReach && place < count - kReach;
    };

    RunKernel(source.Extent(), [&](int32_t x, int32_t y) {
        *luminance.At(x, y) = static_cast<uint16_t>(PixelLuminance(source.At(x, y)));
    });
    RunKernel(source.Extent(), [&](int32_t x, int32_t y) {
        if (within(x, source.width))
            *rowBlur.At(x, y) = static_cast<uint16_t>(Binomial(luminance.At(x, y), 1));
    });
    RunKernel(destination.Extent(), [&](int32_t column, int32_t row) {
        const int32_t x = column + x0, y = row + y0;
        int32_t detail = 0;
        if (within(x, source.width) && within(y, source.height))
            detail = *luminance.At(x, y) - Binomial(rowBlur.At(x, y), source.width);
        const int64_t change = std::abs(detail) > threshold ? (detail * strength) >> 8 : 0;
        for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
            destination.At(column, row)[channel] = LimitSample(source.At(x, y)[channel] + change);
    });
    return kIspOk;
}

} // namespace raw
