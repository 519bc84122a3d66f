// Painting a colour over a layer, or over an area of it. What is painted becomes covered.
#include "ops/frame/operation.h"
#include "ops/frame/paint.h"
#include "ops/geometry/geometry.h"

using namespace ops;

ZelLayer* zopFillColor(ZelLayer* layer, const FillColorParams* params, FilterProgress* progress,
                       int32_t* error) {
    return Operation(error, Stores::kRefusals, [&] {
        Require(params);
        CheckLayer(layer, kGrey8 | kColor24);
        if (params->area)
            CheckLayer(params->area, kGrey8 | kPalette8);

        // A transparency above 100 counts as 100. At 30 the opacity is 70 percent, which Paint
        // turns into (70 * 255 + 50) / 100 = 179.
        const Paint paint(layer, {params->red, params->green, params->blue},
                          std::max(100 - params->transparency, 0));
        const RECT rect = RectOf(layer), areaRect = RectOf(params->area);
        const auto area = params->area ? std::make_unique<LayerReader>(params->area) : nullptr;
        return Painted(layer, paint, progress, [&](const RECT& cell, auto visit) {
            // The buffer starts at 0, so pixels that the area does not reach stay unpainted.
            // Without an area it is empty and is not looked at.
            const PixelBuffer inside(area ? cell : RECT{}, 1);
            // Shifts from layer to area coordinates: with the layer at 10 and the area at 4, x = 0
            // is 6 in the area.
            if (area)
                area->Read(inside.MovedBy(rect.left - areaRect.left, rect.top - areaRect.top));
            for (int32_t y = cell.top; y < cell.bottom; ++y)
                for (int32_t x = cell.left; x < cell.right; ++x)
                    if (!area || *inside.At(x, y))
                        visit(x, y);
        });
    });
}
