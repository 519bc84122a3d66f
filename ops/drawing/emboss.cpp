// A relief from the differences between pixels that lie some way apart.
#include "ops/drawing/drawing.h"
#include "ops/frame/effects.h"
#include "platform/drawing/drawing_objects.h"

using namespace ops;

namespace {

// Stands for no difference, with about equal room for lighter and darker relief.
constexpr int32_t kMidGrey = 128;

// Towards the neighbour, by direction. The directions from 4 on but 5 take the difference the other way
// round.
constexpr POINT kSteps[] = {{-1, -1}, {0, -1}, {1, -1}, {1, 0}, {1, 0}, {1, -1}, {0, -1}, {-1, -1}};

// The target must keep `depth` pixels away from the layer's sides, since neighbours are read
// through a bare offset without a check.
template <int32_t kSamples>
void DrawRelief(const Pixels& target, const Pixels& source, const EmbossParams& params,
                const uint8_t* ground) {
    const POINT step = kSteps[params.direction - 1];
    // In bytes: direction 3 with depth 2 on 24 bits goes two rows up and 2 * 3 = 6 bytes to the
    // right.
    const ptrdiff_t offset = (step.y * source.stride + step.x * kSamples) * params.depth;
    // Directions d and 9 - d share a step and differ only in this sign, which makes them opposite:
    // 4 and 5 both look to the right.
    const int32_t sign = params.direction < 4 || params.direction == 5 ? 1 : -1;
    for (int32_t y = target.rect.top; y < target.rect.bottom; ++y)
        for (int32_t x = target.rect.left; x < target.rect.right; ++x) {
            const uint8_t *own = source.At(x, y), *neighbour = own + offset;
            // On the picture, the pixels on both sides are compared, twice the depth apart;
            // otherwise the pixel itself with one neighbour.
            const uint8_t* other = params.mode == kEmbossOnPicture ? own - offset : own;
            const int32_t sum = sign * (SumOfSamples(other, kSamples) - SumOfSamples(neighbour, kSamples));
            uint8_t* pixel = target.At(x, y);
            // With a difference of 10 in each of three channels the sum is 30: the picture gains
            // 10 per channel and keeps its tint, while the summed relief becomes 128 + 30 = 158.
            for (int32_t i = 0; i < kSamples; ++i)
                pixel[i] =
                    Clamped(params.mode == kEmbossOnPicture ? own[i] + sum / kSamples
                            : params.mode == kEmbossSummed  ? kMidGrey + sum
                                                            : ground[i] + sign * (own[i] - neighbour[i]));
        }
}

} // namespace

ZelLayer* zopEmboss(ZelLayer* layer, const EmbossParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->depth >= 1 && params->depth <= 10);
        Require(params->mode >= kEmbossOnPicture && params->mode <= kEmbossOnColor);
        Require(params->direction >= 1 && params->direction <= std::ssize(kSteps));
        const bool isGrey = CheckLayer(layer, kEffectFormats) == kPixel8;

        const COLORREF color =
            params->mode == kEmbossOnColor ? params->colour : RGB(kMidGrey, kMidGrey, kMidGrey);
        // In the order in which samples lie in a pixel.
        const uint8_t ground[] = {GetBValue(color), GetGValue(color), GetRValue(color)};
        const int32_t depth = params->depth;
        return DrawBlocks(layer, {progress}, [&](const Pixels& block, const LayerReader& reader) {
            const PixelBuffer source = reader.Fetch(Inflated(block.rect, depth, depth));
            // The border has no relief. On a grey layer it takes the colour's red, and the relief its blue.
            if (params->mode == kEmbossOnPicture)
                block.CopyFrom(source);
            else
                block.Fill(isGrey ? &ground[kRed] : ground);
            // Empty for a block wholly within the border or a layer no wider than twice the depth;
            // the ground filled in above then remains.
            if (const RECT inner = Intersect(block.rect, Inflated(reader.Bounds(), -depth, -depth));
                !IsEmpty(inner))
                WithSamples(block, [&]<int32_t kSamples> {
                    DrawRelief<kSamples>(block.Part(inner), source, *params, ground);
                });
        });
    });
}
