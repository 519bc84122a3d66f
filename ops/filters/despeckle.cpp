// Averages 3 x 3 samples wherever their gradient shows no edge.
#include "ops/filters/filtering.h"
#include "ops/filters/filters.h"
#include "platform/vector_code.h"

using namespace ops;

namespace {

// `next` and `below` count samples. Sums of 16-bit samples lose their 6 low bits.
template <class Sample>
VECTOR_CODE void DespeckleRow(const Sample* __restrict from, ptrdiff_t next, ptrdiff_t below,
                              Sample* __restrict to, size_t count) {
    // The edge limit is 128 for 8 bits and 32768 for 16 bits.
    constexpr int32_t kEdge = kMaxSample<Sample> / 2 + 1, kKept = sizeof(Sample) == 1 ? ~0 : ~63;
    for (size_t i = 0; i < count; ++i, ++from) {
        const int32_t upperLeft = from[-below - next], upper = from[-below], upperRight = from[-below + next];
        const int32_t left = from[-next], centre = from[0], right = from[next];
        const int32_t lowerLeft = from[below - next], lower = from[below], lowerRight = from[below + next];
        // These two sums are the Sobel gradients. An upright step from 100 to 131 gives 4 * 31 =
        // 124 and is averaged; a step to 132 gives 128, counts as an edge and keeps its centre.
        const int32_t across = 2 * (right - left) + upperRight + lowerRight - upperLeft - lowerLeft;
        const int32_t down = 2 * (lower - upper) + lowerLeft + lowerRight - upperLeft - upperRight;
        const uint32_t sum =
            upperLeft + upper + upperRight + left + centre + right + lowerLeft + lower + lowerRight;
        // Adding 4 rounds the ninth to the nearest.
        to[i] =
            static_cast<Sample>(std::abs(across) + std::abs(down) < kEdge ? ((sum & kKept) + 4) / 9 : centre);
    }
}

// Reads from a fetched copy one pixel larger on each side, so samples already written do not enter
// their neighbours' sums. Strides and pixel sizes are in bytes and are divided into samples. As
// the pixel size comes from the block, one version serves both 8-bit grey and 24-bit colour.
template <class Sample>
void DespeckleBlock(const Pixels& block, const LayerReader& source) {
    const PixelBuffer fetched = source.FetchPadded(Inflated(block.rect, 1, 1));
    for (int32_t y = block.rect.top; y < block.rect.bottom; ++y)
        DespeckleRow(fetched.At<Sample>(block.rect.left, y), block.pixelSize / sizeof(Sample),
                     fetched.stride / sizeof(Sample), block.Row<Sample>(y), block.RowSize() / sizeof(Sample));
}

} // namespace

ZelLayer* zopDespeckle(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        const int32_t bits = CheckLayer(layer, kFilterFormats);
        return DrawBlocks(layer, {progress},
                          bits == kPixel48 ? DespeckleBlock<uint16_t> : DespeckleBlock<uint8_t>,
                          FilterMasking(layer));
    });
}
