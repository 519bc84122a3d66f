// Every sample becomes the mean of a run that begins with it and goes in one of eight directions.
#include "ops/filters/filters.h"
#include "ops/frame/operation.h"
#include "platform/vector_code.h"

using namespace ops;

namespace {

constexpr POINT kDirections[] = {{1, 1}, {0, 1}, {-1, 1}, {1, 0}, {-1, 0}, {1, -1}, {0, -1}, {-1, -1}};

// In vectors, adding up to 32 samples afresh is as fast as a running sum.
VECTOR_CODE void MeanOfRuns(const uint8_t* from, ptrdiff_t step, int32_t length, uint16_t* __restrict sums,
                            uint8_t* __restrict to, size_t count) {
    constexpr int32_t kBits = 18; // enough to divide every such sum exactly
    const uint32_t reciprocal = (1 << kBits) / length + 1;
    std::fill_n(sums, count, 0);
    for (int32_t k = 0; k < length; ++k)
        for (size_t i = 0; i < count; ++i)
            sums[i] += from[k * step + static_cast<ptrdiff_t>(i)];
    for (size_t i = 0; i < count; ++i)
        to[i] = static_cast<uint8_t>(sums[i] * reciprocal >> kBits);
}

} // namespace

ZelLayer* zopMotion(ZelLayer* layer, const MotionParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->length >= 2 && params->length <= 32 && params->direction >= 1 &&
                params->direction <= 8);
        CheckLayer(layer, kGrey8 | kColor24);

        const RECT bounds = BoundsOf(layer);
        const int32_t length = std::min({params->length, bounds.right, bounds.bottom});
        const POINT step = kDirections[params->direction - 1];
        return DrawBlocks(layer, {progress}, [&](const Pixels& block, const LayerReader& source) {
            const PixelBuffer fetched = source.FetchPadded(
                Unite(block.rect, Moved(block.rect, step.x * (length - 1), step.y * (length - 1))));
            std::vector<uint16_t> sums(block.RowSize());
            for (int32_t y = block.rect.top; y < block.rect.bottom; ++y)
                MeanOfRuns(fetched.At(block.rect.left, y), step.y * fetched.stride + step.x * block.pixelSize,
                           length, sums.data(), block.Row(y), sums.size());
        });
    });
}
