// Fades a layer's mask. Eight rays leave each pixel, along rows, columns and diagonals; its new coverage is
// the lowest mean coverage on one of them. Beyond the layer nothing is covered.
#include "ops/frame/operation.h"
#include "ops/frame/paint.h"
#include "ops/selection/selection.h"

using namespace ops;

namespace {

constexpr int32_t kLongestRay = 1 << 24; // no mean reaches 1, on any layer
constexpr POINT kDirections[] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}, {-1, -1}, {1, -1}, {-1, 1}, {1, 1}};

// `length` counts the pixel itself.
int32_t SumOfRay(const Pixels& coverage, POINT place, POINT step, int32_t length) {
    int32_t sum = 0;
    for (; length > 0 && Contains(coverage.rect, place); --length, place.x += step.x, place.y += step.y)
        sum += *coverage.At(place.x, place.y);
    return sum;
}

// Lowers the block's values to the means of the rays of one direction. It walks against that direction, so
// that a ray's sum follows from the one before.
void LowerToRays(const Pixels& block, const Pixels& coverage, POINT step, int32_t length) {
    const auto walkBackFrom = [&](POINT place) {
        int32_t sum = SumOfRay(coverage, {place.x + step.x, place.y + step.y}, step, length);
        for (; Contains(block.rect, place); place.x -= step.x, place.y -= step.y) {
            const POINT beyond{place.x + length * step.x, place.y + length * step.y};
            sum += *coverage.At(place.x, place.y);
            if (Contains(coverage.rect, beyond))
                sum -= *coverage.At(beyond.x, beyond.y);
            if (uint8_t& value = *block.At(place.x, place.y); sum < int64_t{value} * length)
                value = static_cast<uint8_t>(sum / length);
        }
    };
    for (const RECT& front : Around(block.rect, Moved(block.rect, -step.x, -step.y)))
        for (int32_t y = front.top; y < front.bottom; ++y)
            for (int32_t x = front.left; x < front.right; ++x)
                walkBackFrom({x, y});
}

void SoftEdgeBlock(const Pixels& block, const LayerReader& mask, int32_t length) {
    const PixelBuffer coverage = mask.Fetch(Intersect(Inflated(block.rect, length, length), mask.Bounds()));
    block.CopyFrom(coverage);
    block.ForEachPixel([](uint8_t* value) { *value = *value ? kOpaque : 0; });
    for (const POINT step : kDirections)
        LowerToRays(block, coverage, step, length);
}

// Without a mask the ray to the nearest side decides.
void FadeToBorder(const Pixels& block, const RECT& bounds, int32_t length) {
    for (int32_t y = block.rect.top; y < block.rect.bottom; ++y)
        for (int32_t x = block.rect.left; x < block.rect.right; ++x) {
            const int32_t inside = std::min({x + 1, y + 1, bounds.right - x, bounds.bottom - y});
            *block.At(x, y) = static_cast<uint8_t>(inside < length ? kOpaque * inside / length : kOpaque);
        }
}

} // namespace

ZelLayer* zopSoftEdge(ZelLayer* layer, const int32_t* width, FilterProgress* progress, int32_t* error) {
    return Operation(error, Stores::kUnlessFailed, [&] {
        Require(width);
        CheckLayer(layer, kGrey8 | kColor24);
        const int32_t length = std::clamp(*width, 0, kLongestRay) + 1;
        const LayerReader source(layer);
        const auto mask = MaskReader(layer);
        OwnedLayer result = Made(zelCloneLayer(layer, 1, nullptr));
        AttachEmptyMask(result);
        FillBlocks(result, {progress}, [&](Cell& cell) {
            if (!source.HasPixelsIn(cell.rect))
                return;
            if (mask)
                SoftEdgeBlock(cell.MaskBlock().View(), *mask, length);
            else
                FadeToBorder(cell.MaskBlock().View(), source.Bounds(), length);
        });
        return result;
    });
}
