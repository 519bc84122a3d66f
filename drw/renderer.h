// Private: takes the path of a shape, turns it into the lines of its fill and its outlines, and has them
// rasterised and painted row by row. A shape passes these stages, in this order:
//
//   geometry/flatten.h      curves become lines
//   geometry/stroker.h      the path that a pen follows becomes the outline that it leaves
//   scan/rasteriser.h       lines become crossings of samples, one row at a time (scan/cell_row.h)
//   paint/emitters.h        crossings become the coverage of pixels (scan/coverage.h), a brush for each area
//   paint/painter_table.h   the brush gives each covered pixel its colour
//   paint/painting.h        colours go through the mask that is painted through, by their weight
//   pixels/pixel_rows.h     and into the pixels of the bitmap, whatever their format
#pragma once

#include "drw/geometry/shape_query.h"
#include "drw/geometry/stroker.h"
#include "drw/paint/draw_state.h"
#include "drw/scan/rasteriser.h"

#include <map>

class DrawRenderer {
public:
    // Reads the size of the canvas from the state; the clip box and the transform may change at any time.
    explicit DrawRenderer(DrawState& state);

    // Called after the transform with the quality level, or the pen table changed.
    void TransformChanged();
    void PensChanged() { UsePen(pen_); }

    void UsePen(int32_t index);

    // Fill and line mode stand in the state. With a query, EndShape answers it instead of painting.
    void BeginShape(const DrawQuery* query);
    int32_t EndShape();

    void MoveTo(DrawPoint point);
    void LineTo(DrawPoint point);
    void CurveTo(DrawPoint control, DrawPoint end);
    void CubicCurveTo(DrawPoint first, DrawPoint second, DrawPoint end);
    void EllipseTo(double rx, double ry, double degrees, bool largeArc, bool sweep, DrawPoint end);

private:
    DrawPoint ToUnits(DrawPoint point) const;
    bool IsStroking() const {
        return pen_ > 0 && stroker_.IsDrawing() && state_.canvas.type == CanvasType::Paint;
    }
    void UpdateView();
    void FinishSubPath();
    void AddFillLine(DrawPoint to);
    template <size_t size>
    void AddCurve(const Curve<size>& curve);
    int32_t Paint();

    DrawState& state_;
    Rasteriser rasteriser_;
    Stroker stroker_;
    ShapeQuery query_{nullptr, false};

    DrawMatrix toUnits_;
    ClipBox view_;    // nothing outside can be seen; in units
    int32_t pen_ = 0; // index into the pen table; 0 draws nothing

    DrawPoint current_ = {}; // as the caller gave it
    DrawPoint currentUnits_ = {};
    DrawPoint start_ = {}; // of the sub-path
    bool canClose_ = false;

    ShapeLines fill_;
    std::map<int32_t, ShapeLines> outlines_; // by pen
};
