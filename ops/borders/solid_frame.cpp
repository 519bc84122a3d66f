// A coloured frame of four mitred bands. The left and top ones grow brighter inwards, the others darker.
#include "ops/borders/borders.h"
#include "ops/borders/framing.h"
#include "platform/numbers.h"

using namespace ops;

namespace {

constexpr int32_t kGreyFrame = 70;

// Offsets of brightness: where the lit bands start, and how much each band changes across its width.
constexpr int32_t kLitStart = -10, kLeftRise = 50, kTopRise = 30, kShadedFall = 150;

struct Coat {
    double opacity = 0, shade = 0;
};

struct Bands {
    int64_t width, height; // of the layer
    int64_t side;          // width of the left and right bands
    int64_t end;           // height of the bottom and top bands
    double opacity;
    bool fades;

    // `depth` is the distance from the layer's border.
    double OpacityAt(int64_t depth, int64_t thickness) const {
        return fades ? opacity * (thickness - depth) / thickness : opacity;
    }
    Coat Lit(int64_t depth, int64_t thickness, int32_t rise) const {
        const double here = OpacityAt(depth, thickness);
        return {here, here * (rise * depth / thickness + kLitStart)};
    }
    Coat Shaded(int64_t depth, int64_t thickness) const {
        const double here = OpacityAt(depth, thickness);
        return {here, -((thickness - depth) * here * kShadedFall / thickness)};
    }

    // y counts from the bottom.
    Coat At(int64_t x, int64_t y) const {
        const int64_t fromRight = width - x, fromTop = height - y;
        if (x < side && fromTop > x * end / side && y * side >= x * end)
            return Lit(x, side, kLeftRise);
        if (y <= end && x * end >= y * side && fromRight >= y * side / end)
            return Shaded(y, end);
        if (fromRight < side && y * side > fromRight * end && fromTop >= fromRight * end / side)
            return Shaded(fromRight, side);
        if (fromTop <= end && x * end >= fromTop * side && fromRight > fromTop * side / end)
            return Lit(fromTop, end, kTopRise);
        return {};
    }
};

} // namespace

ZelLayer* zopSolidFrame(ZelLayer* layer, const SolidFrameParams* params, FilterProgress* progress,
                        int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->horizontalWidth >= 1 && params->verticalWidth >= 1 &&
                params->opacity >= 1 && params->opacity <= 100);
        const bool isGrey = CheckLayer(layer, kGrey8 | kColor24) == kPixel8;
        if (params->mode > kSolidFrameFlat)
            throw Refusal(kFilterFormat);

        const RECT bounds = BoundsOf(layer);
        const int32_t side = params->horizontalWidth, end = params->verticalWidth;
        const Bands bands{bounds.right, bounds.bottom,          side,
                          end,          params->opacity * 0.01, params->mode == kSolidFrameFading};
        const bool hasHole = side <= bounds.right && end <= bounds.bottom;
        const RECT hole =
            hasHole ? RECT{side, end, bounds.right - side + 1, bounds.bottom - end + 1} : RECT{};
        const int32_t color[] = {isGrey ? kGreyFrame : params->blue, params->green, params->red};
        return PaintAround(layer, hole, progress, [&](std::span<uint8_t> pixel, int32_t x, int32_t y) {
            const auto [opacity, shade] = bands.At(x, y);
            for (size_t i = 0; i < pixel.size(); ++i)
                pixel[i] = Clamped(ToInt((1 - opacity) * pixel[i]) + ToInt(color[i] * opacity + shade));
        });
    });
}
