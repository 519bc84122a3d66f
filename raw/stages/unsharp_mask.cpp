#include "raw/stages/unsharp_mask.h"

#include "raw/core/context/effective_values.h"
#include "raw/core/context/switches.h"

namespace raw {
namespace {

constexpr int32_t kStrengthPerAmount = 10; // in 256ths
constexpr int32_t kAmountWithoutThreshold = 125;

} // namespace

int32_t SharpenAmount(const RawContext& context, const RecordValues& record) {
    const int64_t offset = switches.isDefaultDenoiseSharp ? context.modeSharpness : 0;
    return static_cast<int32_t>(std::clamp<int64_t>(GetEffectiveSharpness(record) + offset, 0, INT32_MAX));
}

bool NeedsSharpen(const RawContext& context, const RecordValues& record) {
    return SharpenAmount(context, record) > 0;
}

Sharpening SharpeningOf(int32_t amount, int32_t viewShift) {
    return {(int64_t{amount} * kStrengthPerAmount) >> viewShift,
            ((int64_t{kAmountWithoutThreshold} - amount) * 2) >> viewShift};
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
    const Sharpening sharpening = SharpeningOf(amount, viewShift);
    RunKernel(source.Extent(), [&](int32_t x, int32_t y) { StoreLuminance(x, y, source, luminance); });
    RunKernel(source.Extent(), [&](int32_t x, int32_t y) { BlurLuminanceRow(x, y, luminance, rowBlur); });
    RunKernel(destination.Extent(), [&](int32_t x, int32_t y) {
        SharpenPixel(x, y, source, luminance, rowBlur, destination, x0, y0, sharpening);
    });
    return kIspOk;
}

} // namespace raw
