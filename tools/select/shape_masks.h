// Private: masks of shapes, 255 inside and 0 outside, in picture coordinates. A shape without width or height
// has none.
#pragma once

#include "drw/drw.h"
#include "tools/select/dragging.h"

#include <functional>
#include <span>

namespace tools {

// By the even-odd rule. The column of the rightmost point and the row of the lowest are left out.
LooseLayer PointsToMaskLayer(std::span<const POINT> points);

// The same with the pixels of the outline itself.
LooseLayer OutlineToMaskLayer(std::span<const POINT> points);

LooseLayer CreateFigureMask(const RECT& box, const BoxFigure& figure);

// Writes a part of a mask so that blocks of one value take no memory.
void WriteMaskTile(ZelLayer* mask, const RECT& tile, const std::vector<uint8_t>& values);

// The coverage of one shape in a tile: `trace` chooses the brush or pen and gives the path, in the tile's
// coordinates.
std::vector<uint8_t> RasterizeShape(const RECT& tile, bool isAntialiased,
                                    const std::function<void(DrawContext*)>& trace);

struct DrawObjectDeleter {
    void operator()(void* penOrBrush) const { drwDeleteObject(penOrBrush); }
};

} // namespace tools
