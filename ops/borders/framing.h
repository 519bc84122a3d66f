// Private. The driver of frames that leave the middle of a layer alone.
#pragma once

#include "ops/frame/operation.h"

namespace ops {

// Calls change(samples, x, y) for each pixel around the hole. Here y counts rows from the bottom, in the hole
// too.
template <class Change>
OwnedLayer PaintAround(ZelLayer* layer, const RECT& hole, const Progress& progress, Change change) {
    const int32_t height = BoundsOf(layer).bottom;
    const RECT spared{hole.left, height - hole.bottom, hole.right, height - hole.top};
    const auto paint = [&](const Pixels& block) {
        for (const RECT& part : Around(block.rect, spared))
            for (int32_t row = part.top; row < part.bottom; ++row)
                for (int32_t x = part.left; x < part.right; ++x)
                    change(std::span(block.At(x, row), block.pixelSize), x, height - 1 - row);
    };
    return MapPixels(layer, {progress}, paint, EmptyCells::kCountAsBlack);
}

} // namespace ops
