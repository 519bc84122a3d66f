// Cutting a layer down to a shape.
#include "ops/frame/operation.h"
#include "ops/geometry/geometry.h"
#include "platform/vector_code.h"

using namespace ops;

namespace {

// Adding 127 rounds to the nearest: 100 and 130 give 13127 / 255 = 51, where plain division would
// give 50. A factor of 255 changes nothing.
VECTOR_CODE void MultiplyRow(uint8_t* row, const uint8_t* factors, int32_t width) {
    for (int32_t x = 0; x < width; ++x)
        row[x] = (127 + row[x] * factors[x]) / 255;
}

} // namespace

ZelLayer* zopCropLayer(ZelLayer* layer, ZelLayer* cropLayer, int32_t* error) {
    return Operation(error, Stores::kRefusals, [&] {
        CheckLayer(layer);
        if (!cropLayer) {
            OwnedLayer copy = CopyOf(layer);
            DropTextContent(copy);
            return copy;
        }
        CheckLayer(cropLayer, kGrey8 | kPalette8);
        const RECT layerRect = RectOf(layer), cropRect = RectOf(cropLayer);
        const RECT rect = Intersect(layerRect, cropRect);
        Expect(!IsEmpty(rect));

        const LayerReader source(layer), shape(cropLayer);
        const auto mask = MaskReader(layer);
        OwnedLayer result = EmptyLike(layer, rect);
        DropTextContent(result);
        AttachEmptyMask(result);

        FillBlocks(result, {}, [&](Cell& cell) {
            // Cells count from the corner of the result, the readers from the corners of their own
            // layers. With the layer at 10 and the crop layer at 30, the result starts at 30, so
            // its x = 0 is 20 in the layer and 0 in the crop layer.
            const int32_t dx = rect.left - layerRect.left, dy = rect.top - layerRect.top;
            source.Read(cell.Block().View().MovedBy(dx, dy));
            const Pixels coverage = cell.MaskBlock().View();
            // The shape itself becomes the mask; an old mask is multiplied in afterwards.
            shape.Read(coverage.MovedBy(rect.left - cropRect.left, rect.top - cropRect.top));
            if (!mask)
                return;
            // Fetched in the layer's coordinates, hence the y + dy below.
            const PixelBuffer old = mask->Fetch(Moved(cell.rect, dx, dy));
            for (int32_t y = cell.rect.top; y < cell.rect.bottom; ++y)
                MultiplyRow(coverage.Row(y), old.Row(y + dy), coverage.Width());
        });
        return result;
    });
}
