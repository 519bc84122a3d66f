/*
 * Puts a picture on a canvas turned about its middle, by walking over the destination's pixels and
 * asking a RotationMap where each comes from. RotateRegion hands this walk to a kernel on the
 * given machine and uses a plain shifted copy when no angle is set. RotateImage16 walks by itself,
 * since its rows are stored bottom first and its samples have 8 bits.
 */
#include "raw/stages/rotation.h"

#include "raw/stages/kernels/lens.h"

namespace raw {

void RotateRegion(const Window& source, const Window& destination, Size picture, int32_t marginX,
                  int32_t marginY, double radians, Machine machine) {
    if (!source.pixels.data || !destination.pixels.data)
        throw CodedError(kIspBadArgument);
    const Size size = destination.pixels.Extent();
    // Source pixel x lies at x + source.left + marginX on the canvas. With a margin of 10,
    // source.left 100 and destination.left 60, the shift is 50.
    if (IsSet(radians))
        machine.Run<RotatePixel>(size, source, destination, RotationMap(picture, marginX, marginY, radians),
                                 BackgroundColor14());
    else
        machine.Run<PlacePixel>(size, source.pixels, marginX + source.left - destination.left,
                                marginY + source.top - destination.top, destination.pixels,
                                BackgroundColor14());
}

void RotateImage16(PixelView<const uint8_t> source, PixelView<uint8_t> destination, int32_t marginX,
                   int32_t marginY, double radians) {
    if (!source.data || !destination.data || source.Count() == 0)
        throw CodedError(kIspBadArgument);
    const RotationMap map(source.Extent(), marginX, marginY, radians);
    RunKernel(destination.Extent(), [&](int32_t x, int32_t y) {
        const Tap tap(map(x, y), 0, 0);
        uint8_t* pixel = destination.At(x, destination.height - 1 - y);
        if (!tap.LiesIn(source.Extent())) {
            std::ranges::copy(switches.background, pixel);
            return;
        }
        // The map counts rows from the top, so the row is turned over here as it was for the
        // destination.
        const auto column = static_cast<int32_t>(tap.x >> Tap::kBits),
                   row = source.height - 1 - static_cast<int32_t>(tap.y >> Tap::kBits);
        // With the bottom row first, the next lower row of the picture is row - 1.
        const uint8_t* const corners[2][2] = {
            {source.Nearest(column, row), source.Nearest(column + 1, row)},
            {source.Nearest(column, row - 1), source.Nearest(column + 1, row - 1)}};
        const Tap within(tap.x & (Tap::kOne - 1), tap.y & (Tap::kOne - 1));
        std::array<uint8_t, kSamplesPerPixel> color;
        for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
            color[channel] = static_cast<uint8_t>(
                within.Blend([&](int32_t right, int32_t lower) { return corners[lower][right][channel]; }));
        std::ranges::copy(color, pixel);
    });
}

} // namespace raw
