// Each sample becomes the middle, the darkest or the lightest of a square around it.
#include "ops/drawing/drawing.h"
#include "ops/filters/filters.h"
#include "ops/frame/effects.h"

using namespace ops;

namespace {

// The square is taken as two lines, first along the rows and then down the columns, because the
// extreme of the row extremes is the extreme of the square. With size 5 that is 6 + 6 steps a
// sample instead of 36.
ZelLayer* Marker(ZelLayer* layer, const MarkerParams* params, Keep keep, FilterProgress* progress,
                 int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kEffectFormats);

        // Both ends count in the loops below: size 5 gives before 2 and after 3, so a line reaches
        // from 2 samples before to 3 after.
        const int32_t size = std::clamp(params->size, 2, 32), before = size / 2, after = size - before;
        const LayerReader reader(layer);
        return MapPixels(layer, {progress}, [&](const Pixels& block) {
            const auto [left, top, right, bottom] = block.rect;
            const PixelBuffer source =
                reader.FetchPadded({left - before, top - before, right + after, bottom + after});
            // Holds the rows above and below the block too, since the second pass needs their
            // extremes.
            const PixelBuffer rows({left, top - before, right, bottom + after}, block.pixelSize);
            rows.CopyFrom(source);
            // Moving the source by -i brings sample x + i over x.
            for (int32_t i = -before; i <= after; ++i)
                KeepExtremes(rows, source.MovedBy(-i, 0), keep);
            for (int32_t i = -before; i <= after; ++i)
                KeepExtremes(block, rows.MovedBy(0, -i), keep);
        });
    });
}

} // namespace

// A null params goes on as a null radius, so that it is not read through here.
ZelLayer* zopAcrylic(ZelLayer* layer, const AcrylicParams* params, FilterProgress* progress, int32_t* error) {
    return zopMedian(layer, params ? &params->radius : nullptr, progress, error);
}

ZelLayer* zopDarkMarker(ZelLayer* layer, const MarkerParams* params, FilterProgress* progress,
                        int32_t* error) {
    return Marker(layer, params, Keep::kDarker, progress, error);
}

ZelLayer* zopLightMarker(ZelLayer* layer, const MarkerParams* params, FilterProgress* progress,
                         int32_t* error) {
    return Marker(layer, params, Keep::kLighter, progress, error);
}
