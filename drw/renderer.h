// Private: takes the path of a shape, turns it into edges and outlines, and hands their crossings row by row
// to the emitters.
#pragma once

#include "drw/draw_state.h"

class DrawRenderer {
public:
    // Reads the size of the canvas from the state; the clip box and the transform may change at any time.
    explicit DrawRenderer(DrawState& state);
    ~DrawRenderer();

    // Called after state.clip.inner, the transform with the quality level, or the pen table changed.
    void ClipChanged();
    void TransformChanged();
    void PensChanged();

    void UsePen(int32_t index);

    // Fill and line mode stand in the state. With a query, EndShape answers it instead of painting.
    void BeginShape(const DrawQuery* query);
    int32_t EndShape();

    int32_t MoveTo(DrawPoint point);
    int32_t LineTo(DrawPoint point);
    int32_t CurveTo(DrawPoint control, DrawPoint end);
    int32_t CubicCurveTo(DrawPoint first, DrawPoint second, DrawPoint end);
    int32_t EllipseTo(double rx, double ry, double degrees, bool largeArc, bool sweep, DrawPoint end);

private:
    DrawState& state_;
};
