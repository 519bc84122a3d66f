#include "raw/stages/rotation.h"

#include "raw/stages/kernels/lens.h"

namespace raw {

int32_t RotateRegion(const Window& source, const Window& destination, Size picture, int32_t marginX,
                     int32_t marginY, double radians, Machine machine) {
    if (!source.pixels.data || !destination.pixels.data)
        return kIspBadArgument;
    const Size size = destination.pixels.Extent();
    if (IsSet(radians))
        machine.Run<RotatePixel>(size, source, destination, RotationMap(picture, marginX, marginY, radians),
                                 BackgroundColor14());
    else
        machine.Run<PlacePixel>(size, source.pixels, marginX + source.left - destination.left,
                                marginY + source.top - destination.top, destination.pixels,
                                BackgroundColor14());
    return kIspOk;
}

int32_t RotateImage16(PixelView<const uint8_t> source, PixelView<uint8_t> destination, int32_t marginX,
                      int32_t marginY, double radians) {
    if (!source.data || !destination.data || source.Count() == 0)
        return kIspBadArgument;
    const RotationMap map(source.Extent(), marginX, marginY, radians);
    RunKernel(destination.Extent(), [&](int32_t x, int32_t y) {
        const Tap tap(map(x, y), 0, 0);
        for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel) {
            const auto sampleAt = [&](int32_t column, int32_t row) {
                return source.Nearest(column, source.height - 1 - row)[channel];
            };
            destination.At(x, destination.height - 1 - y)[channel] = static_cast<uint8_t>(
                tap.LiesIn(source.Extent()) ? tap.Blend(sampleAt) : switches.background[channel]);
        }
    });
    return kIspOk;
}

} // namespace raw
