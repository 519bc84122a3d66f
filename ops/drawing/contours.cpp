// Line pictures: of the strength of edges, and of the outline of one level.
#include "ops/drawing/drawing.h"
#include "ops/frame/effects.h"

using namespace ops;

namespace {

// trace(source pixel, stride of the source, samples, pixel) for all but the layer's outermost pixels, which
// become `frame`.
template <class Trace>
OwnedLayer TraceInside(ZelLayer* layer, const Progress& progress, uint8_t frame, Trace trace) {
    return DrawBlocks(layer, {progress}, [&](const Pixels& block, const LayerReader& reader) {
        // The extra pixel on each side lets the trace read neighbours that belong to the next
        // block.
        const PixelBuffer source = reader.Fetch(Inflated(block.rect, 1, 1));
        const RECT inner = Intersect(block.rect, Inflated(reader.Bounds(), -1, -1));
        // Comes before the loop because a trace may leave samples alone: zopFindContour writes
        // only those it marks and relies on the 0 here for the rest.
        block.FillBytes(frame);
        for (int32_t y = inner.top; y < inner.bottom; ++y)
            for (int32_t x = inner.left; x < inner.right; ++x)
                trace(source.At(x, y), source.stride, block.pixelSize, block.At(x, y));
    });
}

// Adds the absolute slopes down and across. `right` is the number of samples in a pixel, so a
// channel is compared only with itself. Beside a 140 on a ground of 100 the near side weighs 100 +
// 2 * 140 + 100 = 480 and the far one 400; the other slope is 0, so the strength is 80.
int32_t SobelStrength(const uint8_t* centre, ptrdiff_t down, ptrdiff_t right) {
    const auto slope = [&](ptrdiff_t along, ptrdiff_t across) {
        const auto side = [&](const uint8_t* middle) {
            return middle[-across] + 2 * *middle + middle[across];
        };
        return std::abs(side(centre + along) - side(centre - along));
    };
    return std::min(slope(down, right) + slope(right, down), 255);
}

} // namespace

ZelLayer* zopContourDrawing(ZelLayer* layer, const ContourDrawingParams* params, FilterProgress* progress,
                            int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kEffectFormats);

        // With 254 as the highest threshold, a strength of 255 is kept at any setting.
        const int32_t threshold = std::clamp(params->threshold, 0, 254);
        const bool isInverted = params->inverted > 0;
        const auto kept = [&](int32_t strength) {
            return static_cast<uint8_t>(strength < threshold ? 0 : strength);
        };
        return TraceInside(layer, progress, isInverted ? 255 : 0,
                           [&](const uint8_t* source, ptrdiff_t stride, int32_t samples, uint8_t* pixel) {
                               int32_t sum = 0;
                               for (int32_t i = 0; i < samples; ++i) {
                                   const int32_t strength = SobelStrength(source + i, stride, samples);
                                   pixel[i] = kept(strength);
                                   sum += strength;
                               }
                               // One grey from the mean strength replaces the channels' own
                               // values, so an edge in a single channel can vanish: at threshold
                               // 70, strengths of 90, 60 and 30 have the mean 60, which gives 255.
                               if (isInverted)
                                   std::fill_n(pixel, samples, 255 - kept(sum / samples));
                           });
    });
}

ZelLayer* zopFindContour(ZelLayer* layer, const FindContourParams* params, FilterProgress* progress,
                         int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        const bool isGrey = CheckLayer(layer, kEffectFormats) == kPixel8;

        const int32_t level = std::clamp(params->level, 1, 254),
                      channel = isGrey ? 0 : std::clamp(params->channel, 0, 3);
        // Both comparisons are strict, so a sample equal to the level is never beyond it.
        const auto isBeyond = [&](int32_t value) {
            return params->brightSide ? value > level : value < level;
        };
        return TraceInside(layer, progress, 0,
                           [&](const uint8_t* source, ptrdiff_t stride, int32_t samples, uint8_t* pixel) {
                               // A sample is marked if it is beyond the level and at least one of
                               // its four direct neighbours is not; diagonal ones do not count.
                               // Samples lie in the order blue, green, red, hence the channel
                               // counted back from kChannels.
                               for (int32_t i = 0; i < samples; ++i, ++source)
                                   if ((!channel || i == kChannels - channel) && isBeyond(*source) &&
                                       !(isBeyond(source[-samples]) && isBeyond(source[samples]) &&
                                         isBeyond(source[-stride]) && isBeyond(source[stride])))
                                       pixel[i] = 255;
                           });
    });
}
